#include "Game/Menus/BikeSelection.h"

#include "Game/GameState.h"
#include "Game/Menus/MenuLayout.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Animation/Animation.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr int kBikeSlots = GameState::kBikeCount * GameState::kPaintCount;
constexpr float kFullTurn = 360, kSlotAngle = kFullTurn / kBikeSlots;
constexpr float kTouchReach = 100;
constexpr float kSwingRate = 1.3f; ///< in a game second, of what is left
constexpr std::string_view kSpinAnimName = "Spin";

int GetChosenSlot() { return GameState::SelectedBike * GameState::kPaintCount + GameState::SelectedPaint; }

} // namespace

void MenuStage::Update() {
    const Vector2 screenSize(Screen::GetWidth(), Screen::GetHeight());
    if (std::exchange(m_ScreenSize, screenSize) == screenSize) return;

    const Ref<Camera> camera = GetComponent<Camera>(GetTransform().GetParent());
    const Vector2 pixel = MenuLayout::GetMiddle() + Place;
    const auto toLocal = [&](float x) {
        return GetTransform(camera).InverseTransformPoint(
            camera->ScreenToWorldPoint({x, screenSize.y - pixel.y, Distance}));
    };
    constexpr float kSpan = 100; // pixels; a single one would drown in rounding
    const Vector3 position = toLocal(pixel.x);
    const float scale = (toLocal(pixel.x + kSpan).x - position.x) / kSpan * PixelsPerUnit;
    const float turn = RadiansToDegrees(Mathf::Atan2(position.x, position.z)); // so that its front faces the eye
    const Quaternion rotation = EulerDegreesToQuaternion({-Tilt, 0, 0}) * EulerDegreesToQuaternion({0, turn, 0});
    GetTransform().SetLocalTRS(position, rotation, Vector3::kOne * scale);
}

void RotationSmoother::Start() { TurnTo(m_TargetAngle = GetChosenSlot() * kSlotAngle); }

void RotationSmoother::Update() {
    if (IsTurning()) TurnTo(Mathf::Min(m_Angle + TurnSpeed * Time::GetDeltaTime(), m_TargetAngle));
}

void RotationSmoother::SetTarget(float degrees) {
    m_Angle = std::fmod(m_Angle, kFullTurn);
    m_TargetAngle = degrees < m_Angle ? degrees + kFullTurn : degrees;
    GetComponent<AudioSource>()->PlayOneShot(TurnClip, GameState::SoundVolume);
}

void RotationSmoother::TurnTo(float degrees) {
    m_Angle = degrees;
    GetTransform().SetLocalEulerAngles({0, degrees, 0});
}

void BikeSelectionControl::Start() {
    m_Turntable = GetComponent<RotationSmoother>(GetTransform().GetParent());
    m_FirstPose = GetTransform().GetLocalRotation();
    const Ref<Animation> animation = GetComponent<Animation>();
    animation->SetWrapMode(WrapMode::Loop);
    animation->GetState(kSpinAnimName)->SetSpeed(SpinAnimSpeed);
    animation->Play();
}

void BikeSelectionControl::Update() {
    if (IsTouched()) ApplySelection();
    Spin();
    GrowTowardsFront();
}

/// On its way to the front it swings back to its first pose, which shows its side.
void BikeSelectionControl::Spin() {
    Transform& transform = GetTransform();
    const float time = Time::GetDeltaTime();
    if (m_Turntable->IsTurning() && SlotIndex == GetChosenSlot())
        transform.SetLocalRotation(Mathf::Slerp(transform.GetLocalRotation(), m_FirstPose, kSwingRate * time));
    else
        transform.Rotate(-Vector3::kUp * SpinRate * time);
}

void BikeSelectionControl::GrowTowardsFront() {
    const float fromFront = Mathf::Abs(std::remainder(m_Turntable->GetAngle() - SlotIndex * kSlotAngle, kFullTurn));
    const Vector3 scale = Vector3::kOne * Mathf::Lerp(FrontScale, BackScale, fromFront / kSlotAngle);
    if (scale != GetTransform().GetLocalScale()) GetTransform().SetLocalScale(scale);
}

bool BikeSelectionControl::IsTouched() const {
    if (Input::GetTouchCount() != 1 || Input::GetTouch(0).phase != kTouchBegan) return false;
    const Vector2 touch = Input::GetTouch(0).position;
    const Ray ray = Camera::GetMain()->ScreenPointToRay({touch.x, touch.y, 0});
    RaycastHit hit;
    return Physics::Raycast(ray.origin, ray.direction, hit, kTouchReach) && hit.GetTransform() == &GetTransform();
}

void BikeSelectionControl::ApplySelection() {
    if (m_Turntable->IsTurning()) return;
    const int slot = SlotIndex == GetChosenSlot() ? (SlotIndex + 1) % kBikeSlots : SlotIndex;
    m_Turntable->SetTarget(slot * kSlotAngle);
    GameState::SelectedBike = slot / GameState::kPaintCount;
    GameState::SelectedPaint = slot % GameState::kPaintCount;
}

IMPLEMENT_SCRIPT(MenuStage)
IMPLEMENT_SCRIPT(RotationSmoother)
IMPLEMENT_SCRIPT(BikeSelectionControl)
