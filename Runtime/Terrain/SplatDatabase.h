// The layers of textures that cover a terrain, called splats, and the alpha maps that say how much of each is seen: one
// map for four splats, in red, green, blue and alpha. The base map is all of them blended into one texture, for
// drawing the terrain from afar.
#pragma once

#include "Runtime/Math/Vector3f.h"
#include "Runtime/Terrain/GeneratedTexture.h"

namespace Nuvak {

struct SplatPrototype {
    PPtr<Texture2D> texture;
    Vector2f tileSize = {15, 15};
    Vector2f tileOffset;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(texture, "texture");
        transfer.Transfer(tileSize, "tileSize");
        transfer.Transfer(tileOffset, "tileOffset");
    }
};

class SplatDatabase {
public:
    /// With new maps, the first splat covers all.
    void CreateMissingAlphaTextures();
    /// On any thread. What is wrong is reported as the owner's.
    void RecalculateBasemap(const Vector3f& terrainSize, int ownerID);
    /// How much of each splat is seen, from 0 to 255: texel by texel of the alpha maps, row by row, and for each texel
    /// splat by splat.
    std::vector<uint8_t> GetWeights(int ownerID) const;
    void UploadBasemap() { m_Basemap.Upload(); }
    Texture2D* GetBasemap() const { return m_Basemap.Get(); }

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Splats, "m_Splats");
        transfer.Transfer(m_AlphaTextures, "m_AlphaTextures");
        transfer.Transfer(m_AlphamapResolution, "m_AlphamapResolution");
        transfer.Transfer(m_BaseMapResolution, "m_BaseMapResolution");
    }

private:
    Texture2D* CreateAlphaTexture(const ColorRGBA32& color) const;

    std::vector<SplatPrototype> m_Splats;
    std::vector<PPtr<Texture2D>> m_AlphaTextures;
    int m_AlphamapResolution = 512;
    int m_BaseMapResolution = 512;
    GeneratedTexture m_Basemap;
};

} // namespace Nuvak
