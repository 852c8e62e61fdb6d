#include "base/memory_arena.h"

#include <cstring>
#include <gtest/gtest.h>

TEST(MemoryArena, BlocksDoubleUpToTheMaximum)
{
    memory_arena arena(0);
    arena.set_block_size(4096, 16384);
    EXPECT_EQ(arena.alloc(0), nullptr);
    EXPECT_EQ(arena.allocated_bytes(), 0u);

    size_t total = 0;
    for (size_t block : { 4096, 8192, 16384, 16384 })
    {
        arena.alloc(1);
        arena.alloc(block - 1 - memory_arena::block_header_overhead());
        EXPECT_EQ(arena.allocated_bytes(), total += block);
    }
    arena.alloc(100'000);
    EXPECT_EQ(arena.allocated_bytes(), total + 100'008);

    arena.clear();
    arena.alloc(1);
    EXPECT_EQ(arena.allocated_bytes(), 16384u);
}

TEST(MemoryArena, AlignsAlsoAtTheEdgesOfBlocks)
{
    memory_arena arena(100);
    for (size_t size = 1; size < 200; ++size)
    {
        const size_t alignment = size_t(1) << size % 7;
        unsigned char* bytes = arena.alloc(alignment, size);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(bytes) % alignment, 0u) << size;
        std::memset(bytes, 0xFF, size); // the sanitizer sees a block's end
    }
}

TEST(MemoryArena, CopiesTexts)
{
    memory_arena arena(16);
    EXPECT_EQ(dupstr({}, &arena), "");
    EXPECT_STREQ(dupcstr({}, &arena), "");
    const const_substring copy = dupstr0(const_substring("longer than a block").substr(0, 17), &arena);
    EXPECT_EQ(copy.size(), 17u);
    EXPECT_STREQ(copy.data(), "longer than a blo");
}
