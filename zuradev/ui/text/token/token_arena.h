#pragma once

#include "zuradev/ui/text/util/huge_pages.h"

#include <cstdint>
#include <memory>
#include <vector>

// Says where a token lies in its arena, in half the room of a pointer.
using TokenId = uint32_t;

// Memory for tokens, addressed by ids. What is given back serves the next request of the same size.
class TokenArena
{
public:
    // This many bytes after any allocation may be read, which lets text be copied in steps of a fixed size.
    static constexpr size_t margin = 64;

    TokenId allocate(size_t bytes);
    void free(TokenId id, size_t bytes);

    void* address(TokenId id) const { return &blocks[id / unitsPerBlock][id % unitsPerBlock]; }
    // All ids are smaller.
    size_t idLimit() const { return blocks.size() * unitsPerBlock; }
    size_t allocatedBytes() const { return blocks.size() * unitsPerBlock * sizeof(Unit); }

private:
    using Unit = uint32_t;
    static constexpr size_t unitsPerBlock = 8192;

    struct FreeSlab
    {
        void operator()(Unit* slab) const { HugePageAllocator<Unit>().deallocate(slab, units); }
        size_t units;
    };

    static size_t unitsFor(size_t bytes) { return (bytes + sizeof(Unit) - 1) / sizeof(Unit); }
    void addBlock();

    std::vector<std::unique_ptr<Unit[], FreeSlab>> slabs; // of one block each, and later of a huge page of them
    std::vector<Unit*> blocks;
    size_t unitsLeft = 0;                      // in the last block
    std::vector<std::vector<TokenId>> freeIds; // by their number of units
};
