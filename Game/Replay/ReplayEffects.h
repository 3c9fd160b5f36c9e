// The recorders of what is seen beside poses. Particles aren't kept: their causes are, and make new ones.
#pragma once

#include "Game/Explosions/ExplosionController.h"
#include "Game/Replay/ReplayRecorder.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Particles/ParticleEmitter.h"

struct ReplayEmitterFrame {
    float Time = 0;
    bool Emitting = false;
    float VelocityX = 0;
    bool operator==(const ReplayEmitterFrame&) const = default;
};

/// Whether an emitter made particles, and how fast it threw them along its x.
class ReplayEmitter : public ReplaySampler<ParticleEmitter, ReplayEmitterFrame> {
public:
    void Hold() override { m_Subject->SetEnabled(false); }

private:
    ReplayEmitterFrame Sample() override;
    void Show(const ReplayEmitterFrame& frame) override;
};

struct ReplayRendererFrame {
    float Time = 0;
    bool Visible = false;
    bool operator==(const ReplayRendererFrame&) const = default;
};

/// Whether something was drawn, such as a flat tyre or a mine.
class ReplayRenderer : public ReplaySampler<Renderer, ReplayRendererFrame> {
    ReplayRendererFrame Sample() override { return {.Visible = m_Subject->GetEnabled()}; }
    void Show(const ReplayRendererFrame& frame) override;
};

struct ReplayExplosionFrame {
    float Time = 0;
    int Count = 0;
    bool operator==(const ReplayExplosionFrame&) const = default;
};

/// When an explosion went off: whenever its count rose.
class ReplayExplosion : public ReplaySampler<ExplosionController, ReplayExplosionFrame> {
public:
    void Rewind() override;
    void Release() override {}

private:
    ReplayExplosionFrame Sample() override { return {.Count = m_Subject->GetExplosionCount()}; }
    void Show(const ReplayExplosionFrame& frame) override;

    std::optional<int> m_ShownCount;
};

struct ReplaySpawnEvent {
    Vector3 Position;
    float Time = 0;
    int PrefabIndex = 0;
};

/// The effects that were made during the ride and remove themselves. It stands beside the manager.
class ReplaySpawner : public ReplayEventRecorder<ReplaySpawnEvent> {
public:
    ScriptArray<Ref<GameObject>> PrefabsA; ///< for playback without sounds
    ScriptArray<Ref<GameObject>> PrefabsB; ///< with them
    SCRIPT_FIELDS(PrefabsA, PrefabsB)

    /// Makes an effect, in any scene. A replay has it too, if it is one of PrefabsB.
    static void Spawn(const Ref<GameObject>& prefab, const Vector3& position);
    /// For an effect that is already there. In any scene.
    static void RecordSpawn(int prefabIndex, const Vector3& position);

private:
    static Ref<ReplaySpawner> Get();
    void Show(const ReplaySpawnEvent& event) override;
};
