#include "Game/Explosions/ExplosionPart.h"

#include "Game/Explosions/ExplosionController.h"
#include "Runtime/Scripting/ImplementScript.h"

void ExplosionPart::CaptureBaseValues() { m_Base = {Size, Detail, Color}; }

void ExplosionPart::FollowController() {
    const ExplosionController& controller = GetController();
    Size = m_Base.size * (controller.Size / ExplosionController::kDefaultSize);
    TimeScale = controller.Duration / ExplosionController::kDefaultDuration;
    Detail = m_Base.detail * controller.Detail;
    Color = Mathf::Lerp(m_Base.color, controller.Color, controller.Color.a);
}

ExplosionController& ExplosionPart::GetController() const { return *GetComponent<ExplosionController>(); }

bool ExplosionPart::MustWait() {
    if (!m_IsWaiting) m_DelayLeft = Random::Range(MinDelay, MaxDelay);
    m_IsWaiting = m_DelayLeft > 0;
    return m_IsWaiting;
}

void ExplosionPart::Update() {
    if (!m_IsWaiting) return;
    m_DelayLeft -= Time::GetDeltaTime();
    if (m_DelayLeft <= 0) Explode();
}

Ref<GameObject> ExplosionPart::CreateChild(std::string_view name) const {
    const Ref<GameObject> child = CreateGameObject(name);
    GetTransform(child).SetParent(&GetTransform());
    Place(GetTransform(child), LocalOffset);
    return child;
}

void ExplosionPart::Place(Transform& child, const Vector3& offset) const {
    child.SetPosition(GetTransform().GetPosition() + GetTransform().TransformDirection(offset));
}

IMPLEMENT_SCRIPT(ExplosionPart)
