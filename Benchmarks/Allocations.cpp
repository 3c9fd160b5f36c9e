#include "Benchmarks/Allocations.h"

#include <atomic>

static std::atomic<size_t> allocationCount = 0;

size_t GetAllocationCount() { return allocationCount; }

#ifndef __SANITIZE_ADDRESS__

// Takes the place of the C library's malloc in the whole program, and passes on to it.
extern "C" void* __libc_malloc(size_t size);

extern "C" void* malloc(size_t size) {
    // No locked addition, which would slow whoever allocates. Threads may lose counts, but never all of them.
    allocationCount.store(allocationCount.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    return __libc_malloc(size);
}

#endif
