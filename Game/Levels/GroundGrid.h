#pragma once

#include "NuvakEngine/ValueTypes.h"

#include <span>
#include <vector>

namespace Nuvak {
class Mesh;
}

using namespace Nuvak;

/// The shape of a level's ground: columns at even steps along x, each with the same rows from front to back.
class GroundGrid {
public:
    /// The outline's points, with `margin` level columns before them and at least as many behind. Every row has the
    /// outline's height, and z = 0.
    GroundGrid(std::span<const Vector3> outline, int margin, int columns, int rows);

    int GetColumnCount() const { return m_Columns; }
    int GetRowCount() const { return static_cast<int>(m_Vertices.size()) / m_Columns; }
    float GetSpacing() const { return m_Spacing; }
    float GetLowestOfOutline() const { return m_LowestOfOutline; }
    float GetStartOfOutline() const { return m_StartOfOutline; }
    float GetX(int column) const { return m_Left + static_cast<float>(column) * m_Spacing; }
    /// The column at an x, with a fraction.
    float GetColumn(float x) const { return (x - m_Left) / m_Spacing; }

    Vector3& At(int column, int row) { return m_Vertices[static_cast<size_t>(row * m_Columns + column)]; }
    const Vector3& At(int column, int row) const { return const_cast<GroundGrid&>(*this).At(column, row); }
    /// Between the vertices; the nearest place of the grid for one outside.
    Vector3 Sample(float column, float row) const;
    /// The mean height of a row within `reach` along x, where the nearest counts most.
    float GetMeanHeight(float column, float row, float reach) const;

    /// Makes the mesh of some rows.
    void FillMesh(Mesh& mesh, int firstRow, int rowCount) const;

private:
    int m_Columns;
    float m_Left, m_Spacing, m_StartOfOutline, m_LowestOfOutline;
    std::vector<Vector3> m_Vertices;
};
