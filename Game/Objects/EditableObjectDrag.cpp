// How a thing follows the pointer: it rests on the ground or hovers above it, and a chain keeps to whole links.
#include "Game/GameState.h"
#include "Game/Layers.h"
#include "Game/Objects/ChainBuilder.h"
#include "Game/Objects/Things.h"
#include "Game/Support/GroundHeight.h"
#include "Game/Support/LevelPointer.h"

namespace {

constexpr float kLinkOffset = 26.6f; ///< a chain is so much longer than its links
constexpr float kLinkTolerance = 0.5f;
constexpr float kGroundTolerance = 1, kSwingStep = 0.1f;
constexpr float kChainReach = 45; ///< from so far above it an end falls to the ground: else it is a wall to the bike
constexpr float kAttachRadius = 40;
constexpr float kGrid = 25;
constexpr float kTurnStep = GameState::kTurnStep, kTurnUpFrom = 11;

/// The index of the point of the outline that catches a thing at an x. Those at the ends catch nothing.
std::optional<int> FindGroundPoint(float x) {
    for (int i = 1; i < GameState::GroundPoints.GetLength() - 1; ++i)
        if (Mathf::Abs(GameState::GroundPoints[i].x - x) <= GameState::kGroundCatch) return i;
    return std::nullopt;
}

Quaternion GetGroundTilt(int index) {
    const Vector3 way = GameState::GroundPoints[index + 1] - GameState::GroundPoints[index - 1];
    return EulerDegreesToQuaternion({0, 0, RadiansToDegrees(Mathf::Atan(way.y / way.x))});
}

Vector3 SnapToGrid(const Vector3& point, float grid) {
    return {std::round(point.x / grid) * grid, std::round(point.y / grid) * grid, 0};
}

Quaternion SnapToTurnStep(float degrees) {
    const float rest = std::fmod(degrees, kTurnStep);
    return EulerDegreesToQuaternion({0, 0, degrees - rest + (rest < kTurnUpFrom ? 0 : kTurnStep)});
}

float ToWholeLinks(float length) {
    return kLinkOffset +
           std::ceil((length - kLinkOffset - kLinkTolerance) / EditableObject::LinkLength) * EditableObject::LinkLength;
}

bool IsUnderGround(const Vector3& point) {
    return point.y < FindGroundHeight(point.x).value_or(-kInfinity) - kGroundTolerance;
}

/// A chain's length may put its end into a slope, or a little above one: then it is turned about the other end until
/// it meets the ground.
Vector3 SwingToGround(const Vector3& pivot, const Vector3& span) {
    const auto swing = [&](float degrees) {
        return EulerDegreesToQuaternion({0, 0, Mathf::Sign(span.x) * degrees}) * span;
    };
    float degrees = 0;
    while (degrees < 90 && IsUnderGround(pivot + swing(degrees))) degrees += kSwingStep;
    if (degrees > 0) return swing(degrees);
    while (degrees > -90 && !IsUnderGround(pivot + swing(degrees - kSwingStep))) degrees -= kSwingStep;
    const Vector3 lowered = swing(degrees);
    return span.y - lowered.y < kChainReach ? lowered : span;
}

} // namespace

void EditableObject::HandleMouse(const Vector3& levelPoint, bool addsToSelection) {
    m_GrabOffset = levelPoint - GetTransform().GetPosition();
    if (!addsToSelection) GameState::Selection.clear();
    if (!std::erase(GameState::Selection, Ref<GameObject>(GetGameObject()))) Select();
}

void EditableObject::Drag() {
    if (!Selected) return;
    m_Dragging = true;
    const Vector3 before = GetTransform().GetPosition(), pointer = LevelPointer::GetPosition() - m_GrabOffset;
    const Vector3 target = {Mathf::Clamp(pointer.x, 1 - GameState::kThingReachX, GameState::kThingReachX - 1),
                            Mathf::Clamp(pointer.y, -GameState::kThingReachY, GameState::kThingReachY), 0};
    GetTransform().SetPosition(target);
    if (LevelPointer::GetScreenPoint().y < kToolbarHeight) return;

    const std::optional<int> ground = FindGroundPoint(target.x);
    const bool rests = ground && GameState::GroundPoints[*ground].y + (Stretchable ? kChainReach : 0) >= target.y;
    if (rests) GetTransform().SetPosition(GameState::GroundPoints[*ground]);
    if (Stretchable) return FitChain(before);
    m_RotationFree = !rests;
    if (rests)
        GetTransform().SetRotation(GetGroundTilt(*ground));
    else
        Hover();
    StraightenProps();
}

/// Beside another thing it snaps to that one's grid, and keeps the angle that it has.
void EditableObject::Hover() {
    Vector3 position = GetTransform().GetPosition();
    GetTransform().SetRotation(EditRotation);
    const Ref<EditableObject> neighbour = Things::FindNearest(position, kAttachRadius, this);
    if (!neighbour) GetTransform().SetRotation(SnapToTurnStep(GetTransform().GetEulerAngles().z));
    if (!LevelPointer::IsSnapHeld()) return;

    if (neighbour) {
        const Transform& frame = neighbour->GetTransform();
        position = frame.TransformPoint(SnapToGrid(frame.InverseTransformPoint(position), 1));
    } else {
        const Quaternion rotation = GetTransform().GetRotation();
        position = rotation * SnapToGrid(Conjugate(rotation) * position, kGrid);
    }
    GetTransform().SetPosition(position);
}

/// A chain hangs down where it can, is an arch where only that clears the ground, and else the end goes back.
void EditableObject::FitChain(const Vector3& lastValidPosition) {
    if (m_ChainUncommitted) { // the far end comes along
        const Vector3 position = GetTransform().GetPosition();
        return GetTransform(Anchor).SetPosition(position + SwingToGround(position, Vector3::kRight * MinLength));
    }
    const Vector3 otherEnd = GetOtherEnd()->GetTransform().GetPosition();
    const Vector3 wanted = GetTransform().GetPosition() - otherEnd;
    const float length = ToWholeLinks(Mathf::Clamp(wanted.Length(), MinLength, MaxLength));
    const Vector3 span = SwingToGround(otherEnd, NormalizeSafe(wanted) * length);
    GetTransform().SetPosition(otherEnd + span);

    const auto isClear = [&](int probe) {
        return !Physics::Raycast(ProbeEnds[probe]->GetPosition(), -span, length, 1 << Layers::kGround);
    };
    if (span != Vector3::kZero && (isClear(0) || isClear(1)))
        Chain->Upward = isClear(0);
    else
        GetTransform().SetPosition(lastValidPosition);
}

void EditableObject::MoveBy(const Vector3& way) {
    EditPosition = GetTransform().GetPosition() + way;
    GetTransform().SetPosition(EditPosition);
    if (Stretchable) (HostObject ? GetOtherEnd().Get() : this)->WriteChainIntoName();
}

Ref<EditableObject> EditableObject::GetOtherEnd() const {
    const Ref<GameObject>& other = HostObject ? HostObject : Anchor;
    return other ? GetComponent<EditableObject>(other) : nullptr;
}

bool EditableObject::IsFullyStretched() const {
    const Ref<EditableObject> other = GetOtherEnd();
    return other &&
           Distance(GetTransform().GetPosition(), other->GetTransform().GetPosition()) > MaxLength - LinkLength / 2;
}
