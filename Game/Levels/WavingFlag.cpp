#include "Game/Levels/WavingFlag.h"

#include "NuvakEngine/Rendering.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kWaveNumber = 0.2f, kFrequency = 1.1f; ///< radians for each unit along the flag, and each second
constexpr float kSlant = 0.3f;                         ///< of the waves' crests
constexpr Vector3 kSway = {0, 0.05f, 0.13f};           ///< for each unit from the pole
constexpr float kShading = 0.5f;                       ///< how far the normals lean with the waves

} // namespace

void WavingFlag::Start() {
    m_Mesh = GetComponent<MeshFilter>()->GetMesh();
    m_Flat = m_Vertices = m_Mesh->GetVertices();
    m_Normals = m_Mesh->GetNormals();
}

void WavingFlag::Update() {
    if (!GetComponent<Renderer>()->IsVisible()) return;
    for (size_t i = 0; i < m_Flat.size(); ++i) {
        const Vector3& flat = m_Flat[i];
        const float phase = (flat.x + kSlant * flat.y) * kWaveNumber - Time::GetTime() * kFrequency;
        m_Vertices[i] = flat + kSway * (flat.x * Mathf::Sin(phase));
        m_Normals[i] = Normalize(Vector3{-kShading * Mathf::Cos(phase), 0, 1}) * Mathf::Sign(m_Normals[i].z);
    }
    m_Mesh->SetVertices(m_Vertices);
    m_Mesh->SetNormals(m_Normals);
}

void WavingFlag::OnDestroy() { Destroy(m_Mesh); }

IMPLEMENT_SCRIPT(WavingFlag, RequiresComponent<MeshFilter>)
