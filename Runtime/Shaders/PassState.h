// What a pass of a shader sets on the device, as its text says it: numbers, and names of properties whose values the
// material has when it draws.
#pragma once

#include "Runtime/GfxDevice/FixedFunction.h"
#include "Runtime/GfxDevice/RenderStates.h"
#include "Runtime/GfxDevice/TextureStage.h"
#include "Runtime/GfxDevice/VertexChannelBindings.h"
#include "Runtime/Shaders/FastPropertyName.h"
#include "Runtime/Shaders/ShaderTags.h"

#include <array>
#include <optional>
#include <string>

namespace Nuvak {

namespace Lumora {

/// A number, or the property that has it.
struct FloatRef {
    float value = 0;
    FastPropertyName property = {}; // unset: the value counts
};

/// Four numbers, or the property that has all of them.
struct VectorRef {
    std::array<FloatRef, 4> components = {{{0}, {0}, {0}, {1}}};
    FastPropertyName property = {};
};

/// As a pass's fog mode: that of the scene. Beside the values of FogMode.
inline constexpr int kFogGlobal = -1;

struct PassState {
    BlendStateDesc blend;
    int blendLine = 0; ///< of the text
    DepthStateDesc depth = {.write = true, .function = kCompareLessEqual};
    RasterStateDesc raster;
    FloatRef alphaReference;

    VectorRef color;
    bool lighting = false;
    ColorMaterialMode colorMaterial = kColorMaterialDisabled;
    VectorRef ambient;
    VectorRef diffuse;
    VectorRef specular;
    VectorRef emission;
    FloatRef shininess;

    int fogMode = kFogGlobal;
    VectorRef fogColor = {.property = FastPropertyName("nuvak_FogColor")};
    FloatRef fogStart = {.property = FastPropertyName("nuvak_FogStart")};
    FloatRef fogEnd = {.property = FastPropertyName("nuvak_FogEnd")};
    FloatRef fogDensity = {.property = FastPropertyName("nuvak_FogDensity")};

    VertexChannelBindings channels;
    ShaderTags tags;
    std::string name;
};

/// One texture of a pass, and how it combines with what the stage before gave.
struct PassStage {
    int line = 0; ///< of the text
    FastPropertyName texture;
    FastPropertyName matrix; // replaces the texture's own placement when set
    CombinerWord color = TextureStage().color;
    CombinerWord alpha = TextureStage().alpha;
    std::optional<VectorRef> constantColor;
};

} // namespace Lumora

} // namespace Nuvak
