#include "Runtime/Terrain/Heightmap.h"

#include "Runtime/Dynamics/Collider.h"
#include "Runtime/PhysicsKit/CollisionMesh.h"
#include "Runtime/PhysicsKit/HeightField.h"
#include "Runtime/PhysicsKit/MemoryStream.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

Vector3f Heightmap::GetSize() const {
    return Scale(m_Scale, {static_cast<float>(m_Width) - 1, 1, static_cast<float>(m_Height) - 1});
}

std::shared_ptr<const CollisionMesh> Heightmap::GetHeightField() {
    if (!m_HeightField) m_HeightField = BuildHeightField();
    return *m_HeightField;
}

std::shared_ptr<const CollisionMesh> Heightmap::BuildHeightField() const {
    constexpr float kFullHeightSample = 32766;
    if (m_Width == 0 && m_Height == 0) return nullptr;
    MemoryStream stream;
    if (!CookHeightField({m_Width, m_Height, m_Heights, {m_Scale.x, m_Scale.y / kFullHeightSample, m_Scale.z}}, stream))
        return nullptr;
    if (std::ssize(m_Heights) < m_Width * m_Height)
        ReportMessage("A terrain lacks some of its heights. They count as 0.");
    return CollisionMesh::Create(stream);
}

void Heightmap::RecreateShapes() {
    List<Collider> outdated; // each leaves this list and joins ours again
    outdated.swap(m_Colliders);
    while (!outdated.empty()) outdated.front().RecreateShape();
}

} // namespace Nuvak
