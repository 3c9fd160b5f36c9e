#include "Game/Levels/GroundBuilder.h"

#include "Game/GameState.h"
#include "Runtime/Scripting/ImplementScript.h"

static uint32_t GetSeed(std::span<const Vector3> outline) {
    uint32_t seed = 0;
    for (const Vector3& point : outline) seed = seed * 31 + static_cast<uint32_t>(Mathf::FloorToInteger(point.y));
    return seed;
}

void GroundBuilder::Build() {
    ClearMesh();
    if (GameState::GroundPoints.size() < 2) throw IndexOutOfRangeException();
    RandomGenerator random(GetSeed(GameState::GroundPoints));
    const Ground ground = MakeGround(GameState::GroundPoints, random);

    m_TrackMesh = Mesh::Create();
    ground.grid.FillMesh(*m_TrackMesh, ground.firstSolidRow, ground.solidRowCount);
    TrackCollider->SetMaterial(GroundPhysicMaterial);
    TrackCollider->SetSmoothSphereCollisions(true);
    TrackCollider->SetSharedMesh(m_TrackMesh);
    GetComponent<Landscape>()->Show(ground.grid, *GroundMaterial, ground.parts, random);
}

void GroundBuilder::ClearMesh() {
    TrackCollider->SetSharedMesh(nullptr);
    Destroy(std::exchange(m_TrackMesh, nullptr));
    GetComponent<Landscape>()->Hide();
}

IMPLEMENT_SCRIPT(GroundBuilder, RequiresComponent<Landscape>)
