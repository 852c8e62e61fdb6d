#include "zuradev/ui/text/files/test_file_system.h"

#include "base/directory_scan.h"
#include "base/path.h"
#include "zuradev/core/wide_string.h"

test_file_system::test_file_system() : root(make_full_path(get_current_directory(), "../res")) {}

std::string test_file_system::full_path(const std::wstring& name) const
{
    return root + '/' + toUtf8(name);
}

SP<zevur::MemoryBlock> test_file_system::load(const std::wstring& name)
{
    return loadFile(full_path(name));
}

void test_file_system::recurseFindFiles(const std::wstring&, const std::wstring& wildcard,
                                        std::vector<std::wstring>& out)
{
    memory_arena paths(4096);
    std::vector<file_info> entries;
    scan_dir(root, toUtf8(wildcard), true, nullptr, nullptr, &entries, &paths);
    for (const file_info& entry : entries)
        if (!entry.is_directory())
            out.push_back(fromUtf8(make_relative_path(root, entry.name)));
}

bool test_file_system::fileExists(const std::wstring& name)
{
    return file_exists(full_path(name).c_str());
}

std::wstring test_file_system::getRealPath(const std::wstring& name)
{
    return fromUtf8(full_path(name));
}
