#pragma once

#include "base/substring.h"

#include <cstdint>
#include <new>
#include <utility>

// Hands out memory by moving a pointer through a chain of blocks, and frees it all at once.
class memory_arena
{
public:
    explicit memory_arena(size_t block_size) : block_size(block_size), max_block_size(block_size) {}
    memory_arena(const memory_arena&) = delete;
    memory_arena& operator=(const memory_arena&) = delete;
    ~memory_arena() { clear(); }

    void set_block_size(size_t size) { set_block_size(size, size); }
    // Each new block doubles the size of the next, from initial up to maximum.
    void set_block_size(size_t initial, size_t maximum);

    unsigned char* alloc(size_t size)
    {
        if (size > size_t(end - current))
            add_block(size);
        return std::exchange(current, current + size);
    }
    // The alignment is a power of two.
    unsigned char* alloc(size_t alignment, size_t size)
    {
        if (padding(alignment) + size > size_t(end - current))
            add_block(size + alignment);
        current += padding(alignment);
        return std::exchange(current, current + size);
    }
    // Makes an object whose destructor will never run.
    template <class T, class... Args>
    T* make(Args&&... args)
    {
        return new (alloc(alignof(T), sizeof(T))) T(std::forward<Args>(args)...);
    }

    size_t allocated_bytes() const { return allocated; }
    static constexpr size_t block_header_overhead() { return sizeof(block); }

    // The block size keeps the value that it has grown to.
    void clear();

private:
    struct block
    {
        block* previous;
    };

    size_t padding(size_t alignment) const { return -reinterpret_cast<uintptr_t>(current) & (alignment - 1); }
    void add_block(size_t room);

    block* head = nullptr;
    unsigned char* current = nullptr;
    unsigned char* end = nullptr;
    size_t block_size;
    size_t max_block_size;
    size_t allocated = 0;
};

// How many bytes of a heap block may be used.
size_t get_allocated_size(size_t requested, const void* block);

// Copies of a text in an arena: without a terminator, as a C string, and as a view that a terminator follows.
const_substring dupstr(const_substring text, memory_arena* arena);
const char* dupcstr(const_substring text, memory_arena* arena);
const_substring dupstr0(const_substring text, memory_arena* arena);
