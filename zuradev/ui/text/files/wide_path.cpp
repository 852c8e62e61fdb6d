#include "zuradev/ui/text/files/wide_path.h"

#include "base/file.h"
#include "zuradev/core/wide_string.h"

namespace zevur
{

path_parts<usubstring> decompose(usubstring path)
{
    return path_parts<usubstring>::of(path);
}

usubstring branch_path(usubstring path)
{
    return decompose(path).branch;
}

usubstring leaf_name(usubstring path)
{
    return decompose(path).leaf;
}

usubstring base_name(usubstring path)
{
    return decompose(path).base;
}

usubstring extension(usubstring path)
{
    return decompose(path).extension;
}

usubstring leftmost_extension(usubstring path)
{
    const usubstring leaf = leaf_name(path);
    for (size_t i = 1; i + 1 < leaf.size(); ++i)
        if (leaf[i] == L'.' && leaf[i + 1] != L'.')
            return leaf.substr(i + 1);
    return { path.end(), path.end() };
}

std::wstring with_extension(usubstring path, usubstring extension)
{
    if (path.empty())
        return {};
    return std::wstring(path.begin(), base_name(path).end()) + L'.' + extension.str();
}

bool fileExists(const std::wstring& path)
{
    return file_exists(toUtf8(path).c_str());
}

bool fileSize(const std::wstring& path, long long& size)
{
    size = file_size(toUtf8(path).c_str());
    return size != -1;
}

bool fileWriteTime(const std::wstring& path, long long& stamp)
{
    stamp = file_write_time(toUtf8(path).c_str());
    return stamp != -1;
}

} // namespace zevur
