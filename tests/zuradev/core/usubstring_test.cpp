#include "zuradev/core/usubstring.h"

#include "base/process_locale.h"

#include <gtest/gtest.h>
#include <sstream>

using namespace std::string_view_literals;
using zevur::usubstring;

TEST(Usubstring, SearchesStayInsideTheView)
{
    init_process_locale();
    const usubstring text = usubstring(L"xéa,b;éa,y").substr(1, 7); // éa,b;éa
    auto offset = [&](const wchar_t* found) { return found ? found - text.begin() : -1; };

    EXPECT_EQ(offset(text.find(L'a')), 1);
    EXPECT_EQ(offset(text.rfind(L'a')), 6);
    EXPECT_EQ(offset(text.find(L'y')), -1);
    EXPECT_EQ(offset(text.rfind(L'x')), -1);
    EXPECT_EQ(offset(text.find(L";éa")), 4);
    EXPECT_EQ(offset(text.find(L";éa,")), -1);
    EXPECT_EQ(offset(text.find(L"")), 0);
    EXPECT_EQ(offset(text.find(L";ÉA")), -1);
    EXPECT_EQ(offset(text.find_ignore_case(L";ÉA")), 4);
    EXPECT_EQ(offset(text.find_first_of(L";,")), 2);
    EXPECT_EQ(offset(text.find_last_of(L";,")), 4);
    EXPECT_EQ(offset(text.find_first_of(L"xy")), -1);
}

TEST(Usubstring, TheDefaultViewIsEmptyForEveryOperation)
{
    const usubstring none;
    EXPECT_FALSE(none.find(L'a') || none.rfind(L'a') || none.find(L"a") || none.find_last_of(L"a"));
    EXPECT_TRUE(none == L"" && none.begins_with(none) && none.ends_with_ignore_case(none));
    EXPECT_FALSE(none < none);
    EXPECT_EQ(trim(none, " ").str(), L"");
}

TEST(Usubstring, TheZeroCharacterIsInEverySet)
{
    const usubstring text = L"ab\0c"sv;
    EXPECT_EQ(text.find_first_of(L"c"), text.begin() + 2);
    EXPECT_EQ(text.find_last_of(L"a"), text.begin() + 2);
    EXPECT_NE(text, usubstring(L"ab\0d"sv));
}

TEST(Usubstring, Compares)
{
    const usubstring abc = L"abc";
    EXPECT_TRUE(abc.begins_with(L"ab") && abc.ends_with(L"bc"));
    EXPECT_FALSE(abc.begins_with(L"abcd") || abc.ends_with(L"xabc") || abc.begins_with(L"AB") || abc.ends_with(L"BC"));
    EXPECT_TRUE(abc.begins_with_ignore_case(L"AB") && abc.ends_with_ignore_case(L"BC") && abc.equalsIgnoreCase(L"aBC"));
    EXPECT_FALSE(abc.equalsIgnoreCase(L"AB") || abc.equalsIgnoreCase(L"ABD"));

    const usubstring sorted[] = { L"", L"B", abc.substr(0, 2), abc, L"abd", L"é", L"\U0001F600" };
    for (auto& a : sorted)
        for (auto& b : sorted)
            EXPECT_EQ(a < b, &a < &b) << a << " and " << b;
    EXPECT_EQ(intersection(abc.substr(1), abc.substr(0, 2)), L"b");
}

TEST(Usubstring, TrimsOnlyAscii)
{
    EXPECT_EQ(zevur::trim(L"  x y \t", " \t"), L"x y");
    EXPECT_EQ(zevur::trim_front(L" x ", " "), L"x ");
    EXPECT_EQ(zevur::trim_back(L" x ", " "), L" x");
    EXPECT_EQ(zevur::trim(L"   ", " "), L"");
    EXPECT_EQ(zevur::trim(L"\u0120x\u0120", " "), L"\u0120x\u0120"); // its low byte is a blank
}

TEST(Usubstring, WritesToBothKindsOfStream)
{
    const usubstring text = usubstring(L"éab").substr(0, 2);
    EXPECT_EQ((std::ostringstream() << text).str(), "éa");
    EXPECT_EQ((std::wostringstream() << text).str(), L"éa");
}
