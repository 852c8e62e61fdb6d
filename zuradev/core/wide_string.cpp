#include "zuradev/core/wide_string.h"

#include "base/memory_arena.h"
#include "base/unicode.h"

#include <cstdlib>
#include <cwctype>

using zevur::usubstring;

namespace
{

std::wstring mapped(usubstring text, wint_t (*map)(wint_t))
{
    std::wstring result = text.str();
    for (wchar_t& c : result)
        c = wchar_t(map(wint_t(c)));
    return result;
}

wchar_t* copyToArena(usubstring text, size_t room, memory_arena* arena)
{
    auto* copy = reinterpret_cast<wchar_t*>(arena->alloc(alignof(wchar_t), room * sizeof(wchar_t)));
    std::ranges::copy(text, copy);
    return copy;
}

} // namespace

std::string toUtf8(usubstring text)
{
    return convert_wstring_to_utf8(text.data(), text.size());
}

std::wstring fromUtf8(const_substring text)
{
    return convert_utf8_to_wstring(text.data(), text.size());
}

std::wstring fromwstring(const std::wstring& text)
{
    return text;
}

std::wstring towstring(const std::wstring& text)
{
    return text;
}

std::wstring lowercase(usubstring text)
{
    return mapped(text, towlower);
}

std::wstring uppercase(usubstring text)
{
    return mapped(text, towupper);
}

int atoi(usubstring text)
{
    return std::atoi(toUtf8(text).c_str());
}

double atof(usubstring text)
{
    return std::atof(toUtf8(text).c_str());
}

usubstring u_dupstr(usubstring text, memory_arena* arena)
{
    wchar_t* copy = copyToArena(text, text.size(), arena);
    return { copy, copy + text.size() };
}

usubstring u_dupcstr(usubstring text, memory_arena* arena)
{
    wchar_t* copy = copyToArena(text, text.size() + 1, arena);
    copy[text.size()] = 0;
    return { copy, copy + text.size() };
}
