#include "Game/Bike/LeanBody.h"

#include "Game/Bike/BikeController.h"
#include "Game/Bike/FrameWeight.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Game/Support/RideScene.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kMaxChestSpin = 20; ///< for one fixed step, until the bike has taken it up

void LeanBody::Start() { m_Body = GetComponent<Rigidbody>(); }

void LeanBodyVariant::Start() {
    LeanBody::Start();
    m_Body->SetMaxAngularVelocity(kMaxChestSpin);
}

void LeanBody::Update() {
    if (m_Body->GetIsKinematic()) return;
    if (!GameState::Crashed)
        return m_Body->AddTorque({0, 0, -BikeController::GetLean() * LeanTorque * GetFrameWeight()});
    if (GetGameObject().GetLayer() == Layers::kDefault) return;
    GetGameObject().SetLayer(Layers::kDefault);
    if (m_Extremity) GetGameObject(m_Extremity).SetLayer(Layers::kDefault);
}

void LeanChild::Start() {
    LeanBody::Start();
    if (GameTexts::HasMark(GetName(), GameTexts::kArmMark))
        m_Extremity = GetTransform().Find(GameTexts::kHand);
    else if (GameTexts::HasMark(GetName(), GameTexts::kLegMark))
        m_Extremity = GetTransform().Find(GameTexts::kFoot);
}

void PartSetup::Start() {
    LeanChild::Start();
    if (m_Extremity && IsRideSceneLoaded()) AddComponent<PartPoseAnimator>(m_Extremity)->Init();
}

void PartPoseAnimator::Init() {
    m_Poses.clear();
    for (const Ref<Transform>& part : GetComponentsInChildren<Transform>(this)) m_Poses.push_back({part});
    m_Captures = true;
}

void PartPoseAnimator::Update() {
    for (Pose& pose : m_Poses) {
        if (m_Captures) {
            pose.position = pose.part->GetLocalPosition();
            pose.rotation = pose.part->GetLocalRotation();
        } else {
            pose.part->SetLocalPosition(pose.position);
            pose.part->SetLocalRotation(pose.rotation);
        }
    }
    m_Captures = !m_Captures;
}

IMPLEMENT_SCRIPT(LeanBody)
IMPLEMENT_SCRIPT(LeanBodyVariant)
IMPLEMENT_SCRIPT(LeanChild)
IMPLEMENT_SCRIPT(PartSetup)
IMPLEMENT_SCRIPT(PartPoseAnimator)
