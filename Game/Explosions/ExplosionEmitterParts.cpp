#include "Game/Explosions/ExplosionEmitterParts.h"

#include "NuvakEngine/Physics.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kSprayCount = 50; // of sparks or puffs, at a detail of 1

constexpr ColorRGBAf Smoke(float alpha) { return {0.2f, 0.2f, 0.2f, alpha}; }

void Choose(Ref<Material>& material, const Ref<Material>& otherwise, bool force) {
    if (force || !material) material = otherwise;
}

} // namespace

Ref<ExplosionParticleEmitter> ExplosionEmitterPart::CreateEmitter(std::string_view name,
                                                                  const Ref<Material>& material) const {
    const Ref<Emitter> emitter = AddComponent<Emitter>(CreateChild(name));
    emitter->Material = material;
    return emitter;
}

void ExplosionEmitterPart::Configure(Emitter& emitter) const {
    emitter.Size = Size;
    emitter.Color = Color;
    emitter.MinDelay = MinDelay;
    emitter.MaxDelay = MaxDelay;
    Place(emitter.GetTransform(), LocalOffset * Size);
}

void ExplosionEmitterPart::FaceCamera(Emitter& emitter, float z) const {
    if (const Ref<Camera> camera = Camera::GetMain()) emitter.GetTransform().LookAt(GetTransform(camera));
    Place(emitter.GetTransform(), {0, 0, z});
}

void ExplosionEmitterPart::Restore(float size, float duration, const ColorRGBAf& color) {
    SetMaterials(true);
    IsOn = true;
    MinDelay = MaxDelay = 0;
    Size = size;
    Duration = duration;
    Color = color;
}

// The fireball

void ExplosionTripleEmitterPart::SetMaterials(bool force) {
    const ExplosionController& controller = GetController();
    Choose(Material1, controller.MaterialA, force);
    Choose(Material2, controller.MaterialB, force);
    if (force || !Material3) Material3 = Random::GetValue() > 0.5f ? controller.MaterialC : controller.MaterialD;
}

void ExplosionTripleEmitterPart::Prepare() {
    SetMaterials(false);
    m_Heart = CreateEmitter("Heart", Material1);
    m_Flames = CreateEmitter("Flames", Material2);
    m_Soot = CreateEmitter("Soot", Material3);
}

void ExplosionTripleEmitterPart::Explode() {
    if (!IsOn || !HasEnoughDetail()) return;
    if (Explode1) BurstFire(*m_Heart, 14, 3, 5);
    if (Explode2) BurstFire(*m_Flames, 10, 6, 19);
    if (Explode3) BurstSoot(*m_Soot);
}

void ExplosionTripleEmitterPart::BurstFire(Emitter& emitter, float sizeMin, float sizeRandom, float speed) const {
    constexpr ColorRGBAf kWhiteHot = {1, 1, 1, 0.5f}, kEmbers = {0.6f, 0.15f, 0.15f, 0.3f},
                         kCold = {0.1f, 0.2f, 0.45f, 0};
    Configure(emitter);
    emitter.Count = 3;
    emitter.Detail = Detail;
    emitter.StartRadius = 4;
    emitter.SetCustomColors(
        {Lerp(Color, kWhiteHot, 0.8f), Lerp(Color, kWhiteHot, 0.5f), Color, Lerp(Color, kEmbers, 0.7f), kCold});
    Burst(emitter, sizeMin, sizeRandom, speed);
}

void ExplosionTripleEmitterPart::BurstSoot(Emitter& emitter) const {
    Configure(emitter);
    FaceCamera(emitter, -1);
    emitter.Count = 2;
    emitter.StartRadius = 6;
    emitter.Color = {0.1f, 0.1f, 0.1f, 0.6f};
    Burst(emitter, 13, 1, 3);
}

void ExplosionTripleEmitterPart::Burst(Emitter& emitter, float sizeMin, float sizeRandom, float speed) const {
    emitter.Duration = emitter.EnergyRandom = Duration / 2;
    emitter.TimeScale = TimeScale;
    emitter.SizeMin = sizeMin;
    emitter.SizeRandom = sizeRandom;
    emitter.Velocity = Vector3::kOne * speed;
    emitter.Explode();
}

void ExplosionTripleEmitterPart::RestoreDefaults() { Restore(DefaultSize, DefaultDuration, DefaultColor); }

// The clouds

void ExplosionTwinEmitterPart::SetMaterials(bool force) {
    Choose(Material1, GetController().MaterialC, force);
    Choose(Material2, GetController().MaterialD, force);
}

void ExplosionTwinEmitterPart::Prepare() {
    SetMaterials(false);
    m_Slow = CreateEmitter("Smoke", Material1);
    m_Fast = CreateEmitter("Fumes", Material2);
}

void ExplosionTwinEmitterPart::Explode() {
    if (!IsOn || !HasEnoughDetail()) return;
    m_Slow->TimeScale = TimeScale; // the fast one keeps its own time
    if (Explode1) Burst(*m_Slow, 1.5f, {3, 4, 4});
    if (Explode2) Burst(*m_Fast, 1, {7, 7, 7});
}

void ExplosionTwinEmitterPart::Burst(Emitter& emitter, float z, const Vector3& velocity) const {
    Configure(emitter);
    FaceCamera(emitter, z);
    emitter.Duration = Duration / 2;
    emitter.Count = 2;
    emitter.SizeMin = 25;
    emitter.SizeRandom = 3;
    emitter.UseSizeCurve = false;
    emitter.SizeGrow = 0.095f;
    emitter.Velocity = velocity;
    emitter.StartRadius = 10;
    emitter.SetCustomColors({Smoke(0.4f), Smoke(0.7f), Smoke(0.7f), Smoke(0.4f), Smoke(0)});
    emitter.Explode();
}

void ExplosionTwinEmitterPart::RestoreDefaults() { Restore(1, 8, DefaultColor); }

// Those of one emitter

void ExplosionSingleEmitterPart::SetMaterials(bool force) {
    Choose(Material, GetController().*m_ControllerMaterial, force);
}

void ExplosionSingleEmitterPart::RestoreDefaults() {
    Restore(DefaultSize, DefaultDuration, DefaultColor);
    Velocity = DefaultVelocity;
    Force = DefaultForce;
}

// The sparks

void ExplosionGravityEmitterPart::Prepare() {
    SetMaterials(false);
    m_Emitter = CreateEmitter("Sparks", Material);
    m_Emitter->Force = Physics::GetGravity();
    m_Emitter->SizeMin = 0.5f;
    m_Emitter->SizeRandom = 0.25f;
    m_Emitter->StartRadius = 0;
}

void ExplosionGravityEmitterPart::Explode() {
    if (!IsOn) return;
    Configure(*m_Emitter);
    Place(m_Emitter->GetTransform(), LocalOffset); // whatever the size
    m_Emitter->Duration = Duration * TimeScale / 2;
    m_Emitter->EnergyRandom = Duration * TimeScale;
    m_Emitter->Count = Detail * kSprayCount;
    m_Emitter->Velocity = Velocity;
    m_Emitter->Explode();
}

// The puffs

void ExplosionEmitterPartA::Prepare() {
    SetMaterials(false);
    m_Emitter = CreateEmitter("Puffs", Material);
    m_Emitter->SizeMin = 10;
    m_Emitter->SizeRandom = 2;
    m_Emitter->StartRadius = 3;
}

void ExplosionEmitterPartA::Explode() {
    if (!IsOn) return;
    Configure(*m_Emitter);
    m_Emitter->Duration = Duration;
    m_Emitter->EnergyRandom = Duration / 4;
    m_Emitter->Count = Detail * kSprayCount;
    m_Emitter->Velocity = Velocity;
    m_Emitter->Force = Force;
    m_Emitter->SetCustomColors({Lerp(Color, Smoke(0.6f), 0.5f), Smoke(0.5f), Smoke(0.5f), Smoke(0.3f), Smoke(0)});
    m_Emitter->Explode();
}

// The glow

void ExplosionEmitterPartB::Prepare() {
    SetMaterials(false);
    m_Emitter = CreateEmitter("Glow", Material);
    m_Emitter->SizeMin = 65;
    m_Emitter->UseSizeCurve = false;
    m_Emitter->SizeGrow = 0;
    m_Emitter->Velocity = {};
    m_Emitter->StartRadius = 0;
}

void ExplosionEmitterPartB::Explode() {
    if (!IsOn || !HasEnoughDetail()) return;
    const auto mix = [&](ColorRGBAf key) {
        const ColorRGBAf mixed = Lerp(Color, key, 0.5f);
        return ColorRGBAf{mixed.r, mixed.g, mixed.b, key.a};
    };
    Configure(*m_Emitter);
    m_Emitter->Duration = Duration;
    m_Emitter->TimeScale = TimeScale;
    m_Emitter->SetCustomColors({mix({0.5f, 0.1f, 0.1f, 0.9f}), mix({0.6f, 0.3f, 0.3f, 0.8f}),
                                mix({0.7f, 0.3f, 0.3f, 0.5f}), mix({0.4f, 0.3f, 0.4f, 0.2f}),
                                ColorRGBAf{0.1f, 0.1f, 0.4f, 0}});
    m_Emitter->Explode();
}

// The flash

void ExplosionEmitterPartC::Prepare() {
    SetMaterials(false);
    m_Emitter = CreateEmitter("Flash", Material);
    m_Emitter->SizeMin = 25;
    m_Emitter->UseSizeCurve = false;
    m_Emitter->SizeGrow = 202;
    m_Emitter->Velocity = {};
    m_Emitter->StartRadius = 0;
}

void ExplosionEmitterPartC::Explode() {
    if (!IsOn) return;
    Configure(*m_Emitter);
    m_Emitter->Duration = Duration;
    m_Emitter->EnergyRandom = Duration * 0.1f;
    m_Emitter->RenderMode = RenderMode;
    m_Emitter->Explode();
}

IMPLEMENT_SCRIPT(ExplosionTripleEmitterPart)
IMPLEMENT_SCRIPT(ExplosionTwinEmitterPart)
IMPLEMENT_SCRIPT(ExplosionGravityEmitterPart)
IMPLEMENT_SCRIPT(ExplosionEmitterPartA)
IMPLEMENT_SCRIPT(ExplosionEmitterPartB)
IMPLEMENT_SCRIPT(ExplosionEmitterPartC)
