#pragma once

#include <cstdint>

namespace Nuvak {

/// A stored set of layers, one bit each.
struct BitField {
    uint32_t m_Bits = ~0u;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.SetVersion(2);
        transfer.Transfer(m_Bits, "m_Bits");
    }
};

} // namespace Nuvak
