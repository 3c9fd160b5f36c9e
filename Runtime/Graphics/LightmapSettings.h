#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Graphics/Texture2D.h"

namespace Nuvak {

/// The stored light of a part of a level: what comes straight from lights, and what surfaces reflect.
struct LightmapData {
    PPtr<Texture2D> m_Lightmap;
    PPtr<Texture2D> m_IndirectLightmap;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Lightmap, "m_Lightmap");
        transfer.Transfer(m_IndirectLightmap, "m_IndirectLightmap");
    }
};

/// Whether a level was made with the first kind of lightmap only, or with both.
enum LightmapsMode : int { kLightmapsSingle, kLightmapsDual };

/// The lightmaps of a level, which renderers choose by index.
class LightmapSettings : public LevelGameManager {
    DECLARE_CLASS(LightmapSettings, LevelGameManager)
public:
    /// The higher indices of renderers mean none.
    static constexpr int kMaxLightmaps = 254;

    const std::vector<LightmapData>& GetLightmaps() const { return m_Lightmaps; }
    /// Adds those of a level that is loaded beside this one, as many as there is room for.
    void AppendLightmaps(std::span<const LightmapData> lightmaps);

    /// What drawing needs of an entry. Null for a texture that there isn't.
    struct SampledLightmap {
        std::shared_ptr<const SampledTexture> lightmap, indirectLightmap;
    };
    SampledLightmap GetSampledLightmap(int index) const;

    void Awake(AwakeMode mode) override;

private:
    void FindTextures();

    std::vector<LightmapData> m_Lightmaps;
    LightmapsMode m_LightmapsMode = kLightmapsDual;
    bool m_UseDualLightmapsInForward = false;
    std::vector<SampledLightmap> m_Sampled; // one for each of m_Lightmaps
};

} // namespace Nuvak
