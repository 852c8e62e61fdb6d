#include "zuradev/ui/text/encoding/line_ending.h"

#include <gtest/gtest.h>

using enum LineEnding;

TEST(LineEnding, DetectsAndNormalisesWhereverTheTextIsCut)
{
    struct
    {
        std::wstring text, normalised;
        LineEnding style;
    } cases[] = {
        { L"a\r\nb\r\n\r\nc", L"a\nb\n\nc", Windows },
        { L"a\n\rb\n\r\n\r", L"a\nb\n\n", LFCR },
        { L"\r\r\ra\n", L"\n\n\na\n", CR },
        { L"a\r\nb\n", L"a\nb\n", Unix },
        { L"\r\r\n", L"\n\n", Windows },
        { L"\n\ra\r", L"\na\n", CR },
        { L"\n\n\r", L"\n\n", Unix },
        { L"\n\r\n", L"\n\n", Unix },
        { L"ab", L"ab", Unix },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(testing::PrintToString(c.text));
        std::wstring copy = L"stale";
        LineEnding found;
        copyWithNormalisedNewlines(c.text, copy, found);
        EXPECT_EQ(copy, c.normalised);
        EXPECT_EQ(found, c.style);

        for (size_t cut = 0; cut <= c.text.size(); ++cut)
        {
            NewlineState state = NewlineState::None;
            std::wstring joined;
            for (std::wstring piece : { c.text.substr(0, cut), c.text.substr(cut) })
                joined += normaliseNewlines(piece, state).view();
            EXPECT_EQ(joined, c.normalised) << cut;
        }
    }
    EXPECT_EQ(detectNewlines(L"ab", CR), CR);
}

TEST(LineEnding, TellsAMixtureWhereverTheTextIsCut)
{
    const std::pair<std::wstring, bool> cases[] = {
        { L"", false },        { L"a\n\nb\n", false }, { L"a\r\n\r\nb\r\n", false }, { L"\r\ra\r", false },
        { L"a\r\nb\n", true }, { L"a\nb\r\nc", true }, { L"a\nb\r", true },          { L"\n\r\na", true },
    };
    for (const auto& [text, mixed] : cases)
        for (size_t cut = 0; cut <= text.size(); ++cut)
        {
            LineEndingDetector detector;
            detector.add(text.substr(0, cut), false);
            detector.add(text.substr(cut), true);
            EXPECT_EQ(detector.isMixed(), mixed) << testing::PrintToString(text) << " cut at " << cut;
        }
}

TEST(LineEnding, NamesAndCharactersBelongTogether)
{
    for (LineEnding ending : { Windows, LFCR, Unix, CR })
    {
        LineEnding named = LineEnding(-1);
        EXPECT_TRUE(lineEndingFromDescription(lineEndingDescription(ending), named));
        EXPECT_EQ(detectNewlines(lineEndingCharacters(named), LineEnding(-1)), ending);
    }

    LineEnding named = CR;
    EXPECT_FALSE(lineEndingFromDescription(L"Mac", named));
    EXPECT_EQ(named, CR);
    EXPECT_TRUE(lineEndingFromDescription(L"windows", named));
    EXPECT_EQ(named, Windows);
    EXPECT_EQ(lineEndingDescription(LineEnding(-1)).str(), L"Unix");
}

TEST(LineEnding, ConvertsToWindows)
{
    using namespace std::string_literals;
    std::wstring text = L"a\n\0b\r\n"s;
    convertToWindowsNewlines(text);
    EXPECT_EQ(text, L"a\r\n\0b\r\r\n"s);
}
