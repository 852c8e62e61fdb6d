// Memory in pages of 2 MB, where the system has them. With the usual 4 KB, a large document spends more time on page
// faults and on translating addresses than on its tokens. Any thread may use it.
#pragma once

#include <cstddef>
#include <vector>

constexpr size_t hugePageBytes = 2 * 1024 * 1024;

// Whole huge pages' worth, at a multiple of their size, but in usual pages until it is told otherwise.
// Throws std::bad_alloc.
void* mapHugeAligned(size_t bytes);
void useHugePages(void* memory, size_t bytes);
void unmapHugeAligned(void* memory, size_t bytes);
// How many bytes the whole process has mapped so.
size_t hugeAlignedBytes();

// The allocator for an array that is read all over. A small one comes from the heap.
template <class T>
struct HugePageAllocator
{
    using value_type = T;

    T* allocate(size_t count)
    {
        if (isSmall(count))
            return std::allocator<T>().allocate(count);
        void* memory = mapHugeAligned(count * sizeof(T));
        useHugePages(memory, count * sizeof(T));
        return static_cast<T*>(memory);
    }
    void deallocate(T* items, size_t count)
    {
        isSmall(count) ? std::allocator<T>().deallocate(items, count) : unmapHugeAligned(items, count * sizeof(T));
    }

    static bool isSmall(size_t count) { return count * sizeof(T) < hugePageBytes; }
    bool operator==(const HugePageAllocator&) const = default;
};

template <class T>
using HugeVector = std::vector<T, HugePageAllocator<T>>;
