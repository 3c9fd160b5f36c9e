// What can be seen from where, when a level has worked that out ahead: its "potentially visible set".
//
// One k-d tree cuts the level's space into view cells. A matrix has a bit for each pair of a cell and an object; cells
// that see the same share a row, and objects likewise a column. The first objects stand for the level's static
// renderers. The others are regions, the leaves of a second k-d tree, and answer for whatever moves through them.
#pragma once

#include "Runtime/Math/AABB.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace Nuvak {

struct PVSNode {
    static constexpr uint32_t kLeaf = 3;

    uint32_t axis = kLeaf;
    uint32_t first = 0;  ///< the child where a coordinate plus the offset is at most 0; 0 for none
    uint32_t second = 0; ///< the other child, or a leaf's cell or object
    float offset = 0;
};

class PVSData {
public:
    /// Nothing for data of another version, or that is damaged.
    static std::optional<PVSData> Decode(std::span<const uint8_t> bytes);

    /// -1 outside of all cells.
    int GetCell(const Vector3f& point) const;
    bool IsVisible(uint32_t object, int cell) const;
    /// Visits the numbers that the scene has for the static renderers that a cell sees: all, for a cell that there
    /// isn't.
    void ForEachVisible(int cell, const auto& visit) const {
        for (uint32_t object = 0; object < m_ObjectIDs.size(); ++object)
            if (!HasCell(cell) || IsVisible(object, cell)) visit(m_ObjectIDs[object]);
    }
    /// For what moves. True where the data can't tell.
    bool IsBoxVisible(int cell, const AABB& box) const;

private:
    class Decoder;

    bool HasCell(int cell) const { return static_cast<size_t>(cell) < m_CellRows.size(); }
    bool Contains(const Vector3f& point) const;
    bool IsRegionVisible(const PVSNode& node, int cell, const AABB& box) const;

    uint32_t m_Columns = 0;
    std::vector<bool> m_Matrix;                   // row by row
    std::vector<int> m_CellRows, m_ObjectColumns; // -1 for what sees nothing, or is seen from nowhere
    std::vector<uint32_t> m_ObjectIDs;
    std::vector<PVSNode> m_CellTree, m_RegionTree;
    MinMaxAABB m_Bounds;
};

} // namespace Nuvak
