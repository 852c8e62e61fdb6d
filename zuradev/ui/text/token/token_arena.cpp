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
    {
        if (blocks.size() * unitsPerBlock > std::numeric_limits<TokenId>::max())
            throw std::bad_alloc();
        blocks.push_back(std::make_unique_for_overwrite<Unit[]>(unitsPerBlock));
        unitsLeft = unitsPerBlock;
    }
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
