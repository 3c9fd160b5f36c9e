// One animation: curves for the transforms and other values at and below a game object, and events on the way. A path
// is the names from that game object down, joined by '/'; the empty one is the game object itself.
#pragma once

#include "Runtime/Animation/AnimationEvent.h"
#include "Runtime/Math/AABB.h"
#include "Runtime/Math/AnimationCurve.h"
#include "Runtime/Scripting/MonoScript.h"

namespace Nuvak {

template <class T> struct TransformCurve {
    static constexpr std::string_view kTypeName = std::is_same_v<T, Quaternionf> ? "QuaternionCurve" : "Vector3Curve";

    std::string path;
    AnimationCurveOf<T> curve;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(curve, "curve");
        transfer.Transfer(path, "path");
    }
};
using QuaternionCurve = TransformCurve<Quaternionf>;
using Vector3Curve = TransformCurve<Vector3f>;

/// Drives a stored number or truth value of a component, or a property of a renderer's material: see AnimatedValue.h.
struct FloatCurve {
    std::string path;
    std::string attribute;
    int classID = 0;
    PPtr<MonoScript> script; ///< which class, when the component is a script
    AnimationCurve curve;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(curve, "curve");
        transfer.Transfer(attribute, "attribute");
        transfer.Transfer(path, "path");
        transfer.Transfer(classID, "classID");
        transfer.Transfer(script, "script");
    }
};

struct ClipCurves {
    std::vector<QuaternionCurve> rotations;
    std::vector<Vector3Curve> positions, scales;
    std::vector<FloatCurve> floats;
};

class AnimationClip : public NamedObject {
    DECLARE_CLASS(AnimationClip, NamedObject)
public:
    ~AnimationClip() override;

    const ClipCurves& GetCurves() const { return m_Curves; }
    void SetCurves(ClipCurves curves);
    /// By time.
    std::span<const AnimationEvent> GetEvents() const { return m_Events; }
    void SetEvents(std::vector<AnimationEvent> events);
    /// From the first key or event to the last; from 0 to 1 without any.
    TimeRange GetRange() const { return m_CachedRange; }

    /// Samples a second, of the animation that the curves were made from.
    float GetSampleRate() const { return m_SampleRate; }
    WrapMode GetWrapMode() const { return m_WrapMode; }
    void SetWrapMode(WrapMode mode) { m_WrapMode = mode; }
    /// Around all that the clip moves, in the space of the game object.
    const AABB& GetBounds() const { return m_Bounds; }
    /// Its rotations are stored in a tenth of the bytes, and less exactly.
    void SetCompressed(bool compressed) { m_Compressed = compressed; }

    /// A state that plays the clip hears of its changes and of its end.
    void AddState(ListNode<AnimationState>& state) { m_AnimationStates.push_back(state); }

    void Awake(AwakeMode mode) override;

private:
    template <class TransferFunction> void TransferRotations(TransferFunction& transfer);
    void WarnOfNegativeTimes() const;
    TimeRange CalculateRange() const;
    void ContentChanged();

    List<AnimationState> m_AnimationStates;
    float m_SampleRate = 60;
    bool m_Compressed = false;
    WrapMode m_WrapMode = WrapMode::Default;
    ClipCurves m_Curves;
    std::vector<AnimationEvent> m_Events;
    TimeRange m_CachedRange;
    AABB m_Bounds;
};

} // namespace Nuvak
