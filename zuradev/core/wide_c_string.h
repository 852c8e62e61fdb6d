// The C library's functions on wide strings that end in a zero, under the engine's names.
#pragma once

#include <cwchar>
#include <cwctype>
#include <string>

// clang-format off
inline size_t u_strlen(const wchar_t* s) { return std::wcslen(s); }
inline wchar_t* u_strcpy(wchar_t* to, const wchar_t* from) { return std::wcscpy(to, from); }
inline wchar_t* u_strncpy(wchar_t* to, const wchar_t* from, size_t n) { return std::wcsncpy(to, from, n); }
inline wchar_t* u_strcat(wchar_t* to, const wchar_t* from) { return std::wcscat(to, from); }
inline wchar_t* u_strncat(wchar_t* to, const wchar_t* from, size_t n) { return std::wcsncat(to, from, n); }
inline int u_strcmp(const wchar_t* a, const wchar_t* b) { return std::wcscmp(a, b); }
inline int u_strncmp(const wchar_t* a, const wchar_t* b, size_t n) { return n == 0 ? 0 : std::wcsncmp(a, b, n); }
inline const wchar_t* u_strchr(const wchar_t* s, wchar_t c) { return std::wcschr(s, c); }
inline const wchar_t* u_strrchr(const wchar_t* s, wchar_t c) { return std::wcsrchr(s, c); }
inline const wchar_t* u_strstr(const wchar_t* s, const wchar_t* part) { return std::wcsstr(s, part); }
inline const wchar_t* u_strpbrk(const wchar_t* s, const wchar_t* set) { return std::wcspbrk(s, set); }
inline size_t u_strspn(const wchar_t* s, const wchar_t* set) { return std::wcsspn(s, set); }
inline bool u_islower(wchar_t c) { return std::iswlower(wint_t(c)); }
inline bool u_isupper(wchar_t c) { return std::iswupper(wint_t(c)); }
// clang-format on

// Compares at most n characters in lower case. A zero in either string ends the comparison as equal.
int u_strnicmp(const wchar_t* a, const wchar_t* b, size_t n);

// The caller releases the copy with free.
[[nodiscard]] wchar_t* u_strdup(const wchar_t* s);

// The number in decimal. The first answers its length, or -1 when it does not fit into size characters.
int u_itoa(int number, wchar_t* buffer, size_t size);
std::wstring u_itoa(int number);
