#pragma once

#include <cstdint>
#include <string>

/// A 128-bit identifier.
struct GUID {
    uint32_t words[4] = {};

    bool operator==(const GUID&) const = default;
};

/// An identifier that no one else has: a random UUID.
GUID CreateGUID();

/// 32 hexadecimal digits, eight for each word, its lowest digit first.
std::string FormatGUIDHex(const GUID& guid);
