#pragma once

#include <compare>
#include <cstdint>
#include <string>

namespace Nuvak {

/// A 128-bit identifier.
struct GUID {
    uint32_t words[4] = {};

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(words[0], "data[0]");
        transfer.Transfer(words[1], "data[1]");
        transfer.Transfer(words[2], "data[2]");
        transfer.Transfer(words[3], "data[3]");
    }

    auto operator<=>(const GUID&) const = default;
};

/// An identifier that no one else has: a random UUID.
GUID CreateGUID();

/// 32 hexadecimal digits, eight for each word, its lowest digit first.
std::string FormatGUIDHex(const GUID& guid);

} // namespace Nuvak
