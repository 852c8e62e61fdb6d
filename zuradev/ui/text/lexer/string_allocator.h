#pragma once

#include "base/hash.h"
#include "base/memory_arena.h"
#include "zuradev/core/wide_string.h"

#include <unordered_set>

// Copies texts into an arena, with a terminator. Equal texts share one copy.
class StringAllocator
{
public:
    explicit StringAllocator(memory_arena& arena) : arena(arena) {}

    const wchar_t* allocate(zevur::usubstring text) { return copyOnce(text, wide, u_dupcstr); }
    const char* allocate(const_substring text) { return copyOnce(text, narrow, dupstr0); }

private:
    template <class View, class Set, class Copy>
    auto copyOnce(View text, Set& copies, Copy copy) -> decltype(text.data())
    {
        auto known = copies.find(text);
        return (known != copies.end() ? known : copies.insert(copy(text, &arena)).first)->data();
    }

    memory_arena& arena;
    std::unordered_set<zevur::usubstring, usubstring_hash> wide;
    std::unordered_set<const_substring, substring_hash> narrow;
};
