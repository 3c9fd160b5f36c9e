#include "Runtime/Utilities/MemoryPool.h"

#include <algorithm>

namespace Nuvak {

// Every block must start where any type may.
static size_t RoundedBlockSize(size_t size) {
    constexpr size_t kAlignment = alignof(std::max_align_t);
    return std::max<size_t>(size + kAlignment - 1, kAlignment) / kAlignment * kAlignment;
}

MemoryPool::MemoryPool(size_t blockSize, size_t bubbleSize)
    : m_BlockSize(RoundedBlockSize(blockSize)), m_BlocksPerBubble(std::max<size_t>(bubbleSize / m_BlockSize, 1)) {}

void MemoryPool::DeallocateAll() {
    m_Bubbles.clear();
    m_FreeBlocks.clear();
}

void MemoryPool::AllocateBubble() {
    std::byte* bubble = m_Bubbles.emplace_back(new std::byte[m_BlocksPerBubble * m_BlockSize]).get();
    // From the end, so that blocks are handed out in the order of their addresses.
    for (size_t i = m_BlocksPerBubble; i-- > 0;) Deallocate(bubble + i * m_BlockSize);
}

} // namespace Nuvak
