// Blending, alpha test, depth test and culling. A pass describes them once, the device makes shared state objects from
// the descriptions, and applying the one that is in force already costs a comparison of pointers.
#pragma once

#include <cstdint>

namespace Nuvak {

/// For the depth test and the alpha test: how the new value must compare with the old one or the reference.
enum CompareFunction {
    kCompareDisabled, ///< the test is off
    kCompareNever,
    kCompareLess,
    kCompareEqual,
    kCompareLessEqual,
    kCompareGreater,
    kCompareNotEqual,
    kCompareGreaterEqual,
    kCompareAlways,
};

/// The destination colours can't be destination factors, nor the source colours source factors: the device then reports
/// an error and draws unblended.
enum BlendFactor {
    kBlendZero,
    kBlendOne,
    kBlendDestinationColor,
    kBlendSourceColor,
    kBlendOneMinusDestinationColor,
    kBlendSourceAlpha,
    kBlendOneMinusSourceColor,
    kBlendDestinationAlpha,
    kBlendOneMinusDestinationAlpha,
    kBlendSourceAlphaSaturate,
    kBlendOneMinusSourceAlpha,
};

enum ColorWriteMask : uint8_t { kWriteAlpha = 1, kWriteBlue = 2, kWriteGreen = 4, kWriteRed = 8, kWriteAll = 15 };

/// Front faces are clockwise.
enum CullMode { kCullOff, kCullFront, kCullBack };

struct BlendStateDesc {
    BlendFactor sourceColor = kBlendOne;
    BlendFactor destinationColor = kBlendZero;
    // The device has one blend function for colour and alpha, which follows the colour factors.
    BlendFactor sourceAlpha = kBlendOne;
    BlendFactor destinationAlpha = kBlendZero;
    uint8_t writeMask = kWriteAll;
    CompareFunction alphaTest = kCompareDisabled;
    bool alphaToMask = false;

    bool operator==(const BlendStateDesc&) const = default;
};

struct DepthStateDesc {
    bool write = true;
    CompareFunction function = kCompareLess;

    bool operator==(const DepthStateDesc&) const = default;
};

struct RasterStateDesc {
    CullMode cullMode = kCullBack;
    int depthBias = 0;
    float slopeScaledDepthBias = 0;

    bool operator==(const RasterStateDesc&) const = default;
};

// Made by the device and shared by all that asked with an equal description.
struct BlendState {
    BlendStateDesc desc;
};
struct DepthState {
    DepthStateDesc desc;
};
struct RasterState {
    RasterStateDesc desc;
};

} // namespace Nuvak
