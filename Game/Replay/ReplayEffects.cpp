#include "Game/Replay/ReplayEffects.h"

#include "Runtime/Scripting/ImplementScript.h"

ReplayEmitterFrame ReplayEmitter::Sample() {
    return {.Emitting = m_Subject->GetEmit(), .VelocityX = m_Subject->GetLocalVelocity().x};
}

void ReplayEmitter::Show(const ReplayEmitterFrame& frame) {
    m_Subject->SetEnabled(true);
    if (m_Subject->GetEmit() != frame.Emitting) m_Subject->SetEmit(frame.Emitting);
    const Vector3 velocity = m_Subject->GetLocalVelocity();
    m_Subject->SetLocalVelocity({frame.VelocityX, velocity.y, velocity.z});
}

void ReplayRenderer::Show(const ReplayRendererFrame& frame) {
    if (m_Subject->GetEnabled() != frame.Visible) m_Subject->SetEnabled(frame.Visible);
}

void ReplayExplosion::Rewind() {
    ReplaySampler::Rewind();
    m_ShownCount.reset();
}

void ReplayExplosion::Show(const ReplayExplosionFrame& frame) {
    if (frame.Count > m_ShownCount.value_or(frame.Count)) m_Subject->Explode();
    m_ShownCount = frame.Count;
}

Ref<ReplaySpawner> ReplaySpawner::Get() {
    return ReplayManager::Instance ? ReplayManager::Instance->GetComponent<ReplaySpawner>() : nullptr;
}

void ReplaySpawner::Spawn(const Ref<GameObject>& prefab, const Vector3& position) {
    Instantiate(prefab, position, {});
    if (const Ref<ReplaySpawner> spawner = Get())
        RecordSpawn(static_cast<int>(std::ranges::find(spawner->PrefabsB, prefab) - spawner->PrefabsB.begin()),
                    position);
}

void ReplaySpawner::RecordSpawn(int prefabIndex, const Vector3& position) {
    if (const Ref<ReplaySpawner> spawner = Get()) spawner->Note({.Position = position, .PrefabIndex = prefabIndex});
}

void ReplaySpawner::Show(const ReplaySpawnEvent& event) {
    const ScriptArray<Ref<GameObject>>& prefabs = AreSoundsReplayed() ? PrefabsB : PrefabsA;
    if (event.PrefabIndex >= 0 && event.PrefabIndex < prefabs.GetLength())
        Instantiate(prefabs[event.PrefabIndex], event.Position, {});
}

IMPLEMENT_SCRIPT(ReplayEmitter)
IMPLEMENT_SCRIPT(ReplayRenderer)
IMPLEMENT_SCRIPT(ReplayExplosion)
IMPLEMENT_SCRIPT(ReplaySpawner)
