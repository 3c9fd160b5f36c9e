#pragma once

#include "Game/Levels/FieldGroundBuilder.h"

/// Broken rock: straight ramps in front of the track and behind it, with every corner but the track's shaken.
class RandomGroundBuilder : public FieldGroundBuilder {
public:
    float JitterAmplitude = 0; ///< from 0 to 1
    float BackHeight = 0;      ///< where the back ramp ends, above the highest possible outline
    SCRIPT_FIELDS(GroundMaterial, GroundPhysicMaterial, TrackCollider, MarginColumns, TrackRow, JitterAmplitude,
                  BackHeight, ExtraDepth, Lacunarity, Roughness, Octaves, NoiseOffset, NoiseScale)

private:
    void ComputeHeights(GroundGrid& grid, int column, const FractalNoise& noise, RandomGenerator& random) override;
    void PlaceVertices(GroundGrid& grid, RandomGenerator& random) override;
    AlphaPicture DescribeNoiseTexture(const GroundGrid& grid, const FractalNoise& noise) const override;

    float Shake(RandomGenerator& random) const { return random.Range(-JitterAmplitude, JitterAmplitude); }
};
