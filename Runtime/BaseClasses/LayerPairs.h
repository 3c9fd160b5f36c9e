#pragma once

#include <cstdint>
#include <utility>
#include <vector>

namespace Nuvak {

/// A stored set of pairs of layers. Each pair has a bit in the rows of both.
struct LayerPairs {
    static constexpr int kLayerCount = 32;

    std::vector<uint32_t> m_Rows = std::vector<uint32_t>(kLayerCount, ~0u);

    bool Has(int layer1, int layer2) const { return m_Rows[static_cast<size_t>(layer1)] >> layer2 & 1; }
    void Set(int layer1, int layer2, bool isIn) {
        for (const auto& [row, column] : {std::pair(layer1, layer2), std::pair(layer2, layer1)}) {
            uint32_t& bits = m_Rows[static_cast<size_t>(row)];
            bits = isIn ? bits | 1u << column : bits & ~(1u << column);
        }
    }

    template <class TransferFunction> void Transfer(TransferFunction& transfer) { transfer.Transfer(m_Rows, "m_Rows"); }
};

} // namespace Nuvak
