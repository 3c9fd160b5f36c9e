#include "Tests/AllocatedBytes.h"

#include <malloc.h>

/// Only sanitisers have it. They replace the heap that mallinfo2 knows.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace Nuvak {

size_t GetAllocatedBytes() {
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
}

} // namespace Nuvak
