#pragma once

#include "Game/Levels/GroundBuilder.h"
#include "Game/Support/FractalNoise.h"

#include <functional>

/// What the builders of whole fields of ground share. From front to back a field has `TrackRow` rows that climb to the
/// track, three of the track, `TrackRow` behind it, and three of a ridge. Ten columns beyond the outline its ends begin
/// to fall away. Two textures mottle it: one holds noise, the other keeps that off the track.
class FieldGroundBuilder : public GroundBuilder {
public:
    int TrackRow = 1;
    float ExtraDepth = 0; ///< how far the front and the ends fall below the lowest possible outline
    // The noise in the heights behind the track.
    float Lacunarity = 6.18f;
    float Roughness = 0.69f;
    float Octaves = 8.379f;
    float NoiseOffset = 0.75f;
    float NoiseScale = 0.09f;

    Ref<Texture2D> NoiseTexture, MaskTexture; ///< of the last build

protected:
    static constexpr int kTrackRows = 3, kRidgeRows = 3;

    /// White pictures, of which only the opacity counts.
    struct AlphaPicture {
        int width, height;
        std::function<float(int x, int y)> getAlpha;
    };

    /// Gives a column between the ends its heights. Its rows are level with the track so far.
    virtual void ComputeHeights(GroundGrid& grid, int column, const FractalNoise& noise, RandomGenerator& random) = 0;
    /// The last step: all heights stand, and rows are to get their z.
    virtual void PlaceVertices(GroundGrid& grid, RandomGenerator& random) = 0;
    virtual AlphaPicture DescribeNoiseTexture(const GroundGrid& grid, const FractalNoise& noise) const = 0;

    int GetLastTrackRow() const { return TrackRow + kTrackRows - 1; }
    int GetFirstRidgeRow() const { return 2 * TrackRow + kTrackRows; }
    int CountEdgeColumns() const { return MarginColumns - 10; }
    /// Whether the cells from this row to the next are track.
    bool IsTrackCell(int row) const { return row >= TrackRow && row < GetLastTrackRow(); }
    float GetBottom() const;
    float SampleHeightNoise(const FractalNoise& noise, int column, int row) const;
    static float SampleTextureNoise(const FractalNoise& noise, int x, int y);

private:
    Ground MakeGround(std::span<const Vector3> outline, RandomGenerator& random) override;
    GroundGrid CopyGroundPoints(std::span<const Vector3> outline) const;
    void DropEnds(GroundGrid& grid) const;
    void BuildTexture(Ref<Texture2D>& texture, FastPropertyName property, const AlphaPicture& picture);
};
