#include "zuradev/ui/text/util/huge_pages.h"

#include <atomic>
#include <cstdint>
#include <sys/mman.h>

namespace
{

std::atomic<size_t> mappedBytes = 0;

size_t roundedUp(size_t bytes)
{
    return (bytes + hugePageBytes - 1) / hugePageBytes * hugePageBytes;
}

} // namespace

// A page more is mapped, and what lies before and behind the aligned part is given back.
void* mapHugeAligned(size_t bytes)
{
    bytes = roundedUp(bytes);
    void* mapped = mmap(nullptr, bytes + hugePageBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED)
        throw std::bad_alloc();
    size_t before = roundedUp(uintptr_t(mapped)) - uintptr_t(mapped);
    char* aligned = static_cast<char*>(mapped) + before;
    if (before > 0)
        munmap(mapped, before);
    munmap(aligned + bytes, hugePageBytes - before);
    mappedBytes += bytes;
    return aligned;
}

void useHugePages(void* memory, size_t bytes)
{
    madvise(memory, roundedUp(bytes), MADV_HUGEPAGE);
}

void unmapHugeAligned(void* memory, size_t bytes)
{
    munmap(memory, roundedUp(bytes));
    mappedBytes -= roundedUp(bytes);
}

size_t hugeAlignedBytes()
{
    return mappedBytes;
}
