#pragma once

#include <cstddef>

/// How often this program has asked for memory so far. Always 0 in a build with sanitisers, which count their own way.
size_t GetAllocationCount();
