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
    const auto fill = [](Ref<Material>& material, std::string_view path) {
        if (!material) material = Resources::Load<Material>(path);
    };
    fill(MaterialA, GameTexts::kInnerFireMaterial);
    fill(MaterialB, GameTexts::kOuterFireMaterial);
    fill(MaterialC, GameTexts::kBillowsMaterial);
    fill(MaterialD, GameTexts::kPuffsMaterial);
    fill(MaterialE, GameTexts::kFlashMaterial);
    fill(MaterialF, GameTexts::kSparksMaterial);
    fill(MaterialG, GameTexts::kGlowMaterial);
    if (SystemInfo::GetSupportsImageEffects()) fill(MaterialH, GameTexts::kHazeMaterial);
}

template <class Part> void ExplosionController::AddMissingPart(bool isWanted) {
    if (isWanted && !GetComponent<Part>()) AddComponent<Part>(*this)->RestoreDefaults();
}

IMPLEMENT_SCRIPT(ExplosionController)
