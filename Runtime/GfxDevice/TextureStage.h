// How a pass mixes its textures: each stage samples one texture and combines it with the result of the stage before it.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Matrix4x4f.h"

#include <bit>
#include <cstdint>

namespace Nuvak {

/// What a stage can combine. A source byte is one of these, with kSourceAlpha and kSourceOneMinus where wanted.
enum CombinerSource : uint8_t {
    kSourcePrevious = 0, ///< the result of the stage before; the primary colour in the first stage
    kSourceTexture = 1,  ///< the texture of this stage
    kSourceConstant = 2,
    kSourcePrimary = 3, ///< the lit or plain colour of the vertex
    kSourceAlpha = 4,   ///< takes the alpha channel in place of the colour
    kSourceOneMinus = 8,
};

enum CombinerOperation : uint8_t {
    kCombineReplace = 0, ///< the first source alone
    kCombineModulate = 1,
    kCombineAdd = 2,
    kCombineAddSigned = 3,
    kCombineSubtract = 4,
    kCombineDot3 = 6,
    kCombineDot3RGBA = 7, ///< the dot product fills alpha too, so the alpha combiner has no say
    // The forms with three sources hold the third one in their low four bits.
    kCombineLerp = 0x80,        ///< from the second source to the first, by the third source's alpha
    kCombineMultiplyAdd = 0xA0, ///< this and the next two can't run on this device
    kCombineMultiplyAddSigned = 0xC0,
    kCombineMultiplySubtract = 0xE0,
};

/// One combination of sources, for the colour or for the alpha of a stage.
struct CombinerWord {
    uint8_t sourceB = kSourcePrevious;
    uint8_t operation = kCombineReplace;
    uint8_t sourceA = kSourceTexture;
    uint8_t scale = 1; ///< 1, 2 or 4

    bool operator==(const CombinerWord& other) const {
        return std::bit_cast<uint32_t>(*this) == std::bit_cast<uint32_t>(other);
    }
};

/// Where a texture unit gets its coordinates from.
enum TexGenMode {
    kTexGenDisabled, ///< the vertices have them
    kTexGenSphereMap,
    kTexGenObjectLinear,
    kTexGenEyeLinear,
    kTexGenCubeReflect, ///< this and the next one need cube maps, which this device doesn't have
    kTexGenCubeNormal,
};

/// One stage with all its values resolved: what the device needs to know, and no more.
struct TextureStage {
    CombinerWord color = {};
    CombinerWord alpha = {kSourcePrevious | kSourceAlpha, kCombineReplace, kSourceTexture | kSourceAlpha, 1};
    int textureID = 0;
    TexGenMode texGen = kTexGenDisabled;
    const Matrix4x4f* matrix = nullptr; ///< maps the coordinates; null leaves them as they are. Read during the call
    float mipBias = 0;
    bool hasConstantColor = false;
    ColorRGBAf constantColor = {0, 0, 0, 0};
};

} // namespace Nuvak
