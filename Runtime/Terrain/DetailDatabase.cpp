#include "Runtime/Terrain/DetailDatabase.h"

#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

namespace {

constexpr int kGreatestAtlasSide = 2048;
constexpr ColorRGBA32 kWhite = {255, 255, 255, 255};

// These two give the prototype its mesh and answer with its texture, or do neither.

Texture2D* TakeBillboard(DetailPrototype& prototype) {
    constexpr ColorRGBA32 kRoot = {160, 160, 160, 0};
    Texture2D* texture = prototype.prototypeTexture;
    if (!texture) return nullptr;
    prototype.mesh = {.vertices = {{-0.5f, 0, 0}, {-0.5f, 1, 0}, {0.5f, 1, 0}, {0.5f, 0, 0}},
                      .normals = {},
                      .uvs = {{0, 0}, {0, 1}, {1, 1}, {1, 0}},
                      .colors = {kRoot, kWhite, kWhite, kRoot},
                      .triangles = {0, 1, 2, 2, 3, 0}};
    return texture;
}

Texture2D* TakePrefab(DetailPrototype& prototype) {
    const GameObject* prefab = prototype.prototype;
    if (!prefab) return nullptr;
    const Renderer* renderer = prefab->GetComponent<Renderer>();
    const MeshFilter* filter = prefab->GetComponent<MeshFilter>();
    if (!renderer || renderer->GetMaterialCount() != 1 || !renderer->GetSharedMaterial() || !filter) return nullptr;
    const Mesh* source = filter->GetSharedMesh();
    if (!source || source->GetUv().empty()) return nullptr;
    const std::vector<uint32_t> triangles = source->GetTriangles();
    if (triangles.empty()) return nullptr;

    DetailMesh& mesh = prototype.mesh;
    mesh = {source->GetVertices(), source->GetNormals(), source->GetUv(), source->GetColors(), {}};
    mesh.normals.resize(mesh.vertices.size(), Vector3f::kUp);
    mesh.colors.resize(mesh.vertices.size(), kWhite);
    mesh.triangles.assign(triangles.begin(), triangles.end());
    return DynamicCast<Texture2D>(renderer->GetSharedMaterial()->GetMainTex().Get());
}

} // namespace

void DetailDatabase::BuildAtlasOnLoadingThread() {
    if (m_PreloadTextureAtlasData.empty() || m_PreloadTextureAtlasData.size() < m_DetailPrototypes.size()) return;
    std::vector<Texture2D*> textures;
    for (const PPtr<Texture2D> texture : m_PreloadTextureAtlasData) {
        textures.push_back(FindTextureFromAnyThread(texture));
        if (!textures.back() || !KeepsPixels(*textures.back())) return;
    }
    PackAtlas(textures);
}

void DetailDatabase::UpdateAtlasAndPrototypes() {
    std::vector<Texture2D*> textures;
    for (DetailPrototype& prototype : m_DetailPrototypes) {
        prototype.mesh = {};
        textures.push_back(prototype.usePrototypeMesh ? TakePrefab(prototype) : TakeBillboard(prototype));
    }
    if (!m_Atlas.HasDraft() || m_AtlasRects.size() < textures.size()) PackAtlas(textures);
    m_Atlas.Upload();

    for (size_t i = 0; i < m_DetailPrototypes.size(); ++i) {
        const Rectf& rect = m_AtlasRects[i];
        for (Vector2f& uv : m_DetailPrototypes[i].mesh.uvs)
            uv = {rect.x + rect.width * uv.x, rect.y + rect.height * uv.y};
    }
}

void DetailDatabase::PackAtlas(std::span<Texture2D* const> textures) {
    m_AtlasRects.assign(textures.size(), {});
    Texture2D& atlas = m_Atlas.StartDraft();
    atlas.InitTexture(2, 2, TextureFormat::ARGB32, true); // it stays so when there is nothing to pack
    atlas.PackTextures(kGreatestAtlasSide, textures, m_AtlasRects, 0, false);
    if (!IsCompressedTextureFormat(atlas.GetTextureFormat())) atlas.RebuildMipMap();
}

} // namespace Nuvak
