#include "Runtime/Terrain/SplatDatabase.h"

#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <cmath>

namespace Nuvak {

namespace {

constexpr size_t kChannels = 4;
constexpr int kGreatestResolution = 2048;

/// Places in a texture are counted in this part of a texel.
constexpr int64_t kTexel = 65536;

int LimitResolution(int resolution) { return std::clamp(resolution, 1, kGreatestResolution); }

/// Rounds towards zero. What tiles or terrains without a size give is 0.
int64_t Truncate(float value) { return std::abs(value) < 1e15f ? static_cast<int64_t>(value) : 0; }

/// Invalid when the pixels can't be had.
Image ReadLevel(Texture2D& texture, int level) {
    if (!KeepsPixels(texture)) return {};
    Image image(GetMipMapSide(texture.GetWidth(), level), GetMipMapSide(texture.GetHeight(), level),
                TextureFormat::RGBA32);
    texture.GetImageAsRGBA32(level, image.pixels);
    return image;
}

/// How a splat repeats along one side of the base map.
struct Tiling {
    float terrainSize, tileSize, tileOffset;
    int resolution;

    float CountTiles() const { return terrainSize / tileSize; }
    int64_t CountTexelsOfTile() const { return std::clamp<int64_t>(Truncate(resolution / CountTiles()), 1, 1 << 30); }

    /// For each texel of the base map, the one of a picture with this side that lies under its middle.
    std::vector<int> Sample(int side) const {
        const int64_t period = side * kTexel;
        const int64_t step = Truncate(side * CountTiles() / resolution * kTexel);
        const int64_t start = Truncate(tileOffset / terrainSize * CountTiles() * side * kTexel) + step / 2;
        std::vector<int> texels(resolution);
        for (int i = 0; i < resolution; ++i)
            texels[i] = static_cast<int>(((start + i * step) % period + period) % period / kTexel);
        return texels;
    }
};

/// For each texel along a side of the base map, the one of an alpha map.
std::vector<int> Stretch(int side, int resolution) {
    std::vector<int> texels(resolution);
    for (int i = 0; i < resolution; ++i) texels[i] = static_cast<int>(i * (side * kTexel / resolution) / kTexel);
    return texels;
}

/// The level that has about one texel for each of the base map. White for a missing texture, invalid without pixels.
Image ReadSplat(const SplatPrototype& splat, size_t index, const Tiling& x, const Tiling& z, int ownerID) {
    Texture2D* texture = FindTextureFromAnyThread(splat.texture);
    if (!texture) {
        ReportMessage(FormatString("Terrain splat %zu is null.", index), kLogError, ownerID);
        Image white(1, 1, TextureFormat::RGBA32);
        white.ClearImage(~0u);
        return white;
    }
    const int64_t area = int64_t{texture->GetWidth()} * texture->GetHeight();
    const auto ratio = static_cast<uint64_t>(area / (x.CountTexelsOfTile() * z.CountTexelsOfTile()));
    const int level = static_cast<int>(std::bit_width(ratio / 2)) / 2;
    Image image = ReadLevel(*texture, std::min(level, texture->CountMipmaps() - 1));
    if (!image.IsValid()) ReportMessage("Failed to get pixels of splat texture", kLogError, ownerID);
    return image;
}

/// Where the list of maps ends, it is as if CreateMissingAlphaTextures had gone on with it.
Image ReadAlphaMap(std::span<const PPtr<Texture2D>> maps, size_t index, int ownerID) {
    if (index >= maps.size()) {
        Image uniform(1, 1, TextureFormat::RGBA32);
        if (index == 0) uniform.pixels[0] = 255;
        return uniform;
    }
    Texture2D* texture = FindTextureFromAnyThread(maps[index]);
    Image image = texture ? ReadLevel(*texture, 0) : Image();
    if (!image.IsValid())
        ReportMessage(
            FormatString("splatdatabase alphamap %zu is null\nHere that is an entry of m_AlphaTextures without a "
                         "picture.",
                         index),
            kLogError, ownerID);
    return image;
}

/// Adds the splat's colours, weighted by a channel of the alpha map. Weights that sum up to too much give white.
void Blend(const ImageView& basemap, const Image& splat, const Tiling& x, const Tiling& z, const Image& alphaMap,
           size_t channel) {
    const std::vector<int> columns = x.Sample(splat.width), rows = z.Sample(splat.height);
    const std::vector<int> alphaColumns = Stretch(alphaMap.width, basemap.width);
    const std::vector<int> alphaRows = Stretch(alphaMap.height, basemap.height);
    for (int row = 0; row < basemap.height; ++row) {
        const uint8_t *colors = splat.Row(rows[row]), *weights = alphaMap.Row(alphaRows[row]) + channel;
        uint8_t* sum = basemap.Row(row);
        for (int column = 0; column < basemap.width; ++column, sum += kChannels) {
            const int weight = weights[alphaColumns[column] * kChannels];
            if (weight == 0) continue;
            const uint8_t* color = colors + columns[column] * kChannels;
            for (int i = 0; i < 3; ++i) sum[i] = static_cast<uint8_t>(std::min(sum[i] + (color[i] * weight >> 8), 255));
        }
    }
}

} // namespace

void SplatDatabase::CreateMissingAlphaTextures() {
    const size_t count = (m_Splats.size() + kChannels - 1) / kChannels;
    m_AlphaTextures.resize(std::max(m_AlphaTextures.size(), count));
    for (size_t i = 0; i < count; ++i)
        if (!m_AlphaTextures[i])
            m_AlphaTextures[i] = CreateAlphaTexture(i == 0 ? ColorRGBA32{255, 0, 0, 0} : ColorRGBA32{0, 0, 0, 0});
}

Texture2D* SplatDatabase::CreateAlphaTexture(const ColorRGBA32& color) const {
    const int side = LimitResolution(m_AlphamapResolution);
    auto* texture = CreateObject<Texture2D>();
    texture->SetName(FormatString("SplatAlpha %zu", m_AlphaTextures.size()));
    texture->SetWrapMode(kWrapClamp);
    texture->InitTexture(side, side, TextureFormat::ARGB32, true);
    const std::span<uint8_t> pixels = texture->GetLevelData();
    for (size_t i = 0; i < pixels.size(); i += kChannels)
        std::ranges::copy(std::array{color.a, color.r, color.g, color.b}, &pixels[i]);
    texture->UpdateImageDataAndMipmaps();
    return texture;
}

std::vector<uint8_t> SplatDatabase::GetWeights(int ownerID) const {
    const int side = LimitResolution(m_AlphamapResolution);
    std::vector<uint8_t> weights(static_cast<size_t>(side * side) * m_Splats.size());
    Image alphaMap;
    for (size_t splat = 0; splat < m_Splats.size(); ++splat) {
        if (splat % kChannels == 0) alphaMap = ReadAlphaMap(m_AlphaTextures, splat / kChannels, ownerID);
        if (!alphaMap.IsValid()) continue;
        const std::vector<int> columns = Stretch(alphaMap.width, side), rows = Stretch(alphaMap.height, side);
        size_t index = splat;
        for (const int row : rows)
            for (const int column : columns) {
                weights[index] = alphaMap.Row(row)[column * kChannels + splat % kChannels];
                index += m_Splats.size();
            }
    }
    return weights;
}

void SplatDatabase::RecalculateBasemap(const Vector3f& terrainSize, int ownerID) {
    const int side = LimitResolution(m_BaseMapResolution);
    Texture2D& basemap = m_Basemap.StartDraft();
    basemap.InitTexture(side, side, TextureFormat::RGBA32, true);
    if (m_Splats.empty()) std::ranges::fill(basemap.GetLevelData(), 255);

    Image alphaMap;
    for (size_t i = 0; i < m_Splats.size(); ++i) {
        const SplatPrototype& splat = m_Splats[i];
        const Tiling x = {terrainSize.x, splat.tileSize.x, splat.tileOffset.x, side};
        const Tiling z = {terrainSize.z, splat.tileSize.y, splat.tileOffset.y, side};
        const Image colors = ReadSplat(splat, i, x, z, ownerID);
        if (i % kChannels == 0) alphaMap = ReadAlphaMap(m_AlphaTextures, i / kChannels, ownerID);
        if (colors.IsValid() && alphaMap.IsValid())
            Blend(basemap.GetImageReference(), colors, x, z, alphaMap, i % kChannels);
    }
    basemap.RebuildMipMap();
}

} // namespace Nuvak
