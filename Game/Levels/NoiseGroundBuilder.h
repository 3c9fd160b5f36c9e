#pragma once

#include "Game/Levels/FieldGroundBuilder.h"

/// A mountainside: it curves down in front of the track, and up behind it to a ridge.
class NoiseGroundBuilder : public FieldGroundBuilder {
public:
    float DepthScale = 1; ///< how many times as far apart the rows behind the track stand
    SCRIPT_FIELDS(GroundMaterial, GroundPhysicMaterial, TrackCollider, MarginColumns, TrackRow, ExtraDepth, DepthScale,
                  Lacunarity, Roughness, Octaves, NoiseOffset, NoiseScale)

private:
    void ComputeHeights(GroundGrid& grid, int column, const FractalNoise& noise, RandomGenerator& random) override;
    void PlaceVertices(GroundGrid& grid, RandomGenerator& random) override;
    AlphaPicture DescribeNoiseTexture(const GroundGrid& grid, const FractalNoise& noise) const override;
};
