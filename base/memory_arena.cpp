#include "base/memory_arena.h"

#include <cstdlib>

void memory_arena::set_block_size(size_t initial, size_t maximum)
{
    block_size = initial;
    max_block_size = maximum;
}

void memory_arena::add_block(size_t room)
{
    const size_t requested = std::max(block_size, room + block_header_overhead());
    auto* bytes = static_cast<unsigned char*>(std::malloc(requested));
    if (!bytes)
        throw std::bad_alloc();

    const size_t size = get_allocated_size(requested, bytes);
    head = new (bytes) block{ head };
    current = bytes + block_header_overhead();
    end = bytes + size;
    allocated += size;
    if (block_size < max_block_size)
        block_size *= 2;
}

void memory_arena::clear()
{
    while (head)
        std::free(std::exchange(head, head->previous));
    current = end = nullptr;
    allocated = 0;
}

size_t get_allocated_size(size_t requested, const void*)
{
    // The C library may have given more, but does not allow the use of it.
    return requested;
}

const_substring dupstr(const_substring text, memory_arena* arena)
{
    auto* copy = reinterpret_cast<char*>(arena->alloc(text.size()));
    return { copy, std::ranges::copy(text, copy).out };
}

const_substring dupstr0(const_substring text, memory_arena* arena)
{
    auto* copy = reinterpret_cast<char*>(arena->alloc(text.size() + 1));
    char* end = std::ranges::copy(text, copy).out;
    *end = '\0';
    return { copy, end };
}

const char* dupcstr(const_substring text, memory_arena* arena)
{
    return dupstr0(text, arena).data();
}
