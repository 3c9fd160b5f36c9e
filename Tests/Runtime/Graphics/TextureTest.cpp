#include "Runtime/Graphics/Texture.h"

#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Graphics/Cubemap.h"
#include "Runtime/Graphics/LightmapSettings.h"
#include "Runtime/Graphics/Texture3D.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Graphics/GraphicsTest.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(TextureSettings, QualityLimitsAnisotropy) {
    struct Case {
        AnisotropicFiltering mode;
        TextureFilter filter;
        int wanted, expected;
    };
    for (const auto& [mode, filter, wanted, expected] :
         {Case{kAnisotropicEnable, kFilterBilinear, 4, 4}, Case{kAnisotropicEnable, kFilterBilinear, 40, 16},
          Case{kAnisotropicEnable, kFilterPoint, 4, 1}, Case{kAnisotropicForceEnable, kFilterBilinear, 1, 9},
          Case{kAnisotropicForceEnable, kFilterTrilinear, 0, 1}, Case{kAnisotropicDisable, kFilterTrilinear, 16, 1}}) {
        Texture::SetAnisotropicFilteringMode(mode);
        EXPECT_EQ((GLTextureSettings{filter, wanted}.GetAnisotropy(true)), expected)
            << mode << " " << filter << " " << wanted;
    }
    Texture::SetAnisotropicFilteringMode(kAnisotropicForceEnable);
    EXPECT_EQ(GLTextureSettings().GetAnisotropy(false), 1) << "letters stay crisp";
    Texture::SetAnisotropicFilteringMode(kAnisotropicEnable);
}

TEST(TextureSettings, ModesThatDoNotExistAreReplaced) {
    GLTextureSettings settings = {static_cast<TextureFilter>(7), 1, 0, static_cast<TextureWrap>(-3)};
    settings.CheckConsistency();
    EXPECT_EQ(settings.m_FilterMode, kFilterTrilinear);
    EXPECT_EQ(settings.m_WrapMode, kWrapRepeat);
}

TEST(Cubemap, HasSixSquareFaces) {
    const Owned<Cubemap> cubemap(CreateObject<Cubemap>());
    EXPECT_TRUE(cubemap->InitTexture(16, 16, TextureFormat::RGB24, true));
    EXPECT_EQ(cubemap->GetImageCount(), 6);
    cubemap->Awake(kAwakeLoaded); // the device has no cube maps

    const ReportedMessages reported;
    EXPECT_FALSE(cubemap->InitTexture(64, 32, TextureFormat::RGB24, false));
    EXPECT_FALSE(cubemap->InitTexture(64, 48, TextureFormat::RGB24, false));
    EXPECT_THAT(reported.messages, ElementsAre("Cubemap faces must be square", "Texture has non-power of two size"));
}

TEST(Texture3D, HasSidesThatArePowersOfTwoAndStaysInMemory) {
    const Owned<Texture3D> volume(CreateObject<Texture3D>());
    const ReportedMessages reported;
    EXPECT_TRUE(volume->InitTexture(4, 8, TextureFormat::RGB24, false, 2));
    EXPECT_FALSE(volume->InitTexture(4, 4, TextureFormat::RGB24, false, 3));
    EXPECT_EQ(volume->GetImageCount(), 2);
    EXPECT_EQ(volume->GetGLMipMapCount(), 1);
    EXPECT_TRUE(volume->InitTexture(4, 8, TextureFormat::RGB24, true, 16));
    EXPECT_EQ(volume->GetGLMipMapCount(), 5);
    volume->Awake(kAwakeLoaded);
    EXPECT_THAT(reported.messages,
                ElementsAre("Texture has non-power of two size", "3D textures are not supported by OpenGLES!"));
}

namespace {

class BuiltinTexturesTest : public GraphicsTest {};

} // namespace

TEST_F(BuiltinTexturesTest, AreMadeOnceAndShown) {
    InitBuiltinTextures();
    Texture2D* white = GetBuiltinWhiteTexture();
    InitBuiltinTextures();
    EXPECT_EQ(GetBuiltinWhiteTexture(), white);
    DrawTexture(white->GetTextureID(), {0, 0, 1, 1});
    EXPECT_EQ(ReadPixel(0, 0), 0xFFFFFFFFu);
    EXPECT_EQ(GetBuiltinTextures()[7].name, "bump");

    const ImageView cookie = GetBuiltinSpotCookieTexture()->GetImageReference();
    EXPECT_EQ(cookie.Row(32)[32], 255);
    EXPECT_EQ(cookie.Row(0)[32], 0);
    EXPECT_EQ(cookie.Row(0)[0], 0);

    EXPECT_NE(GetBuiltinDefaultTextureID(kTextureDimensionAny), 0);
    EXPECT_EQ(GetBuiltinDefaultTextureID(kTextureDimensionCube), 0);
}

TEST(LightmapSettings, TakesWhatFits) {
    const Owned<Texture2D> texture(CreateObject<Texture2D>());
    const Owned<LightmapSettings> settings(CreateObject<LightmapSettings>());
    EXPECT_EQ(settings->GetSampledLightmap(0).lightmap, nullptr);
    settings->AppendLightmaps(std::vector<LightmapData>(250, {texture.get(), nullptr}));
    EXPECT_EQ(settings->GetSampledLightmap(249).lightmap, texture->GetSampledTexture());
    EXPECT_EQ(settings->GetSampledLightmap(249).indirectLightmap, nullptr);

    const ReportedMessages reported;
    const std::vector<LightmapData> more(10);
    settings->AppendLightmaps(more);
    settings->AppendLightmaps(more);
    EXPECT_EQ(settings->GetLightmaps().size(), 254u);
    EXPECT_THAT(reported.messages, ElementsAre(testing::HasSubstr("Appending only 4 "), testing::HasSubstr("only 0 ")));
}
