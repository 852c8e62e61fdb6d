#include "zuradev/ui/text/token/token_arena.h"

#include <cassert>
#include <limits>

TokenId TokenArena::allocate(size_t bytes)
{
    size_t units = unitsFor(bytes);
    assert(units + unitsFor(margin) <= unitsPerBlock);
    if (units < freeIds.size() && !freeIds[units].empty())
    {
        TokenId id = freeIds[units].back();
        freeIds[units].pop_back();
        return id;
    }

    if (unitsLeft < units + unitsFor(margin))
        addBlock();
    auto id = TokenId(blocks.size() * unitsPerBlock - unitsLeft);
    unitsLeft -= units;
    return id;
}

void TokenArena::free(TokenId id, size_t bytes)
{
    size_t units = unitsFor(bytes);
    if (units >= freeIds.size())
        freeIds.resize(units + 1);
    freeIds[units].push_back(id);
}

void TokenArena::addBlock()
{
    if (blocks.size() * unitsPerBlock > std::numeric_limits<TokenId>::max())
        throw std::bad_alloc();
    Unit* block = blocks.empty() ? nullptr : blocks.back() + unitsPerBlock;
    if (!block || block == slabs.back().get() + slabs.back().get_deleter().units)
    {
        size_t units = allocatedBytes() < hugePageBytes ? unitsPerBlock : hugePageBytes / sizeof(Unit);
        block = slabs.emplace_back(HugePageAllocator<Unit>().allocate(units), FreeSlab{ units }).get();
    }
    blocks.push_back(block);
    unitsLeft = unitsPerBlock;
}
