#include "Runtime/Meshes/PVSData.h"

#include "Runtime/Meshes/BitUnpacker.h"

#include <algorithm>
#include <array>
#include <bit>

namespace Nuvak {

namespace {

constexpr uint32_t kVersion = 5;
/// A few bits can claim a matrix of any size. This one takes 16 MB.
constexpr uint64_t kMostMatrixBits = 1 << 27;
/// Walks through the trees recurse.
constexpr int kDeepestTree = 1024;

struct UnusableData {};

void Require(bool condition) {
    if (!condition) throw UnusableData();
}

class StoredBits : public BitUnpacker {
public:
    using BitUnpacker::BitUnpacker;

    uint32_t Read(uint32_t width) {
        Require(width <= 32 && width <= GetBitsLeft());
        return BitUnpacker::Read(width);
    }
    bool ReadFlag() { return Read(1); }
    float ReadFloat() { return std::bit_cast<float>(Read(32)); }
    Vector3f ReadPoint() { return {ReadFloat(), ReadFloat(), ReadFloat()}; }
};

/// A prefix code for bytes.
class SymbolTree {
public:
    /// Each node is followed by its first subtree and then its second.
    void ReadNode(StoredBits& bits) {
        constexpr size_t kMostNodes = 2 * 256 - 1;
        const size_t index = m_Nodes.size();
        Require(index < kMostNodes);
        m_Nodes.emplace_back();
        if (!bits.ReadFlag()) {
            m_Nodes[index].symbol = bits.Read(8);
            return;
        }
        ReadNode(bits);
        m_Nodes[index].second = m_Nodes.size();
        ReadNode(bits);
    }

    uint32_t ReadSymbol(StoredBits& bits) const {
        Require(!m_Nodes.empty());
        size_t index = 0;
        while (m_Nodes[index].second != 0) index = bits.ReadFlag() ? index + 1 : m_Nodes[index].second;
        return m_Nodes[index].symbol;
    }

private:
    struct Node {
        size_t second = 0; // 0 in a leaf
        uint32_t symbol = 0;
    };
    std::vector<Node> m_Nodes;
};

/// Every child stands behind its one parent, so that a walk ends and meets no node twice.
void CheckTree(const std::vector<PVSNode>& nodes, bool mayLackChildren) {
    std::vector<int> depths(nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (nodes[i].axis == PVSNode::kLeaf) continue;
        for (const uint32_t child : {nodes[i].first, nodes[i].second}) {
            if (child == 0 && mayLackChildren) continue;
            Require(child > i && child < nodes.size() && depths[child] == 0 && depths[i] < kDeepestTree);
            depths[child] = depths[i] + 1;
        }
    }
}

} // namespace

class PVSData::Decoder {
public:
    explicit Decoder(std::span<const uint8_t> bytes) : m_Bits(bytes) {}

    PVSData Decode() {
        m_Bits.Read(32); // not used
        Require(m_Bits.Read(16) == kVersion);
        const uint32_t width = m_Bits.Read(5);
        m_Data.m_Columns = m_Bits.Read(width);
        m_Rows = m_Bits.Read(width);
        const uint32_t objectCount = ReadCount(width), cellCount = ReadCount(width);
        const uint32_t idCount = ReadCount(32), cellNodeCount = ReadCount(32);
        m_Bits.Read(32); // not used
        const uint32_t regionNodeCount = ReadCount(32);

        m_Data.m_CellRows = ReadPlaces(cellCount, m_Rows);
        m_Data.m_ObjectColumns = ReadPlaces(objectCount, m_Data.m_Columns);
        const uint32_t idWidth = m_Bits.Read(6);
        for (uint32_t i = 0; i < idCount; ++i) m_Data.m_ObjectIDs.push_back(m_Bits.Read(idWidth));
        ReadMatrix();
        m_Data.m_Bounds = {m_Bits.ReadPoint(), m_Bits.ReadPoint()};
        m_Data.m_CellTree = ReadTree(cellNodeCount);
        m_Data.m_RegionTree = ReadTree(regionNodeCount);
        CheckTree(m_Data.m_CellTree, false);
        CheckTree(m_Data.m_RegionTree, true);
        return std::move(m_Data);
    }

private:
    uint32_t ReadCount(uint32_t width) {
        const uint32_t count = m_Bits.Read(width);
        Require(count <= m_Bits.GetBitsLeft());
        return count;
    }

    /// Rows or columns of the matrix, of which there are `limit`.
    std::vector<int> ReadPlaces(uint32_t count, uint32_t limit) {
        const uint32_t width = m_Bits.Read(5);
        std::vector<int> places(count);
        for (int& place : places) {
            place = m_Bits.ReadFlag() ? static_cast<int>(m_Bits.Read(width)) : -1;
            Require(place < static_cast<int>(limit));
        }
        return places;
    }

    std::vector<PVSNode> ReadTree(uint32_t count) {
        constexpr uint32_t kChildBits = (1 << 30) - 1;
        std::vector<PVSNode> nodes;
        while (nodes.size() < count) {
            PVSNode& node = nodes.emplace_back();
            if (m_Bits.ReadFlag()) {
                node.second = m_Bits.Read(32);
                continue;
            }
            node.first = m_Bits.Read(32) & kChildBits;
            node.second = m_Bits.Read(32);
            node.axis = m_Bits.Read(2);
            node.offset = m_Bits.ReadFloat();
        }
        return nodes;
    }

    // The matrix is a quadtree over a square. Blocks of side 2, of side 4 and larger ones each have their own code.

    void ReadMatrix() {
        const uint64_t size = uint64_t{m_Data.m_Columns} * m_Rows;
        Require(size <= kMostMatrixBits);
        if (size == 0) return;
        m_Data.m_Matrix.resize(size);
        for (SymbolTree& code : m_Codes)
            if (m_Bits.ReadFlag()) code.ReadNode(m_Bits);
        ReadBlock(0, 0, std::bit_ceil(std::max({m_Data.m_Columns, m_Rows, 2u})));
    }

    void ReadBlock(uint32_t x, uint32_t y, uint32_t side) {
        if (x >= m_Data.m_Columns || y >= m_Rows) return;
        uint32_t symbol = m_Codes[side == 2 ? 0 : side == 4 ? 1 : 2].ReadSymbol(m_Bits);
        if (side == 2) {
            for (uint32_t bit = 0; bit < 4; ++bit)
                if (symbol >> bit & 1) FillBlock(x + bit % 2, y + bit / 2, 1);
            return;
        }
        // A digit of base 3 for each quarter, the last quarter first.
        enum { kEmpty, kFull, kMixed };
        const uint32_t half = side / 2;
        for (const uint32_t quarter : {3, 2, 1, 0}) {
            const uint32_t left = x + quarter % 2 * half, top = y + quarter / 2 * half;
            if (symbol % 3 == kFull) FillBlock(left, top, half);
            if (symbol % 3 == kMixed) ReadBlock(left, top, half);
            symbol /= 3;
        }
    }

    void FillBlock(uint32_t x, uint32_t y, uint32_t side) {
        const uint32_t columns = m_Data.m_Columns;
        if (x >= columns) return;
        for (uint32_t row = y; row < std::min(y + side, m_Rows); ++row)
            std::fill_n(m_Data.m_Matrix.begin() + (row * columns + x), std::min(side, columns - x), true);
    }

    StoredBits m_Bits;
    PVSData m_Data;
    uint32_t m_Rows = 0;
    std::array<SymbolTree, 3> m_Codes;
};

std::optional<PVSData> PVSData::Decode(std::span<const uint8_t> bytes) {
    try {
        return Decoder(bytes).Decode();
    } catch (const UnusableData&) {
        return std::nullopt;
    }
}

bool PVSData::Contains(const Vector3f& point) const {
    return std::ranges::all_of(std::array{0, 1, 2}, [&](int axis) {
        return point[axis] >= m_Bounds.min[axis] && point[axis] <= m_Bounds.max[axis];
    });
}

int PVSData::GetCell(const Vector3f& point) const {
    if (m_CellTree.empty() || !Contains(point)) return -1;
    const PVSNode* node = &m_CellTree[0];
    while (node->axis != PVSNode::kLeaf)
        node = &m_CellTree[point[static_cast<int>(node->axis)] + node->offset <= 0 ? node->first : node->second];
    return static_cast<int>(node->second);
}

bool PVSData::IsVisible(uint32_t object, int cell) const {
    if (object >= m_ObjectColumns.size() || !HasCell(cell)) return false;
    const int row = m_CellRows[static_cast<size_t>(cell)], column = m_ObjectColumns[object];
    return row >= 0 && column >= 0 && m_Matrix[static_cast<size_t>(row) * m_Columns + static_cast<size_t>(column)];
}

bool PVSData::IsBoxVisible(int cell, const AABB& box) const {
    const bool canTell = HasCell(cell) && !m_CellTree.empty() && !m_RegionTree.empty() && Contains(box.GetMin()) &&
                         Contains(box.GetMax());
    return !canTell || IsRegionVisible(m_RegionTree[0], cell, box);
}

bool PVSData::IsRegionVisible(const PVSNode& node, int cell, const AABB& box) const {
    if (node.axis == PVSNode::kLeaf) return IsVisible(node.second, cell);
    const auto axis = static_cast<int>(node.axis);
    const float beyond = box.center[axis] + node.offset, extent = box.extent[axis];
    // A flat box that lies right on the plane counts for the first side, as a point does.
    const bool reachesFirst = beyond < extent || beyond == 0;
    return (reachesFirst && node.first != 0 && IsRegionVisible(m_RegionTree[node.first], cell, box)) ||
           (beyond > -extent && node.second != 0 && IsRegionVisible(m_RegionTree[node.second], cell, box));
}

} // namespace Nuvak
