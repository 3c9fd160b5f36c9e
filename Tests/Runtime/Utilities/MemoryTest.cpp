#include "Runtime/Utilities/FrameArena.h"
#include "Runtime/Utilities/MemoryPool.h"
#include "Runtime/Utilities/SmallVector.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <set>

using namespace Nuvak;

TEST(TempBlockArena, PiecesAreAlignedAndApart) {
    TempBlockArena arena(1000);
    std::byte* end = nullptr;
    for (const auto& [size, alignment] : {std::pair<size_t, size_t>{1, 1}, {4, 4}, {3, 1}, {64, 64}, {10, 16}}) {
        auto* piece = static_cast<std::byte*>(arena.allocate(size, alignment));
        EXPECT_EQ(reinterpret_cast<uintptr_t>(piece) % alignment, 0u);
        EXPECT_GE(piece, end);
        std::memset(piece, 0xFF, size);
        end = piece + size;
    }
    std::memset(arena.allocate(5000, 32), 0xFF, 5000);
}

TEST(TempBlockArena, NextFrameUsesTheFirstBlockAgain) {
    TempBlockArena arena(1000);
    void* first = arena.allocate(600);
    EXPECT_NE(arena.allocate(600), first);
    arena.Reset();
    EXPECT_EQ(arena.allocate(600), first);
}

TEST(MemoryPool, UsesTheLastFreedBlockFirst) {
    MemoryPool pool(20, 100);
    std::set<void*> blocks;
    for (int i = 0; i < 50; ++i) {
        void* block = pool.Allocate();
        std::memset(block, 0xFF, 20);
        EXPECT_TRUE(blocks.insert(block).second) << "handed out twice";
    }
    void *a = *blocks.begin(), *b = *blocks.rbegin();
    pool.Deallocate(a);
    pool.Deallocate(b);
    pool.Deallocate(nullptr);
    EXPECT_EQ(pool.Allocate(), b);
    EXPECT_EQ(pool.Allocate(), a);
}

TEST(SmallVector, KeepsItsOrderWhenItOutgrowsItself) {
    SmallVector<int, 2> numbers;
    for (int i = 0; i < 9; ++i) numbers.push_back(i);
    numbers.erase(numbers.begin() + 1);
    EXPECT_EQ(std::vector(numbers.begin(), numbers.end()), std::vector({0, 2, 3, 4, 5, 6, 7, 8}));
}
