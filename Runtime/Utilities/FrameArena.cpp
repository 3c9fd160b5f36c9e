#include "Runtime/Utilities/FrameArena.h"

#include "Runtime/Utilities/Assert.h"

#include <algorithm>
#include <cstdint>

namespace Nuvak {

void TempBlockArena::Reset() {
    if (m_Blocks.size() > 1) m_Blocks.resize(1);
    m_Used = 0;
}

void* TempBlockArena::do_allocate(size_t size, size_t alignment) {
    const auto place = [&]() -> void* {
        if (m_Blocks.empty()) return nullptr;
        void* position = m_Blocks.back().memory.get() + m_Used;
        size_t left = m_Blocks.back().size - m_Used;
        if (!std::align(alignment, size, position, left)) return nullptr;
        m_Used = m_Blocks.back().size - left + size;
        return position;
    };
    if (void* position = place()) return position;

    const size_t blockSize = std::max(size + alignment, m_BlockSize);
    m_Blocks.push_back({std::make_unique_for_overwrite<std::byte[]>(blockSize), blockSize});
    m_Used = 0;
    return place();
}

TempBlockArena& GetFrameArena() {
    AssertMainThread();
    static TempBlockArena arena(128 * 1024);
    return arena;
}

} // namespace Nuvak
