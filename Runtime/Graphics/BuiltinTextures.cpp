#include "Runtime/Graphics/BuiltinTextures.h"

#include <array>
#include <cstring>

namespace Nuvak {

namespace {

struct Textures {
    std::array<BuiltinTexture, 11> named;
    PPtr<Texture2D> spotCookie;
    PPtr<Texture2D> gray;
};
constinit Textures s_Textures = {};

Texture2D* MakePlain(int side, const ColorRGBA32& color, bool mipMap = false) {
    return MakeBuiltinTexture(
        side, side, TextureFormat::RGBA32, [&](int, int) { return color; }, mipMap);
}

/// Full in the middle, fading towards the sides.
Texture2D* MakeSpotCookie() {
    constexpr int kSide = 64;
    Texture2D* texture = MakeBuiltinTexture(kSide, kSide, TextureFormat::Alpha8, [](int x, int y) {
        const float right = static_cast<float>(x - kSide / 2) / (kSide / 2);
        const float up = static_cast<float>(y - kSide / 2) / (kSide / 2);
        const float light = 1 - (right * right + up * up);
        return ColorRGBA32::FromColorRGBAf({1, 1, 1, light});
    });
    texture->SetWrapMode(kWrapClamp);
    return texture;
}

Texture2D* MakeRamp() {
    Texture2D* texture = MakeBuiltinTexture(256, 2, TextureFormat::RGBA32, [](int x, int) {
        const auto gray = static_cast<uint8_t>(x);
        return ColorRGBA32{gray, gray, gray, gray};
    });
    texture->SetWrapMode(kWrapClamp);
    return texture;
}

} // namespace

Texture2D* MakeBuiltinTexture(int width, int height, TextureFormat format,
                              const std::function<ColorRGBA32(int x, int y)>& colorAt, bool mipMap) {
    Image image(width, height, TextureFormat::RGBA32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const ColorRGBA32 color = colorAt(x, y);
            std::memcpy(image.Row(y) + x * sizeof(color), &color, sizeof(color));
        }
    auto* texture = CreateObject<Texture2D>();
    texture->SetHideFlags(kHideAndDontSave);
    texture->InitTexture(width, height, format, mipMap);
    texture->GetImageReference().BlitFrom(image);
    GLTextureSettings settings;
    settings.m_Aniso = 0;
    texture->SetSettings(settings);
    texture->UpdateImageDataAndMipmaps();
    return texture;
}

void InitBuiltinTextures() {
    if (s_Textures.gray) return;
    Texture2D* white = MakePlain(4, {255, 255, 255, 255});
    Texture2D* black = MakePlain(4, {0, 0, 0, 0});
    Texture2D* red = MakePlain(4, {255, 0, 0, 0}, true);
    Texture2D* gray = MakePlain(4, {127, 127, 127, 127});
    Texture2D* bump = MakePlain(4, {127, 127, 255, 127});
    Texture2D* ramp = MakeRamp();
    s_Textures.named = {{{"white", white},
                         {"black", black},
                         {"red", red},
                         {"gray", gray},
                         {"grey", gray},
                         {"grayscaleRamp", ramp},
                         {"greyscaleRamp", ramp},
                         {"bump", bump},
                         {"lightmap", black},
                         {"nuvak_Lightmap", black},
                         {"nuvak_LightmapInd", black}}};
    s_Textures.spotCookie = MakeSpotCookie();
    s_Textures.gray = MakePlain(16, {128, 128, 128, 128});
}

void CleanupBuiltinTextures() {
    for (const BuiltinTexture& named : s_Textures.named) Object::DeleteObject(named.texture);
    Object::DeleteObject(s_Textures.spotCookie);
    Object::DeleteObject(s_Textures.gray);
    s_Textures = {};
}

std::span<const BuiltinTexture> GetBuiltinTextures() { return s_Textures.named; }
Texture2D* GetBuiltinWhiteTexture() { return s_Textures.named[0].texture; }
Texture2D* GetBuiltinSpotCookieTexture() { return s_Textures.spotCookie; }

int GetBuiltinDefaultTextureID(TextureDimension dimension) {
    const bool isShown = dimension == kTextureDimension2D || dimension == kTextureDimensionAny;
    return isShown && s_Textures.gray ? s_Textures.gray->GetTextureID() : 0;
}

} // namespace Nuvak
