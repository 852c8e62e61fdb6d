#include "zuradev/ui/text/files/memory_block.h"

#include "base/file.h"
#include "ui/settings/startup_cache.h"

namespace
{

constexpr uint64_t maxFileSize = 64 * 1024 * 1024;

} // namespace

SP<zevur::MemoryBlock> loadFile(const std::string& path)
{
    unsigned char* data = nullptr;
    uint64_t size = 0;
    if (!read_file(path.c_str(), maxFileSize, &data, &size))
        return {};
    return make_sp<SimpleMemoryBlock>(data, size);
}

SP<zevur::MemoryBlock> loadFileThroughStartupCache(const std::string& path)
{
    unsigned char* data = nullptr;
    uint64_t size = 0;
    if (copy_from_startup_cache(path, &data, &size))
        return make_sp<SimpleMemoryBlock>(data, size);

    const int64_t stamp = startup_cache_stamp(path);
    const SP<zevur::MemoryBlock> block = loadFile(path);
    if (block)
        write_to_startup_cache(path, block->ptr(), block->size(), stamp);
    return block;
}
