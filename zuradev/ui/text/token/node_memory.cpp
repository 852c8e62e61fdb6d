#include "zuradev/ui/text/token/node_memory.h"

#include "base/mutex.h"
#include "zuradev/ui/text/token/coming_nodes.h"
#include "zuradev/ui/text/util/huge_pages.h"

#include <cstdint>
#include <map>
#include <sanitizer/asan_interface.h>
#include <utility>
#include <vector>

namespace
{

constexpr size_t blockBytes = hugePageBytes;
constexpr size_t slotsPerBlock = blockBytes / fullNodeBytes;

char* blockOf(void* memory)
{
    return static_cast<char*>(memory) - reinterpret_cast<uintptr_t>(memory) % blockBytes;
}

class Pool
{
public:
    void* allocate()
    {
        lock_guard guard(lock);
        if (withRoom.empty())
            addBlock();
        auto& [block, slots] = *withRoom.begin();
        char* memory = block + slots.back() * fullNodeBytes;
        slots.pop_back();
        if (slots.empty())
            withRoom.erase(withRoom.begin());
        ++slotsInUse;
        ASAN_UNPOISON_MEMORY_REGION(memory, fullNodeBytes);
        return memory;
    }

    void free(void* memory)
    {
        ASAN_POISON_MEMORY_REGION(memory, fullNodeBytes);
        lock_guard guard(lock);
        --slotsInUse;
        char* block = blockOf(memory);
        FreeSlots& slots = withRoom[block];
        slots.push_back(uint16_t((static_cast<char*>(memory) - block) / fullNodeBytes));
        // The last room is kept, or one node that comes and goes would map and unmap a block each time.
        if (slots.size() < slotsPerBlock || withRoom.size() == 1)
            return;
        withRoom.erase(block);
        ASAN_UNPOISON_MEMORY_REGION(block, blockBytes);
        unmapHugeAligned(block, blockBytes);
    }

    bool prepareBlock()
    {
        {
            lock_guard guard(lock);
            if (prepared || slotsInUse < slotsPerBlock)
                return false;
        }
        char* block = mapHugeBlock();
        *block = 0;
        lock_guard guard(lock);
        // Another thread may have been quicker.
        if (char* other = std::exchange(prepared, block))
            unmapHugeAligned(other, blockBytes);
        return true;
    }

    void dropPreparedBlock()
    {
        lock_guard guard(lock);
        if (prepared)
            unmapHugeAligned(std::exchange(prepared, nullptr), blockBytes);
    }

private:
    using FreeSlots = std::vector<uint16_t>;

    static char* mapHugeBlock()
    {
        char* block = static_cast<char*>(mapHugeAligned(blockBytes));
        useHugePages(block, blockBytes);
        return block;
    }

    char* nextBlock()
    {
        if (prepared)
            return std::exchange(prepared, nullptr);
        // The first block serves small documents, which should pay only for the pages that they touch.
        return slotsInUse > 0 ? mapHugeBlock() : static_cast<char*>(mapHugeAligned(blockBytes));
    }

    void addBlock()
    {
        char* block = nextBlock();
        FreeSlots& slots = withRoom[block];
        for (size_t slot = slotsPerBlock; slot-- > 0;)
            slots.push_back(uint16_t(slot));
    }

    mutex lock;
    std::map<char*, FreeSlots> withRoom;
    char* prepared = nullptr;
    size_t slotsInUse = 0;
};

// Never destroyed: a reading thread may still be at work while the program ends.
Pool& pool()
{
    static Pool& instance = *new Pool;
    return instance;
}

} // namespace

void* allocateFullNode()
{
    return pool().allocate();
}

void freeFullNode(void* memory)
{
    pool().free(memory);
}

bool prepareNodeMemory()
{
    return pool().prepareBlock();
}

void dropPreparedNodeMemory()
{
    pool().dropPreparedBlock();
}
