#pragma once

#include <string_view>

/// The bit number of a shader keyword in 32-bit keyword masks. The first 31 keywords have a bit of their own, all later
/// ones share bit 31.
int GetOrCreateShaderKeyword(std::string_view keyword);
