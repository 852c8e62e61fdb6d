#include "zuradev/ui/text/files/cache_file.h"

#include "base/file.h"
#include "ui/settings/compressed_container.h"
#include "ui/settings/startup_cache.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/memory_block.h"
#include "zuradev/ui/text/files/package_files.h"

namespace
{

bool writeInPackages(const std::string& path, const std::string& bytes)
{
    const std::string packages = toUtf8(toNativePath(L"Packages/"));
    return !packages.empty() && path.starts_with(packages) &&
           write_file_below(packages.c_str(), path.substr(packages.size()), bytes.data(), bytes.size());
}

} // namespace

bool readFromFile(const std::wstring& path, BinaryInputStream& in)
{
    const SP<zevur::MemoryBlock> file = loadFileThroughStartupCache(toUtf8(path));
    if (file)
        in.assign(file->view().str());
    return bool(file);
}

bool writeToFileCompressed(const std::wstring& path, uint32_t version, const BinaryOutputStream& out,
                           bool also_startup_cache)
{
    const std::string target = toUtf8(path);
    const std::optional<std::string> bytes = pack_container(version, out.bytes());
    if (!bytes || !writeInPackages(target, *bytes))
        return false;
    if (also_startup_cache)
        write_to_startup_cache(target, reinterpret_cast<const unsigned char*>(bytes->data()), bytes->size(),
                               startup_cache_stamp(target));
    return true;
}

bool readFromFileCompressed(const std::wstring& path, uint32_t version, BinaryInputStream& in)
{
    const SP<zevur::MemoryBlock> file = loadFileThroughStartupCache(toUtf8(path));
    std::optional<std::string> body = file ? unpack_container(version, file->view()) : std::nullopt;
    if (body)
        in.assign(std::move(*body));
    return body.has_value();
}
