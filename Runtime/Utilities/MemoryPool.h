#pragma once

#include "Runtime/Utilities/Prefetch.h"

#include <cstddef>
#include <memory>
#include <vector>

namespace Nuvak {

/// Blocks of one size, cut from larger pieces of memory: the last one freed is the first one used again. Takes no lock.
class MemoryPool {
public:
    explicit MemoryPool(size_t blockSize, size_t bubbleSize = 32768);
    MemoryPool(const MemoryPool&) = delete;
    MemoryPool& operator=(const MemoryPool&) = delete;

    void* Allocate() {
        if (m_FreeBlocks.empty()) AllocateBubble();
        void* block = m_FreeBlocks.back();
        m_FreeBlocks.pop_back();
        if (m_FreeBlocks.size() >= kBlocksAhead) Prefetch(*(m_FreeBlocks.end() - kBlocksAhead), m_BlockSize);
        return block;
    }
    /// Null is ignored.
    void Deallocate(void* block) {
        if (block) m_FreeBlocks.push_back(block);
    }
    /// Gives all memory back. Blocks still in use become invalid.
    void DeallocateAll();

private:
    static constexpr size_t kBlocksAhead = 16;

    void AllocateBubble();

    size_t m_BlockSize;
    size_t m_BlocksPerBubble;
    std::vector<std::unique_ptr<std::byte[]>> m_Bubbles;
    std::vector<void*> m_FreeBlocks; // not linked through themselves: most have long left the cache
};

} // namespace Nuvak
