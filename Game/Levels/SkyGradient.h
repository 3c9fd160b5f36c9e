#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"

/// A sky whose colour depends on the angle above the horizon alone. Painted for each pixel's direction, the cube around
/// the camera shows no edge or corner, as it would with one flat gradient on each side.
struct SkyGradient {
    struct Stop {
        float Degrees = 0;
        Color Paint;
        SCRIPT_FIELDS(Degrees, Paint)
    };
    ScriptArray<Stop> Stops; ///< from the lowest up
    SCRIPT_FIELDS(Stops)

    /// Gives the six sides their pictures, unless they have them.
    void PaintSkybox(Material& skybox) const;
};
