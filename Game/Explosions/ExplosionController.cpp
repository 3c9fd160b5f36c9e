#include "Game/Explosions/ExplosionController.h"

#include "Game/Explosions/ExplosionBillboardPart.h"
#include "Game/Explosions/ExplosionEmitterParts.h"
#include "Game/Explosions/ExplosionForcePart.h"
#include "Game/Explosions/ExplosionLightPart.h"
#include "Game/GameTexts.h"
#include "Runtime/Scripting/ImplementScript.h"

void ExplosionController::Awake() {
    CreateMaterials();
    AddMissingPart<ExplosionTripleEmitterPart>(AutoTripleEmitter);
    AddMissingPart<ExplosionTwinEmitterPart>(AutoTwinEmitter);
    AddMissingPart<ExplosionGravityEmitterPart>(AutoGravityEmitter);
    AddMissingPart<ExplosionEmitterPartC>(AutoEmitterC);
    AddMissingPart<ExplosionEmitterPartB>(AutoEmitterB);
    AddMissingPart<ExplosionLightPart>(AutoLight);
    AddMissingPart<ExplosionForcePart>(AutoForce);
    AddMissingPart<ExplosionBillboardPart>(AutoBillboard && SystemInfo::GetSupportsImageEffects());
    m_Parts = GetComponents<ExplosionPart>(*this);
}

void ExplosionController::Start() {
    if (ExplodeOnStart) Explode();
}

void ExplosionController::Update() {
    if (Lifetime > 0 && m_ExplodeTime && Time::GetTime() >= *m_ExplodeTime + Lifetime) Destroy(GetGameObject());
}

void ExplosionController::Explode() {
    m_ExplodeTime = Time::GetTime();
    ++m_ExplosionCount;
    ApplySettings();
    for (const Ref<ExplosionPart>& part : m_Parts) part->Explode();
}

void ExplosionController::ApplySettings() {
    const bool isFirstTime = !std::exchange(m_ArePartsPrepared, true);
    for (const Ref<ExplosionPart>& part : m_Parts) {
        if (isFirstTime) {
            part->Prepare();
            part->CaptureBaseValues();
        }
        if (part->FollowsController) part->FollowController();
    }
}

void ExplosionController::RestoreDefaults() {
    Size = kDefaultSize;
    Color = kDefaultColor;
    Duration = kDefaultDuration;
    CreateMaterials();
}

void ExplosionController::CreateMaterials() {
    if (!MaterialA) MaterialA = CreateMaterialA();
    if (!MaterialB) MaterialB = CreateMaterialB();
    if (!MaterialC) MaterialC = CreateMaterialC();
    if (!MaterialD) MaterialD = CreateMaterialD();
    if (!MaterialE) MaterialE = CreateMaterialE();
    if (!MaterialF) MaterialF = CreateMaterialF();
    if (!MaterialG) MaterialG = CreateMaterialG();
    if (!MaterialH) MaterialH = CreateMaterialH();
}

Ref<Material> ExplosionController::CreateMaterialA() {
    return Resources::Load<Material>(GameTexts::kInnerFireMaterial);
}
Ref<Material> ExplosionController::CreateMaterialB() {
    return Resources::Load<Material>(GameTexts::kOuterFireMaterial);
}
Ref<Material> ExplosionController::CreateMaterialC() { return Resources::Load<Material>(GameTexts::kBillowsMaterial); }
Ref<Material> ExplosionController::CreateMaterialD() { return Resources::Load<Material>(GameTexts::kPuffsMaterial); }
Ref<Material> ExplosionController::CreateMaterialE() { return Resources::Load<Material>(GameTexts::kFlashMaterial); }
Ref<Material> ExplosionController::CreateMaterialF() { return Resources::Load<Material>(GameTexts::kSparksMaterial); }
Ref<Material> ExplosionController::CreateMaterialG() { return Resources::Load<Material>(GameTexts::kGlowMaterial); }
Ref<Material> ExplosionController::CreateMaterialH() {
    return SystemInfo::GetSupportsImageEffects() ? Resources::Load<Material>(GameTexts::kHazeMaterial) : nullptr;
}

template <class Part> void ExplosionController::AddMissingPart(bool isWanted) {
    if (isWanted && !GetComponent<Part>()) AddComponent<Part>(*this)->RestoreDefaults();
}

IMPLEMENT_SCRIPT(ExplosionController)
