// The grass and other small things of a terrain: their kinds, and how many of each stand on every patch. Each kind gets
// a small mesh, and all share one atlas of their textures.
#pragma once

#include "Runtime/Math/Rectf.h"
#include "Runtime/Terrain/GeneratedTexture.h"
#include "Runtime/Terrain/TreeDatabase.h"

namespace Nuvak {

struct DetailPatch {
    AABB bounds;
    std::vector<uint8_t> layerIndices, numberOfObjects;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(bounds, "bounds");
        transfer.Transfer(layerIndices, "layerIndices");
        transfer.Transfer(numberOfObjects, "numberOfObjects");
    }
};

/// Empty for a prototype that lacks something. A billboard has no normals.
struct DetailMesh {
    std::vector<Vector3f> vertices, normals;
    std::vector<Vector2f> uvs; ///< in the atlas
    std::vector<ColorRGBA32> colors;
    std::vector<uint16_t> triangles;
};

struct DetailPrototype {
    PPtr<GameObject> prototype;
    PPtr<Texture2D> prototypeTexture;
    float minWidth = 1, maxWidth = 2, minHeight = 1, maxHeight = 2;
    float noiseSpread = 10;
    float bendFactor = 1;
    ColorRGBAf healthyColor = ColorRGBAf::FromRGBA32({67, 249, 42});
    ColorRGBAf dryColor = ColorRGBAf::FromRGBA32({205, 188, 26});
    float lightmapFactor = 1;
    int renderMode = 2;
    int usePrototypeMesh = 0; ///< 0 for a billboard of the texture

    DetailMesh mesh; ///< not stored

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.SetVersion(2);
        transfer.Transfer(prototype, "prototype");
        transfer.Transfer(prototypeTexture, "prototypeTexture");
        transfer.Transfer(minWidth, "minWidth");
        transfer.Transfer(maxWidth, "maxWidth");
        transfer.Transfer(minHeight, "minHeight");
        transfer.Transfer(maxHeight, "maxHeight");
        transfer.Transfer(noiseSpread, "noiseSpread");
        transfer.Transfer(bendFactor, "bendFactor");
        transfer.Transfer(healthyColor, "healthyColor");
        transfer.Transfer(dryColor, "dryColor");
        transfer.Transfer(lightmapFactor, "lightmapFactor");
        transfer.Transfer(renderMode, "renderMode");
        transfer.Transfer(usePrototypeMesh, "usePrototypeMesh");
    }
};

class DetailDatabase {
public:
    explicit DetailDatabase(TreeDatabase& trees) : m_Trees(trees) {}

    const std::vector<DetailPrototype>& GetPrototypes() const { return m_DetailPrototypes; }
    Texture2D* GetAtlas() const { return m_Atlas.Get(); }

    /// Packs ahead, if the terrain lists a texture for each prototype.
    void BuildAtlasOnLoadingThread();
    /// Makes the meshes anew, and the atlas unless it was just packed ahead.
    void UpdateAtlasAndPrototypes();

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Patches, "m_Patches");
        transfer.Transfer(m_DetailPrototypes, "m_DetailPrototypes");
        transfer.Transfer(m_PatchCount, "m_PatchCount");
        transfer.Transfer(m_PatchSamples, "m_PatchSamples");
        transfer.Transfer(m_RandomRotations, "m_RandomRotations");
        transfer.Transfer(m_WavingGrassTint, "WavingGrassTint");
        transfer.Transfer(m_WavingGrassStrength, "m_WavingGrassStrength");
        transfer.Transfer(m_WavingGrassAmount, "m_WavingGrassAmount");
        transfer.Transfer(m_WavingGrassSpeed, "m_WavingGrassSpeed");
        m_Trees.Transfer(transfer);
        transfer.Transfer(m_PreloadTextureAtlasData, "m_PreloadTextureAtlasData");
    }

private:
    void PackAtlas(std::span<Texture2D* const> textures);

    std::vector<DetailPatch> m_Patches;
    std::vector<DetailPrototype> m_DetailPrototypes;
    int m_PatchCount = 0;
    int m_PatchSamples = 8;
    std::vector<Vector3f> m_RandomRotations;
    ColorRGBAf m_WavingGrassTint = {0.7f, 0.6f, 0.5f, 0};
    float m_WavingGrassStrength = 0.5f, m_WavingGrassAmount = 0.5f, m_WavingGrassSpeed = 0.5f;
    TreeDatabase& m_Trees;
    std::vector<PPtr<Texture2D>> m_PreloadTextureAtlasData;

    GeneratedTexture m_Atlas;
    std::vector<Rectf> m_AtlasRects; // by prototype
};

} // namespace Nuvak
