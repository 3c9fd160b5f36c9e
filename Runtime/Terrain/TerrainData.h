// All that a terrain is made of: heights, layers of textures, grass and trees. The loading thread does what it can of
// the textures that are made of them, and Awake does the rest.
//
// `TerrainCollider: {m_TerrainData: Models/Hill}` makes hills of Content/Models/Hill.yaml, from its transform on.
// Heights stand z by z for each x, as parts of 32766, which is m_Scale.y:
//
//     TerrainData:
//       m_Heightmap:
//         {m_Width: 3, m_Height: 3, m_Scale: {x: 10, y: 2, z: 10}, m_Heights: [0, 0, 0, 0, 32766, 0, 0, 0, 0]}
//       m_SplatDatabase:
//         m_Splats: [{texture: Textures/Grass}, {texture: Textures/Rock, tileSize: [8, 8]}]
//         m_AlphaTextures: [Textures/Paint]   # red where there is grass, green where there is rock
//
// Without m_AlphaTextures the first splat covers all.
//
// What is seen of them is a mesh of the game's own. This script makes it for the MeshFilter and MeshRenderer beside it,
// and feels for the heights with rays. Its field is `Ref<TerrainData> Data;`. Its object is alone on its layer, or the
// rays would find roofs too: `layer: Land`, with `TagManager: {User Layer 8: Land}` in Project.yaml.
//
//     void Land::Start() {
//         constexpr int kCells = 100;
//         const Vector3 size = Data->GetHeightmap().GetSize(), corner = GetTransform().GetPosition();
//         std::vector<Vector3> points;
//         std::vector<Vector2> places;
//         std::vector<uint32_t> triangles;
//         for (uint32_t z = 0; z <= kCells; ++z)
//             for (uint32_t x = 0; x <= kCells; ++x) {
//                 const Vector2 place = {x / float(kCells), z / float(kCells)};
//                 const Vector3 above = corner + Vector3{place.x * size.x, size.y + 1, place.y * size.z};
//                 RaycastHit hit;
//                 Physics::Raycast(above, {0, -1, 0}, hit, kInfinity, 1 << GetGameObject().GetLayer());
//                 points.push_back(hit.point - corner);
//                 places.push_back(place);
//                 const uint32_t a = z * (kCells + 1) + x, b = a + kCells + 1;
//                 if (x < kCells && z < kCells) triangles.insert(triangles.end(), {a, b, a + 1, a + 1, b, b + 1});
//             }
//         const Ref<Mesh> mesh = Mesh::Create();
//         mesh->SetVertices(points);
//         mesh->SetUv(places);
//         mesh->SetTriangles(triangles);
//         mesh->RecalculateNormals();
//         GetComponent<MeshFilter>()->SetMesh(mesh.Get());
//         GetComponent<Renderer>()->GetMaterial()->SetMainTex(Data->GetSplatDatabase().GetBasemap());
//     }
#pragma once

#include "Runtime/Terrain/DetailDatabase.h"
#include "Runtime/Terrain/Heightmap.h"
#include "Runtime/Terrain/SplatDatabase.h"
#include "Runtime/Terrain/TreeDatabase.h"

#include <set>

namespace Nuvak {

/// What "OnTerrainChanged" says.
enum TerrainChangedFlags { kTerrainRebuilt = 8, kTerrainWillBeDestroyed = 256 };

class TerrainData : public NamedObject {
    DECLARE_CLASS(TerrainData, NamedObject)
public:
    ~TerrainData() override { NotifyUsers(kTerrainWillBeDestroyed); }

    const SplatDatabase& GetSplatDatabase() const { return m_SplatDatabase; }
    const TreeDatabase& GetTreeDatabase() const { return m_TreeDatabase; }
    const DetailDatabase& GetDetailDatabase() const { return m_DetailDatabase; }
    Heightmap& GetHeightmap() { return m_Heightmap; }

    /// It hears "OnTerrainChanged" for as long as it lives.
    void AddUser(const GameObject& user) { m_Users.insert(user.GetInstanceID()); }
    void NotifyUsers(TerrainChangedFlags flags);

    void AwakeOnLoadingThread() override;
    void Awake(AwakeMode mode) override;

private:
    SplatDatabase m_SplatDatabase;
    TreeDatabase m_TreeDatabase;
    DetailDatabase m_DetailDatabase{m_TreeDatabase};
    Heightmap m_Heightmap;
    std::set<int> m_Users;
};

} // namespace Nuvak
