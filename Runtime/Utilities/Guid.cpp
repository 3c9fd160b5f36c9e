#include "Runtime/Utilities/Guid.h"

#include <random>

namespace Nuvak {

GUID CreateGUID() {
    std::random_device randomBits;
    GUID guid;
    for (uint32_t& word : guid.words) word = randomBits();
    // The version (4: random) and the variant, where the byte order of a UUID has them.
    guid.words[1] = (guid.words[1] & 0xFF0FFFFF) | 0x00400000;
    guid.words[2] = (guid.words[2] & 0xFFFFFF3F) | 0x00000080;
    return guid;
}

std::string FormatGUIDHex(const GUID& guid) {
    std::string text;
    for (const uint32_t word : guid.words)
        for (int shift = 0; shift < 32; shift += 4) text += "0123456789abcdef"[word >> shift & 0xF];
    return text;
}

} // namespace Nuvak
