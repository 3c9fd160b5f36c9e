#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Math/Rectf.h"
#include "Tests/Pictures.h"
#include "Tests/Runtime/Graphics/GraphicsTest.h"
#include "Tests/Runtime/Images/TextureEncoder.h"

#include <gmock/gmock.h>

using enum TextureFormat;
using testing::ElementsAre;
using testing::FieldsAre;

namespace {

class TextureAtlasTest : public GraphicsTest {
protected:
    TextureAtlasTest() : GraphicsTest(256, 256) {}

    Texture2D* Add(int width, int height, TextureFormat format = RGBA32, bool mipMap = false) {
        Texture2D& texture = *m_Owned.emplace_back(CreateObject<Texture2D>());
        texture.InitTexture(width, height, format, mipMap);
        for (int level = 0; level < texture.CountMipmaps(); ++level) {
            const Image picture = MakeTestPicture(GetMipMapSide(width, level), GetMipMapSide(height, level));
            std::ranges::copy(EncodeTexture(picture, format), texture.GetLevelData(0, level).begin());
        }
        return m_Textures.emplace_back(&texture);
    }

    bool Pack(int maxSide, int padding = 0) {
        m_Rects.resize(m_Textures.size());
        return m_Atlas->PackTextures(maxSide, m_Textures, m_Rects, padding);
    }

    static Image Decode(const Texture2D& texture, int level) {
        Image image(GetMipMapSide(texture.GetWidth(), level), GetMipMapSide(texture.GetHeight(), level), RGBA32);
        texture.GetImageAsRGBA32(level, image.pixels);
        return image;
    }

    void ExpectEachInItsPlace(int level = 0) const {
        const Image atlas = Decode(*m_Atlas, level);
        for (size_t i = 0; i < m_Textures.size(); ++i) {
            const auto pixels = [](float share, int side) {
                return static_cast<int>(share * static_cast<float>(side));
            };
            const auto& [x, y, width, height] = m_Rects[i];
            const Image own = Decode(*m_Textures[i], level), found(own.width, own.height, RGBA32);
            found.BlitFrom(atlas.ClipImage(pixels(x, atlas.width), pixels(y, atlas.height), pixels(width, atlas.width),
                                           pixels(height, atlas.height)));
            EXPECT_EQ(ShareOfDifferentPixels(own, found, 1), 0) << "texture " << i << ", level " << level;
        }
    }

    Owned<Texture2D> m_Atlas{CreateObject<Texture2D>()};
    std::vector<Owned<Texture2D>> m_Owned;
    std::vector<Texture2D*> m_Textures;
    std::vector<Rectf> m_Rects;
};

} // namespace

TEST_F(TextureAtlasTest, PlacesTheLargestFirstAndEachOnce) {
    Texture2D* small = Add(32, 32);
    Add(64, 64);
    m_Textures.insert(m_Textures.end(), {nullptr, small});
    ASSERT_TRUE(Pack(2048));
    EXPECT_THAT(m_Rects, ElementsAre(FieldsAre(0.5f, 0, 0.25f, 0.5f), FieldsAre(0, 0, 0.5f, 1), FieldsAre(0, 0, 0, 0),
                                     FieldsAre(0.5f, 0, 0.25f, 0.5f)));
}

TEST_F(TextureAtlasTest, PacksManyWithRoomBetweenThem) {
    for (int i = 0; i < 26; ++i) Add(12 + i * 37 % 53, 12 + i * 23 % 47, i % 2 ? RGB24 : RGBA32);
    ASSERT_TRUE(Pack(1024, 2));
    ExpectEachInItsPlace();
    m_Atlas->SetFilterMode(kFilterPoint); // whatever anisotropy an earlier player has left
    DrawTexture(m_Atlas->GetTextureID(), {0, 0, 256, 256});
    ExpectPicture(ReadPicture(256, 256), "Tests/Runtime/Graphics/Atlas.png");
}

TEST_F(TextureAtlasTest, StaysCompressedWhenItCan) {
    const struct {
        TextureFormat second;
        bool secondHasMipMaps;
        TextureFormat atlas;
    } cases[] = {{DXT1, true, DXT1}, {DXT5, true, DXT5}, {DXT5, false, ARGB32}, {RGB24, true, ARGB32}};
    for (const auto& [second, secondHasMipMaps, atlas] : cases) {
        m_Textures.clear();
        Add(64, 32, DXT1, true);
        Add(32, 32, second, secondHasMipMaps);
        Add(16, 16, DXT1, true);
        ASSERT_TRUE(Pack(256));
        EXPECT_EQ(m_Atlas->GetTextureFormat(), atlas);
        ExpectEachInItsPlace();
        if (atlas != ARGB32) ExpectEachInItsPlace(2);
    }
}

TEST_F(TextureAtlasTest, ShrinksWhatDoesNotFitOrGivesUp) {
    for (int i = 0; i < 4; ++i) Add(128, 128, DXT1);
    ASSERT_TRUE(Pack(100)); // halved to 64, and then 48
    EXPECT_EQ(m_Atlas->GetTextureFormat(), ARGB32);
    EXPECT_THAT(m_Rects.back(), FieldsAre(0.48f, 0.48f, 0.48f, 0.48f));

    EXPECT_FALSE(Pack(8, 3));
    m_Textures = {m_Atlas.get()};
    EXPECT_FALSE(Pack(256));
    EXPECT_EQ(m_Atlas->GetWidth(), 100);
}
