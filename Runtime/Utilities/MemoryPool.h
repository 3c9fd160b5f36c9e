#pragma once

#include <cstddef>
#include <memory>
#include <vector>

/// Blocks of one size, cut from larger pieces of memory and kept on a free list: the last one freed is the first one
/// used again. Takes no lock.
class MemoryPool {
public:
    explicit MemoryPool(size_t blockSize, size_t bubbleSize = 32768);
    MemoryPool(const MemoryPool&) = delete;
    MemoryPool& operator=(const MemoryPool&) = delete;

    void* Allocate() {
        if (!m_FirstFree) AllocateBubble();
        FreeBlock* block = m_FirstFree;
        m_FirstFree = block->next;
        __builtin_prefetch(m_FirstFree, 1); // the next one is wanted soon, and has mostly left the cache
        return block;
    }
    /// Null is ignored.
    void Deallocate(void* block) {
        if (block) m_FirstFree = new (block) FreeBlock{m_FirstFree};
    }
    /// Gives all memory back. Blocks still in use become invalid.
    void DeallocateAll();

private:
    struct FreeBlock {
        FreeBlock* next;
    };

    void AllocateBubble();

    size_t m_BlockSize;
    size_t m_BlocksPerBubble;
    std::vector<std::unique_ptr<std::byte[]>> m_Bubbles;
    FreeBlock* m_FirstFree = nullptr;
};
