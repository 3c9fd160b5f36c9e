// Texture2D::PackTextures. The pictures are placed largest first, each in the first free rectangle that holds it, which
// is then cut in two along its longer rest. When they don't all fit, the atlas grows, and at its largest they shrink.

#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Images/CompressedImage.h"
#include "Runtime/Math/Rectf.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

namespace Nuvak {

namespace {

/// That of a compressed block. No picture shrinks below it.
constexpr int kBlockSide = 4;

struct Tile {
    Texture2D* texture;
    int width, height;        ///< in the atlas
    PixelRectangle room = {}; ///< with its padding, and what was too little to be of use to others

    int64_t GetArea() const { return int64_t{width} * height; }
};

class FreeSpace {
public:
    FreeSpace(int width, int height, int padding, bool alignsToBlocks)
        : m_Free{{0, 0, width, height}}, m_Padding(padding), m_Grid(alignsToBlocks ? kBlockSide : 1) {}

    std::optional<PixelRectangle> Insert(int width, int height) {
        auto place = std::ranges::find_if(m_Free, [&](const PixelRectangle& free) {
            return width + m_Padding <= free.width && height + m_Padding <= free.height;
        });
        if (place == m_Free.end()) return std::nullopt;
        PixelRectangle room = *place;
        place = m_Free.erase(place);
        for (;;) {
            const int spareWidth = room.width - width, spareHeight = room.height - height;
            if (std::max(spareWidth, spareHeight) <= std::max(2 * m_Padding, m_Grid - 1)) return room;
            PixelRectangle rest = room;
            if (spareWidth > spareHeight)
                Cut(width, room.width, rest.x, rest.width);
            else
                Cut(height, room.height, rest.y, rest.height);
            place = m_Free.insert(place, rest);
        }
    }

private:
    void Cut(int length, int& roomLength, int& restStart, int& restLength) const {
        roomLength = length + m_Padding;
        const int taken = (roomLength + m_Grid - 1) / m_Grid * m_Grid;
        restStart += taken;
        restLength -= taken;
    }

    std::vector<PixelRectangle> m_Free;
    int m_Padding, m_Grid;
};

class AtlasBuilder {
public:
    /// No texture stands twice.
    AtlasBuilder(std::span<Texture2D* const> textures, int maxSide) : m_MaxSide(maxSide) {
        m_HasMipMaps = std::ranges::any_of(textures, &Texture2D::HasMipMap);
        for (Texture2D* texture : textures) AddTile(*texture);
        std::ranges::stable_sort(m_Tiles, std::greater(), &Tile::GetArea);
    }

    bool Arrange(int padding) {
        constexpr int kMostShrinks = 100;
        ChooseFirstSize();
        for (int shrinks = 0; !PlaceTiles(padding);) {
            if (m_Width < m_MaxSide || m_Height < m_MaxSide)
                Grow();
            else if (shrinks++ < kMostShrinks)
                ShrinkTiles();
            else
                return false;
        }
        return true;
    }

    bool Paint(Texture2D& atlas) const {
        if (!atlas.InitTexture(m_Width, m_Height, m_Format, m_HasMipMaps)) return false;
        for (const Tile& tile : m_Tiles) IsCompressed() ? CopyBlocks(tile, atlas) : CopyPixels(tile, atlas);
        return true;
    }

    Rectf GetRect(const Texture2D* texture) const {
        const auto tile = std::ranges::find(m_Tiles, texture, &Tile::texture);
        if (tile == m_Tiles.end()) return {};
        const auto share = [](int part, int whole) { return static_cast<float>(part) / static_cast<float>(whole); };
        return {share(tile->room.x, m_Width), share(tile->room.y, m_Height), share(tile->width, m_Width),
                share(tile->height, m_Height)};
    }

private:
    bool IsCompressed() const { return m_Format != TextureFormat::ARGB32; }

    void AddTile(Texture2D& texture) {
        Tile tile = {&texture, texture.GetDataWidth(), texture.GetDataHeight()};
        const TextureFormat format = texture.GetTextureFormat();
        const bool keepsBlocks = (format == TextureFormat::DXT1 || format == TextureFormat::DXT5) &&
                                 std::max(tile.width, tile.height) <= m_MaxSide && texture.HasMipMap() == m_HasMipMaps;
        if (!keepsBlocks) m_Format = TextureFormat::ARGB32;
        if (IsCompressed() && format == TextureFormat::DXT5) m_Format = format;
        while (tile.width > m_MaxSide) tile.width /= 2;
        while (tile.height > m_MaxSide) tile.height /= 2;
        m_Tiles.push_back(tile);
    }

    void ChooseFirstSize() {
        const auto roundUp = [&](int64_t side) {
            return static_cast<int>(std::min<uint64_t>(std::bit_ceil(static_cast<uint64_t>(side)), m_MaxSide));
        };
        int64_t area = 0;
        for (const Tile& tile : m_Tiles) area += tile.GetArea();
        m_Width = roundUp(static_cast<int64_t>(std::sqrt(area)));
        m_Height = roundUp(area / m_Width);
    }

    bool PlaceTiles(int padding) {
        FreeSpace space(m_Width, m_Height, padding, IsCompressed());
        for (Tile& tile : m_Tiles) {
            const std::optional<PixelRectangle> room = space.Insert(tile.width, tile.height);
            if (!room) return false;
            tile.room = *room;
        }
        return true;
    }

    void Grow() {
        int& side = m_Width < m_Height || m_Height == m_MaxSide ? m_Width : m_Height;
        side = std::min(2 * side, m_MaxSide);
    }

    void ShrinkTiles() {
        m_Format = TextureFormat::ARGB32;
        for (Tile& tile : m_Tiles) {
            if (std::min(tile.width, tile.height) <= kBlockSide) continue;
            tile.width = tile.width * 3 / 4;
            tile.height = tile.height * 3 / 4;
        }
    }

    static void CopyPixels(const Tile& tile, Texture2D& atlas) {
        const ImageView place = atlas.GetImageReference().ClipImage(tile.room.x, tile.room.y, tile.width, tile.height);
        if (const ImageView pixels = tile.texture->GetImageReference(); pixels.IsValid())
            place.BlitFrom(pixels, BlitMode::ScaleFiltered);
        else if (place.IsValid())
            tile.texture->ExtractImage(place);
    }

    /// Level by level, for as long as the tile has whole blocks to itself.
    void CopyBlocks(const Tile& tile, Texture2D& atlas) const {
        const size_t blockSize = CalculateImageSize(kBlockSide, kBlockSide, m_Format);
        for (int level = 0; level < std::min(tile.texture->CountMipmaps(), atlas.CountMipmaps()); ++level) {
            const int x = tile.room.x >> level, y = tile.room.y >> level;
            const bool isTooSmall = level > 0 && std::min(tile.room.width, tile.room.height) >> level < kBlockSide;
            const std::span<const uint8_t> blocks = tile.texture->GetLevelData(0, level);
            if (x % kBlockSide != 0 || y % kBlockSide != 0 || isTooSmall || blocks.empty()) return;

            const int atlasWidth = GetMipMapSide(m_Width, level);
            const size_t rowSize = CalculateImageSize(atlasWidth, kBlockSide, m_Format);
            const auto place =
                atlas.GetLevelData(0, level).subspan(y / kBlockSide * rowSize + x / kBlockSide * blockSize);
            const int width = GetMipMapSide(tile.width, level), height = GetMipMapSide(tile.height, level);
            if (tile.texture->GetTextureFormat() == m_Format)
                CopyImageBlocksPadded(m_Format, blocks, width, height, place, atlasWidth);
            else
                ExpandColorBlocksWithOpaqueAlpha(blocks, width, height, place, atlasWidth);
        }
    }

    std::vector<Tile> m_Tiles;
    int m_MaxSide, m_Width = 0, m_Height = 0;
    TextureFormat m_Format = TextureFormat::DXT1;
    bool m_HasMipMaps;
};

} // namespace

bool Texture2D::PackTextures(int maxSide, std::span<Texture2D* const> textures, std::span<Rectf> rects, int padding,
                             bool apply, bool makeNoLongerReadable) {
    std::vector<Texture2D*> distinct;
    for (Texture2D* texture : textures) {
        if (texture == this) return false; // its pixels would be gone before they are copied
        if (texture && std::ranges::find(distinct, texture) == distinct.end()) distinct.push_back(texture);
    }

    AtlasBuilder builder(distinct, std::max(std::min(maxSide, gGraphicsCaps.maxTextureSize), 2 * kBlockSide));
    if (!distinct.empty() && !(builder.Arrange(std::clamp(padding, 0, kMaxImageSide)) && builder.Paint(*this)))
        return false;
    for (size_t i = 0; i < std::min(textures.size(), rects.size()); ++i) rects[i] = builder.GetRect(textures[i]);

    if (apply && !m_Picture.pixels.empty()) {
        m_IsReadable = true; // it has pixels again
        Apply(true, makeNoLongerReadable);
    }
    return true;
}

} // namespace Nuvak
