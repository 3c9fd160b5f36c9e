#pragma once

#include "Runtime/Web/Digests.h"

using namespace Nuvak;

namespace StringHelper {

/// 32 lower-case hexadecimal digits.
inline std::string HashToHex(std::string_view text) { return MD5HexString(text); }

} // namespace StringHelper
