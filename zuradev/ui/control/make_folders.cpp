#include "zuradev/ui/control/make_folders.h"

#include "base/file.h"
#include "base/path.h"
#include "zuradev/core/wide_string.h"

#include <algorithm>

make_folders::make_folders(std::wstring_view output, const std::string& base)
{
    // "make[1]: Entering directory '/home/ann/src'". Older versions begin the quotation with "`".
    constexpr std::wstring_view words = L"ing directory ";
    for (size_t at = 0; (at = output.find(words, at)) != output.npos;)
    {
        const bool enters = output.substr(0, at).ends_with(L": Enter");
        const bool leaves = output.substr(0, at).ends_with(L": Leav");
        at += words.size();
        const std::wstring_view quoted = output.substr(at, output.substr(at).find(L'\n'));
        if ((!enters && !leaves) || quoted.size() <= 2)
            continue;
        const std::string folder = toUtf8({ quoted.data() + 1, quoted.data() + quoted.size() - 1 });
        steps.push_back({ int64_t(at), enters, make_full_path(base, folder) });
    }
}

std::string make_folders::folder_of(const std::string& file, int64_t offset) const
{
    std::vector<std::string> left;
    for (size_t i = steps.size(); i-- > 0;)
    {
        const step& s = steps[i];
        if (s.offset > offset)
            continue;
        if (!s.enters)
            left.push_back(s.folder);
        else if (const auto end = std::ranges::find(left, s.folder); end != left.end())
            left.erase(end);
        else if (file_exists((s.folder + '/' + file).c_str()))
            return s.folder;
    }
    return "";
}
