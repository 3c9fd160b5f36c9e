#include "Runtime/Animation/AnimationClip.h"

#include "Runtime/Animation/AnimationState.h"
#include "Runtime/Animation/CompressedAnimationCurve.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

AnimationClip::~AnimationClip() {
    for (AnimationState& state : m_AnimationStates) state.OnClipChanged(nullptr);
}

void AnimationClip::SetCurves(ClipCurves curves) {
    m_Curves = std::move(curves);
    ContentChanged();
}

void AnimationClip::SetEvents(std::vector<AnimationEvent> events) {
    m_Events = std::move(events);
    ContentChanged();
}

void AnimationClip::Awake(AwakeMode mode) {
    Super::Awake(mode);
    ContentChanged();
}

void AnimationClip::ContentChanged() {
    std::erase_if(m_Events, [](const AnimationEvent& event) { return !std::isfinite(event.time); });
    std::ranges::stable_sort(m_Events, {}, &AnimationEvent::time);
    m_CachedRange = CalculateRange();
    for (AnimationState& state : m_AnimationStates) state.OnClipChanged(this);
}

TimeRange AnimationClip::CalculateRange() const {
    TimeRange range = {kInfinity, -kInfinity};
    const auto widen = [&](TimeRange part) {
        range = {std::min(range.start, part.start), std::max(range.end, part.end)};
    };
    for (const QuaternionCurve& rotation : m_Curves.rotations) widen(rotation.curve.GetRange());
    for (const Vector3Curve& position : m_Curves.positions) widen(position.curve.GetRange());
    for (const Vector3Curve& scale : m_Curves.scales) widen(scale.curve.GetRange());
    for (const FloatCurve& value : m_Curves.floats) widen(value.curve.GetRange());
    if (!m_Events.empty()) widen({m_Events.front().time, m_Events.back().time});
    return range.start <= range.end ? range : TimeRange{0, 1};
}

void AnimationClip::WarnOfNegativeTimes() const {
    constexpr float kEarliest = -0.00001f;
    const auto isTooEarly = [](const QuaternionCurve& rotation) { return rotation.curve.GetRange().start < kEarliest; };
    if (std::ranges::none_of(m_Curves.rotations, isTooEarly)) return;
    ReportMessage("Animation Clip " + std::string(GetName()) +
                      " contains negative time keys. This may cause your animation to look wrong, as negative time "
                      "keys are not supported in compressed animation clips!",
                  kLogMessage, GetInstanceID());
}

/// Of the two stored lists one is empty.
template <class TransferFunction> void AnimationClip::TransferRotations(TransferFunction& transfer) {
    std::vector<QuaternionCurve> none;
    std::vector<CompressedAnimationCurve> packed;
    if (std::is_same_v<TransferFunction, BinaryWriteTransfer> && m_Compressed) {
        WarnOfNegativeTimes();
        std::ranges::transform(m_Curves.rotations, std::back_inserter(packed), CompressRotationCurve);
    }
    transfer.Transfer(m_Compressed ? none : m_Curves.rotations, "m_RotationCurves");
    transfer.Transfer(packed, "m_CompressedRotationCurves");
    if (TransferFunction::kIsReading && m_Compressed) {
        m_Curves.rotations.clear();
        std::ranges::transform(packed, std::back_inserter(m_Curves.rotations), DecompressRotationCurve);
    }
}

template <class TransferFunction> void AnimationClip::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Compressed, "m_Compressed");
    transfer.Align();
    TransferRotations(transfer);
    transfer.Transfer(m_Curves.positions, "m_PositionCurves");
    transfer.Transfer(m_Curves.scales, "m_ScaleCurves");
    transfer.Transfer(m_Curves.floats, "m_FloatCurves");
    transfer.Transfer(m_SampleRate, "m_SampleRate");
    transfer.Transfer(m_WrapMode, "m_WrapMode");
    transfer.Transfer(m_Bounds, "m_Bounds");
    transfer.Transfer(m_Events, "m_Events");
}

IMPLEMENT_CLASS(AnimationClip)

} // namespace Nuvak
