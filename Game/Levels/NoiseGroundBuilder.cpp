#include "Game/Levels/NoiseGroundBuilder.h"

#include "Game/GameState.h"
#include "Runtime/Scripting/ImplementScript.h"

void NoiseGroundBuilder::ComputeHeights(GroundGrid& grid, int column, const FractalNoise& noise, RandomGenerator&) {
    const float track = grid.At(column, TrackRow).y;
    const auto curveTo = [&](float height, float steps) {
        return Lerp(track, height, steps * steps / static_cast<float>(TrackRow * TrackRow));
    };
    for (int steps = 1; steps <= TrackRow; ++steps) {
        const int back = GetLastTrackRow() + steps;
        const float hills = GameState::GroundExtent / 4 + SampleHeightNoise(noise, column, back);
        grid.At(column, TrackRow - steps).y = curveTo(GetBottom(), static_cast<float>(steps) - 0.25f);
        grid.At(column, back).y = curveTo(hills, static_cast<float>(steps));
    }
}

void NoiseGroundBuilder::PlaceVertices(GroundGrid& grid, RandomGenerator&) {
    constexpr float kRidge[kRidgeRows] = {150, 250, 150};
    const float backScale = DepthScale > 0 ? DepthScale : 1;
    for (int column = 0; column < grid.GetColumnCount(); ++column) {
        for (int row = GetFirstRidgeRow(); const float height : kRidge)
            grid.At(column, row++).y = grid.At(column, GetFirstRidgeRow() - 1).y + height;
        for (int row = 0; row < grid.GetRowCount(); ++row)
            grid.At(column, row).z = static_cast<float>(row - TrackRow - 1) * GameState::GroundDepth *
                                     (row > GetLastTrackRow() ? backScale : 1);
    }
}

/// A block of pixels for each cell. Behind the track the steep ones have more in them.
FieldGroundBuilder::AlphaPicture NoiseGroundBuilder::DescribeNoiseTexture(const GroundGrid& grid,
                                                                          const FractalNoise& noise) const {
    constexpr int kBlockWidth = 3, kBlockHeight = 6;
    constexpr float kCliffStep = 200, kCliffAlpha = 0.6f, kNoiseShare = 0.3f, kSlopeShare = 0.00025f;
    const auto getAlpha = [&](int x, int y) {
        const int column = x / kBlockWidth, row = y / kBlockHeight;
        if (IsTrackCell(row)) return 1.0f;
        const float step = row < TrackRow ? 0 : std::abs(grid.At(column, row).y - grid.At(column, row - 1).y);
        if (step >= kCliffStep) return kCliffAlpha;
        return kNoiseShare * SampleTextureNoise(noise, x, y) +
               kSlopeShare * step * static_cast<float>(y % kBlockHeight);
    };
    return {grid.GetColumnCount() * kBlockWidth, (grid.GetRowCount() - 1) * kBlockHeight, getAlpha};
}

IMPLEMENT_SCRIPT(NoiseGroundBuilder, RequiresComponent<Landscape>)
