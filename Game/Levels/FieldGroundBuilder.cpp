#include "Game/Levels/FieldGroundBuilder.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"

GroundBuilder::Ground FieldGroundBuilder::MakeGround(std::span<const Vector3> outline, RandomGenerator& random) {
    if (CountEdgeColumns() < 0 || TrackRow < 0) throw IndexOutOfRangeException();
    GroundGrid grid = CopyGroundPoints(outline);
    const FractalNoise heightNoise(Roughness, Lacunarity, Octaves, GradientNoise(random.Get()));
    for (int column = CountEdgeColumns(); column < grid.GetColumnCount() - CountEdgeColumns(); ++column)
        ComputeHeights(grid, column, heightNoise, random);
    DropEnds(grid);
    PlaceVertices(grid, random);

    const FractalNoise textureNoise(0.58f, 6.28f, 8.319f, GradientNoise(random.Get()));
    BuildTexture(NoiseTexture, GameTexts::kNoiseTextureProperty, DescribeNoiseTexture(grid, textureNoise));
    BuildTexture(MaskTexture, GameTexts::kMaskTextureProperty,
                 {grid.GetColumnCount(), grid.GetRowCount() - 1, [&](int, int row) { return !IsTrackCell(row); }});
    return {std::move(grid), TrackRow, kTrackRows};
}

/// The track is level from the outline's last point but one.
GroundGrid FieldGroundBuilder::CopyGroundPoints(std::span<const Vector3> outline) const {
    std::vector<Vector3> points(outline.begin(), outline.end());
    points.end()[-2].y = points.back().y;
    return {points, MarginColumns, static_cast<int>(points.size()) + 2 * MarginColumns,
            GetFirstRidgeRow() + kRidgeRows};
}

void FieldGroundBuilder::DropEnds(GroundGrid& grid) const {
    const int edge = CountEdgeColumns(), rightEnd = grid.GetColumnCount() - edge;
    const auto drop = [&](float height, int steps) {
        return Lerp(height, GetBottom(), static_cast<float>(steps * steps) / static_cast<float>(edge * edge));
    };
    for (int row = 0; row < grid.GetRowCount(); ++row)
        for (int i = 0; i < edge; ++i) {
            grid.At(i, row).y = drop(grid.At(edge, row).y, edge - i);
            grid.At(rightEnd + i, row).y = drop(grid.At(rightEnd - 1, row).y, i);
        }
}

void FieldGroundBuilder::BuildTexture(Ref<Texture2D>& texture, FastPropertyName property, const AlphaPicture& picture) {
    std::vector<Color> pixels;
    pixels.reserve(static_cast<size_t>(picture.width * picture.height));
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) pixels.push_back({1, 1, 1, picture.getAlpha(x, y)});

    Destroy(texture);
    texture = Texture2D::Create(picture.width, picture.height);
    texture->SetFilterMode(kFilterPoint); // a facet shows one spot of it
    texture->SetPixels(pixels);
    texture->Apply();
    GroundMaterial->SetTexture(property, texture);
}

float FieldGroundBuilder::GetBottom() const { return -GameState::GroundExtent - ExtraDepth; }

float FieldGroundBuilder::SampleHeightNoise(const FractalNoise& noise, int column, int row) const {
    constexpr float kHeight = 100;
    const Vector2 point = Vector2{static_cast<float>(column), static_cast<float>(row)} * NoiseScale;
    return kHeight * noise.HybridMultifractal(point.x, point.y, NoiseOffset);
}

float FieldGroundBuilder::SampleTextureNoise(const FractalNoise& noise, int x, int y) {
    constexpr float kScale = 0.09f, kOffset = 1.04f;
    return noise.HybridMultifractal(static_cast<float>(x) * kScale, static_cast<float>(y) * kScale, kOffset);
}
