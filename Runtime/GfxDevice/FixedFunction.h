// Lights, materials and fog as the fixed-function pipeline takes them.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Vector4f.h"

namespace Nuvak {

/// A light, in the space of the world matrix in force when it is set.
struct VertexLightData {
    Vector4f position = {0, 0, 0, 1}; ///< for a directional light, w is 0 and the rest the direction it shines in
    Vector4f spotDirection = {1, 0, 0, 0};
    ColorRGBAf color = {}; ///< times the intensity
    float quadraticAttenuation = 0;
    float spotAngle = -1; ///< the full angle of the cone in degrees; -1 when the light is no spot
};

struct MaterialParams {
    ColorRGBAf ambient;
    ColorRGBAf diffuse;
    ColorRGBAf specular;
    ColorRGBAf emission;
    float shininess = 0; ///< from 0 to 1
};

/// Which part of the material follows the vertex colour.
enum ColorMaterialMode {
    kColorMaterialDisabled = 0,
    kColorMaterialEmission = 1, ///< not supported by this device
    kColorMaterialAmbientAndDiffuse = 2,
};

/// What happens to normals after a world matrix with a scale. The values are those of a transform's scale type.
enum NormalizationMode { kNormalizationDisabled = 0, kNormalizationRescale = 2, kNormalizationFull = 4 };

enum FogMode { kFogDisabled, kFogLinear, kFogExponential, kFogExponentialSquared };

struct FogParams {
    FogMode mode = kFogDisabled;
    ColorRGBAf color = {};
    float start = 0;
    float end = 0;
    float density = 0;
};

} // namespace Nuvak
