#include "Tests/Runtime/Meshes/PVSEncoder.h"

#include <bit>

namespace Nuvak {
inline namespace Tests {

namespace {

class Encoder {
public:
    explicit Encoder(const PVSDescription& data)
        : m_Data(data), m_Columns(data.matrix.at(0).size()), m_Rows(data.matrix.size()) {}

    std::string Encode() {
        Write(0, 32);
        Write(m_Data.version, 16);
        Write(kNumberWidth, 5);
        for (const size_t count : {m_Columns, m_Rows, m_Data.objectColumns.size(), m_Data.cellRows.size()})
            Write(count, kNumberWidth);
        for (const size_t count :
             {m_Data.objectIDs.size(), m_Data.cellTree.size(), size_t{0}, m_Data.regionTree.size()})
            Write(count, 32);
        WritePlaces(m_Data.cellRows);
        WritePlaces(m_Data.objectColumns);
        Write(kNumberWidth, 6);
        for (const uint32_t id : m_Data.objectIDs) Write(id, kNumberWidth);
        for (const int side : {2, 4, 8}) {
            Write(1, 1);
            WriteCode(0, GetCodeLength(side));
        }
        WriteBlock(0, 0, std::bit_ceil(std::max({m_Columns, m_Rows, size_t{2}})));
        for (const Vector3f& corner : {m_Data.bounds.min, m_Data.bounds.max})
            for (const float value : {corner.x, corner.y, corner.z}) Write(std::bit_cast<uint32_t>(value), 32);
        for (const PVSNode& node : m_Data.cellTree) WriteNode(node);
        for (const PVSNode& node : m_Data.regionTree) WriteNode(node);
        return m_Bytes;
    }

private:
    static constexpr int kNumberWidth = 7;
    /// Enough for all symbols of a block, whose codes are their own bits, the highest first.
    static int GetCodeLength(size_t side) { return side == 2 ? 4 : 7; }

    void Write(size_t value, int width) {
        for (int bit = 0; bit < width; ++bit, ++m_BitCount) {
            if (m_BitCount % 8 == 0) m_Bytes += '\0';
            m_Bytes.back() |= static_cast<char>((value >> bit & 1) << m_BitCount % 8);
        }
    }

    void WritePlaces(const std::vector<int>& places) {
        Write(kNumberWidth, 5);
        for (const int place : places) {
            Write(place >= 0, 1);
            if (place >= 0) Write(place, kNumberWidth);
        }
    }

    void WriteCode(size_t prefix, int bitsLeft) {
        Write(bitsLeft > 0, 1);
        if (bitsLeft == 0) return Write(prefix, 8);
        WriteCode(prefix * 2 + 1, bitsLeft - 1);
        WriteCode(prefix * 2, bitsLeft - 1);
    }

    /// 0 for an empty block, 1 for a full one, 2 for a mixed one.
    int Classify(size_t left, size_t top, size_t side) const {
        bool hasSet = false, hasClear = false;
        for (size_t y = top; y < std::min(top + side, m_Rows); ++y)
            for (size_t x = left; x < std::min(left + side, m_Columns); ++x)
                (m_Data.matrix[y][x] == '#' ? hasSet : hasClear) = true;
        return !hasSet ? 0 : hasClear ? 2 : 1;
    }

    void WriteBlock(size_t x, size_t y, size_t side) {
        const size_t half = side / 2;
        const std::pair<size_t, size_t> quarters[] = {{x + half, y + half}, {x, y + half}, {x + half, y}, {x, y}};
        int symbol = 0;
        for (int weight = 1; const auto& [left, top] : quarters) {
            const int kind = Classify(left, top, half);
            symbol = side == 2 ? symbol * 2 + kind : symbol + kind * weight;
            weight *= 3;
        }
        for (int bit = GetCodeLength(side) - 1; bit >= 0; --bit) Write(symbol >> bit, 1);
        for (const auto& [left, top] : quarters)
            if (Classify(left, top, half) == 2) WriteBlock(left, top, half);
    }

    void WriteNode(const PVSNode& node) {
        Write(node.axis == PVSNode::kLeaf, 1);
        if (node.axis == PVSNode::kLeaf) return Write(node.second, 32);
        Write(node.first, 32);
        Write(node.second, 32);
        Write(node.axis, 2);
        Write(std::bit_cast<uint32_t>(node.offset), 32);
    }

    const PVSDescription& m_Data;
    size_t m_Columns, m_Rows;
    std::string m_Bytes;
    size_t m_BitCount = 0;
};

} // namespace

std::string EncodePVS(const PVSDescription& description) { return Encoder(description).Encode(); }

} // namespace Tests
} // namespace Nuvak
