#pragma once

#include <cstddef>

namespace Nuvak {

/// What the whole program has on the heap, for tests of what must not need more and more.
size_t GetAllocatedBytes();

} // namespace Nuvak
