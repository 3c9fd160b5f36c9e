// Small textures that the engine makes itself: what shaders mean by "white" or "bump", and what shows where there is no
// texture.
#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Graphics/Texture2D.h"

#include <functional>
#include <string_view>

namespace Nuvak {

/// Makes a hidden texture. `colorAt` gives the colour of each pixel.
Texture2D* MakeBuiltinTexture(int width, int height, TextureFormat format,
                              const std::function<ColorRGBA32(int x, int y)>& colorAt, bool mipMap = false);

/// Before anything is drawn. Later calls do nothing.
void InitBuiltinTextures();
/// Before the device goes.
void CleanupBuiltinTextures();

struct BuiltinTexture {
    std::string_view name; ///< as shaders write it
    PPtr<Texture2D> texture;
};
/// In the order of the device's slots.
std::span<const BuiltinTexture> GetBuiltinTextures();

Texture2D* GetBuiltinWhiteTexture();
/// The cone of spot lights without a cookie of their own.
Texture2D* GetBuiltinSpotCookieTexture();
/// What shows in place of a missing texture; 0 for dimensions that the device hasn't.
int GetBuiltinDefaultTextureID(TextureDimension dimension);

} // namespace Nuvak
