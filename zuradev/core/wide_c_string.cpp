#include "zuradev/core/wide_c_string.h"

int u_strnicmp(const wchar_t* a, const wchar_t* b, size_t n)
{
    for (size_t i = 0; i < n && a[i] != 0 && b[i] != 0; ++i)
        if (int difference = int(std::towlower(wint_t(a[i])) - std::towlower(wint_t(b[i]))))
            return difference;
    return 0;
}

wchar_t* u_strdup(const wchar_t* s)
{
    return wcsdup(s);
}

int u_itoa(int number, wchar_t* buffer, size_t size)
{
    return std::swprintf(buffer, size, L"%d", number);
}

std::wstring u_itoa(int number)
{
    return std::to_wstring(number);
}
