// Writes what the states of one Animation say together.
//
// Every value that any of their clips drives is one target. A target is blended from the playing states that have a
// curve for it: by their weights, higher layers first, and always to a sum of 1. A mask of bits says which states those
// are. Neighbouring targets mostly have the same mask, so their shares are worked out once; with more playing states
// than a mask has bits, they are for each target.
//
// Between two steps there is nothing, as between the pictures of a flat figure: where one of the curves is stepped, the
// state with the largest share has the target to itself. But a flag is set while any state sets it, or a fade would
// lose the flash at the start of a shot.
#pragma once

#include "Runtime/Animation/AnimatedValue.h"
#include "Runtime/Animation/AnimationState.h"

namespace Nuvak {

using AnimationStates = std::vector<std::shared_ptr<AnimationState>>;

class AnimationBlender {
public:
    AnimationBlender() = default;
    ~AnimationBlender() { StopObserving(); }
    AnimationBlender(const AnimationBlender&) = delete;
    AnimationBlender& operator=(const AnimationBlender&) = delete;

    /// Writes the targets at and below `root`, and tells their objects; transforms also hear `extraChange`. Sorts the
    /// states when need be. The caller keeps deleted objects.
    void SampleAndApply(AnimationStates& states, Transform& root, int extraChange);

    /// The targets are looked for anew before the next sampling.
    void ClearBindings() { m_IsBound = false; }
    /// A state has come or gone.
    void StatesChanged() { m_IsSorted = false; }

private:
    using StateMask = uint32_t;
    static constexpr size_t kMaskBits = 32;

    struct Target {
        AnimatedValue value;
        bool isStepped = false; // only numbers, no flags
        StateMask activeStates = 0;
    };
    struct ActiveState {
        const AnimationState* state;
        float time, weight;
    };
    /// What one state adds to a target.
    struct Share {
        const void* const* curves;
        float time, weight;
        int layer;
    };

    void RebuildBindings(const AnimationStates& states, Transform& root);
    void ObserveTargets();
    void StopObserving();
    void FindAnimatedTransforms();
    void SortStates(AnimationStates& states);
    void BuildActiveStateList(const AnimationStates& states);

    void CalculateShares(size_t target);
    template <class T> T Blend(size_t target) const;
    float TakeLargest(size_t target) const;
    void Apply(size_t target);
    void NotifyTargets(int extraChange);

    bool m_IsBound = false, m_IsSorted = false;
    std::vector<Target> m_Targets;
    std::vector<Transform*> m_AnimatedTransforms; // but for those below another, which hear through it
    int m_TransformChange = 0;
    std::vector<ActiveState> m_Active;
    std::vector<Share> m_Shares;       // of the target that is being written
    std::vector<Component*> m_Written; // have new values in their fields, and are yet to be told
};

} // namespace Nuvak
