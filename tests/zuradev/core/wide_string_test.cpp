#include "zuradev/core/wide_string.h"

#include "base/memory_arena.h"
#include "base/process_locale.h"
#include "zuradev/core/wide_c_string.h"

#include <gtest/gtest.h>

TEST(WideString, ConvertsAllOrNothing)
{
    const std::wstring faces(10, L'\U0001F600');
    EXPECT_EQ(toUtf8(faces).size(), 40u);
    EXPECT_EQ(fromUtf8(toUtf8(faces)), faces);
    EXPECT_EQ(fromUtf8("\xC3\xA9"), L"é");

    EXPECT_EQ(toUtf8(std::wstring{ L'a', wchar_t(0xD800) }), "");
    EXPECT_EQ(toUtf8(std::wstring{ L'a', wchar_t(0x110000) }), "");
    EXPECT_EQ(fromUtf8("a\xC3"), L"");
}

TEST(WideString, KnowsCaseBeyondAscii)
{
    init_process_locale();
    EXPECT_EQ(lowercase(L"ÉЖ-Ab"), L"éж-ab");
    EXPECT_EQ(uppercase(L"éж-Aß"), L"ÉЖ-Aß");
    EXPECT_TRUE(u_isupper(L'É') && u_islower(L'é') && !u_isupper(L'1'));

    EXPECT_EQ(u_strnicmp(L"Éax", L"éAy", 2), 0);
    EXPECT_EQ(u_strnicmp(L"Éax", L"éAZ", 3), -2);
    EXPECT_EQ(u_strnicmp(L"ab", L"ABC", 3), 0); // the shorter one ends it
}

TEST(WideString, ReadsAndWritesNumbers)
{
    EXPECT_EQ(atoi(L"  -12px"), -12);
    EXPECT_EQ(atoi(zevur::usubstring(L"1234").substr(0, 2)), 12);
    EXPECT_EQ(atoi(L"x1"), 0);
    EXPECT_EQ(atof(L"2.5e1é"), 25.0);

    wchar_t buffer[4];
    EXPECT_EQ(u_itoa(-12, buffer, std::size(buffer)), 3);
    EXPECT_STREQ(buffer, L"-12");
    EXPECT_EQ(u_itoa(1234, buffer, std::size(buffer)), -1);
    EXPECT_EQ(u_itoa(INT32_MIN), L"-2147483648");
}

TEST(WideString, CopiesIntoAnArenaAligned)
{
    memory_arena arena(64);
    arena.alloc(1);
    std::wstring text = L"abc";
    const zevur::usubstring terminated = u_dupcstr(text, &arena);
    const zevur::usubstring plain = u_dupstr(text, &arena);
    text = L"xyz";

    EXPECT_EQ(plain, L"abc");
    EXPECT_EQ(terminated, L"abc");
    EXPECT_STREQ(terminated.data(), L"abc");
    EXPECT_EQ(uintptr_t(terminated.data()) % alignof(wchar_t), 0u);
}
