// Memory for what lives no longer than a frame: taking it is an addition, and the end of the frame takes all of it
// back.
//
//     std::pmr::vector<Renderer*> visible(&GetFrameArena());
#pragma once

#include <cstddef>
#include <memory>
#include <memory_resource>
#include <vector>

namespace Nuvak {

/// Hands out memory from the last of a few large blocks and never takes single pieces back.
class TempBlockArena : public std::pmr::memory_resource {
public:
    explicit TempBlockArena(size_t blockSize) : m_BlockSize(blockSize) {}

    /// Everything handed out becomes invalid. The first block stays for the next frame.
    void Reset();

private:
    struct Block {
        std::unique_ptr<std::byte[]> memory;
        size_t size;
    };

    void* do_allocate(size_t size, size_t alignment) override;
    void do_deallocate(void*, size_t, size_t) override {}
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

    size_t m_BlockSize;
    std::vector<Block> m_Blocks;
    size_t m_Used = 0; // of the last block
};

/// The main thread's arena, reset at the end of every frame.
TempBlockArena& GetFrameArena();

} // namespace Nuvak
