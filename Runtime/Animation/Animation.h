// Plays clips on its game object and the descendants. Each attached clip has a state, named like it; playing and
// fading move the weights of the states, and once a frame their blend is written.
//
//     Ref<Animation> figure = GetComponent<Animation>();
//     figure->CrossFade("Run");
//     figure->GetState("Run")->SetSpeed(2);
//
// In a scene, the clip that it begins with stands in both fields:
//
//     - Animation: {m_Animation: Animations/Stand, m_Animations: [Animations/Stand, Animations/Run]}
#pragma once

#include "Runtime/Animation/AnimationBlender.h"
#include "Runtime/Animation/AnimationCulling.h"
#include "Runtime/BaseClasses/Behaviour.h"

namespace Nuvak {

/// What becomes of the other states when one is played.
enum class PlayMode : int {
    StopSameLayer = 0,
    Queued = 1, ///< for Play: a copy of the state starts when those of its layer have ended
    StopAll = 4,
};

enum class QueueMode : int { CompleteOthers = 0, PlayNow = 2 };

/// When the animation is written.
enum class AnimationCullingType : int { AlwaysAnimate, BasedOnRenderers, BasedOnClipBounds, BasedOnUserBounds };

class Animation : public Behaviour {
    DECLARE_CLASS(Animation, Behaviour)
public:
    static constexpr float kUsualFadeLength = 0.3f;

    /// Plays the default clip. False when there is none.
    bool Play(PlayMode mode = PlayMode::StopSameLayer);
    void Play(AnimationState& state, PlayMode mode = PlayMode::StopSameLayer);
    /// Fades a state in and the others out. One that plays already goes on from where it is.
    void CrossFade(std::string_view name, float fadeLength = kUsualFadeLength, PlayMode mode = PlayMode::StopSameLayer);
    /// The same for a copy of a state, which may wait until the others are about to end, and goes when it has played.
    AnimationStateRef QueueCrossFade(AnimationState& state, float fadeLength, QueueMode queueMode, PlayMode mode);
    /// Stops and rewinds all states. The pose stays.
    void Stop();

    /// For all states.
    void SetWrapMode(WrapMode mode);

    /// False when there is none of that name.
    AnimationStateRef GetState(std::string_view name);
    int GetStateCount();
    AnimationStateRef GetStateAtIndex(int index);

    /// Moves all states on to a time of the game, and writes the result.
    void UpdateAnimation(double time);

    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;
    void CheckConsistency() override;

protected:
    void RegisterWithManagers() override { UpdateListMembership(); }
    void UnregisterFromManagers() override { UpdateListMembership(); }

private:
    friend AnimationCulling;
    friend class AnimationManager;

    struct QueuedState {
        AnimationState* clone;
        float fadeLength;
        PlayMode mode;
    };

    void EnsureStatesBuilt();
    bool CheckIsAttached(const AnimationState& state) const;
    void CrossFadeState(AnimationState& target, float fadeLength, PlayMode mode);
    void DiscardQueued(int layer, PlayMode mode);
    void ProcessQueue();
    float GetRemainingPlayTime(int layer, PlayMode mode) const;
    void RemoveDiscardedStates();

    void SetUpCulling();
    AABB ComputeClipBounds() const;
    void VisibilityChanged();
    void UpdateListMembership();

    PPtr<AnimationClip> m_Animation; // the default, and one of the following
    std::vector<PPtr<AnimationClip>> m_Animations;
    WrapMode m_WrapMode = WrapMode::Default; // for clips without one
    bool m_PlayAutomatically = true;
    bool m_AnimatePhysics = false; // in every fixed step instead of once a frame
    AnimationCullingType m_CullingType = AnimationCullingType::AlwaysAnimate;
    AABB m_UserAABB;

    AnimationStates m_States; // made when they are first needed
    std::vector<QueuedState> m_Queue;
    AnimationBlender m_Blender;
    AnimationCulling m_Culling{*this};
    ListNode<Animation> m_ManagerNode{*this};
    bool m_IsListedForPhysics = false; // in which of the manager's lists it is
    bool m_IsUpdating = false;
};

} // namespace Nuvak
