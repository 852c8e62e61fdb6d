#include "zuradev/ui/text/files/cache_file.h"

#include "base/file.h"
#include "ui/settings/compressed_container.h"
#include "ui/settings/startup_cache.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/memory_block.h"
#include "zuradev/ui/text/files/package_files.h"

namespace
{

// The path from the packages folder on; empty for a file elsewhere.
std::string nameInPackages(const std::string& packages, const std::string& path)
{
    const bool isThere = !packages.empty() && path.starts_with(packages) && path.find("/../") == path.npos;
    return isThere ? path.substr(packages.size()) : "";
}

std::string packagesFolder()
{
    return toUtf8(toNativePath(L"Packages/"));
}

bool writeInPackages(const std::string& path, const std::string& bytes)
{
    const std::string packages = packagesFolder(), name = nameInPackages(packages, path);
    return !name.empty() && write_cache_below(packages.c_str(), name, bytes.data(), bytes.size());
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
    const std::string source = toUtf8(path);
    // A stranger's may be small and yet unpack to gigabytes.
    if (nameInPackages(packagesFolder(), source).empty())
        return false;
    const SP<zevur::MemoryBlock> file = loadFileThroughStartupCache(source);
    std::optional<std::string> body = file ? unpack_container(version, file->view()) : std::nullopt;
    if (body)
        in.assign(std::move(*body));
    return body.has_value();
}
