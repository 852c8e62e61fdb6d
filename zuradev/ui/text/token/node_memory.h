// Memory for the token lists of full nodes, which are nearly all that a large document consists of. It comes in blocks
// of one huge page. Any thread may use it.
#pragma once

#include <cstddef>
#include <memory>

constexpr size_t fullNodeBytes = 1976;

void* allocateFullNode();
void freeFullNode(void* memory);

// Lists of other sizes come from the heap.
template <class T>
struct NodeAllocator
{
    using value_type = T;

    T* allocate(size_t count)
    {
        return isFull(count) ? static_cast<T*>(allocateFullNode()) : std::allocator<T>().allocate(count);
    }
    void deallocate(T* items, size_t count)
    {
        isFull(count) ? freeFullNode(items) : std::allocator<T>().deallocate(items, count);
    }

    static bool isFull(size_t count) { return count * sizeof(T) == fullNodeBytes; }
    bool operator==(const NodeAllocator&) const = default;
};
