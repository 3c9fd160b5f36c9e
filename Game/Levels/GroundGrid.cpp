#include "Game/Levels/GroundGrid.h"

#include "Runtime/Meshes/Mesh.h"

GroundGrid::GroundGrid(std::span<const Vector3> outline, int margin, int columns, int rows)
    : m_Columns(columns), m_Spacing(outline[1].x - outline[0].x), m_Vertices(static_cast<size_t>(columns * rows)) {
    m_StartOfOutline = outline[0].x;
    m_Left = m_StartOfOutline - static_cast<float>(margin) * m_Spacing;
    m_LowestOfOutline = std::ranges::min(outline, {}, &Vector3::y).y;
    for (int column = 0; column < columns; ++column) {
        const auto point = static_cast<size_t>(std::clamp(column - margin, 0, static_cast<int>(outline.size()) - 1));
        for (int row = 0; row < rows; ++row) At(column, row) = {GetX(column), outline[point].y, 0};
    }
}

Vector3 GroundGrid::Sample(float column, float row) const {
    const auto split = [](float place, int count) {
        const float inside = std::clamp(place, 0.0f, static_cast<float>(count - 1));
        const int cell = std::min(static_cast<int>(inside), count - 2);
        return std::pair(cell, inside - static_cast<float>(cell));
    };
    const auto [i, along] = split(column, m_Columns);
    const auto [j, across] = split(row, GetRowCount());
    return Lerp(Lerp(At(i, j), At(i + 1, j), along), Lerp(At(i, j + 1), At(i + 1, j + 1), along), across);
}

float GroundGrid::GetMeanHeight(float column, float row, float reach) const {
    constexpr float kSamplesPerSide = 8;
    float sum = 0;
    for (float i = 1 - kSamplesPerSide; i < kSamplesPerSide; ++i)
        sum += (kSamplesPerSide - std::abs(i)) * Sample(column + i / kSamplesPerSide * reach / m_Spacing, row).y;
    return sum / (kSamplesPerSide * kSamplesPerSide);
}

void GroundGrid::FillMesh(Mesh& mesh, int firstRow, int rowCount) const {
    const auto width = static_cast<uint32_t>(m_Columns), height = static_cast<uint32_t>(rowCount);
    std::vector<uint32_t> triangles;
    for (uint32_t column = 0; column + 1 < width; ++column)
        for (uint32_t row = 0; row + 1 < height; ++row) {
            const uint32_t front = row * width + column, back = front + width;
            triangles.insert(triangles.end(), {front, back, front + 1, back, back + 1, front + 1});
        }
    mesh.Clear();
    mesh.SetVertices({&At(0, firstRow), width * height});
    mesh.SetTriangles(triangles);
}
