#include "application/find/file_pattern.h"
#include "base/process_locale.h"
#include "tests/support/random_input.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/token/search_pattern.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/util/pattern_outline.h"

#include <gtest/gtest.h>

namespace
{

using namespace std::literals;
using enum FileEncoding;

TEST(PatternOutline, SaysOnlyWhatIsCertain)
{
    const struct
    {
        const wchar_t* pattern;
        std::vector<std::wstring> required;
        bool withinLine;
    } cases[] = {
        { L"\\bneedle\\b", { L"needle" }, true },
        { L"[a-z]+_t\\(", { L"_t(" }, true },
        { L"colou?r", { L"colo" }, true },
        { L"abc{0,2}d", { L"ab" }, true },
        { L"(optional)?x", { L"x" }, true },
        { L"TODO|FIXME", { L"TODO", L"FIXME" }, true },
        { L"TODO|\\d", {}, true },
        { L"[]|]ab", { L"ab" }, true },
        { L"struct\\s+\\w+", { L"struct" }, false },
        { L"a[^;]*end", { L"end" }, false },
        { L"(?i)word", {}, false },
        { L"\\x41bc", {}, false },
        { L"a{b|c}", {}, false },
    };
    for (const auto& c : cases)
    {
        const PatternOutline outline = PatternOutline::ofRegex(c.pattern);
        EXPECT_EQ(outline.required, c.required) << toUtf8(c.pattern);
        EXPECT_EQ(outline.withinLine, c.withinLine) << toUtf8(c.pattern);
    }
}

TEST(FilePattern, TellsFromTheBytesWhetherAFileCanMatch)
{
    init_process_locale();
    const struct
    {
        const wchar_t* text;
        unsigned flags;
        std::string bytes;
        FileEncoding header;
        bool expected;
    } cases[] = {
        { L"needle", 0, "a NeedLE", Undefined, true },
        { L"needle", 0, "need le, eedle, needl", Undefined, false },
        { L"needle", FIND_CASE_SENSITIVE, "a Needle", Undefined, false },
        { L"needle", FIND_WHOLE_WORD, "haystack", Undefined, false },
        { L"needle", 0, std::string(4093, '.') + "needle", Undefined, true },
        { L"café", 0, "CAFÉ", Undefined, true },
        { L"café", 0, "CAF\xC9", Undefined, true },
        { L"café", 0, "cafe", Undefined, false },
        { L"привет", 0, "ПРИВЕТ", Undefined, true },
        { L"привет", 0, "пока", Undefined, false },
        { L"kg", 0, "\u212Ag", Undefined, true },
        { L"ab", 0, "A\0b\0"s, Utf16LE, true },
        { L"ab", 0, "\0a\0c"s, Utf16BE, false },
        { L"one\ntwo", 0, "one\r\ntwo", Undefined, true },
        { L"on+e|two", FIND_REGEX, "two", Undefined, true },
    };
    for (const auto& c : cases)
        EXPECT_EQ(file_pattern(c.text, c.flags).may_match(c.bytes, c.header, Windows1252), c.expected)
            << toUtf8(c.text) << " in " << c.bytes;
}

std::vector<size_t> matches_without_shortcuts(const std::wstring& source, unsigned find_flags, const std::wstring& text)
{
    unsigned flags = 0;
    const std::wstring pattern = buildRegex(source, find_flags & FIND_REGEX, find_flags & FIND_CASE_SENSITIVE,
                                            find_flags & FIND_WHOLE_WORD, flags);
    const boost::wregex regex = compileSearchPattern(pattern, flags);
    std::vector<size_t> starts;
    const wchar_t* last_end = nullptr;
    for (boost::wcregex_iterator m(text.data(), text.data() + text.size(), regex, boost::match_not_dot_newline), end;
         m != end; ++m)
        if (std::exchange(last_end, (*m)[0].second) != (*m)[0].second)
            starts.push_back(size_t((*m)[0].first - text.data()));
    return starts;
}

TEST(FilePattern, ShortcutsLoseNoMatch)
{
    init_process_locale();
    const wchar_t* const pieces[] = { L"a",      L"b",   L"ab",  L"B",    L"é",    L" ",   L"\n",  L".",    L"*",
                                      L"+",      L"?",   L"|",   L"(",    L")",    L"(?=", L"(?!", L"(?<=", L"{0,2}",
                                      L"{",      L"^",   L"$",   L"[ab]", L"[^a]", L"\\s", L"\\b", L"\\w",  L"\\S",
                                      L"[\t-b]", L"\\.", L"\\n", L"\\>",  L"\\<",  L"\\z", L"]",   L"[",    L"(a|b)" };
    random_input random;
    size_t compared = 0;
    while (random.has_time() || compared < 500)
    {
        std::wstring source, text;
        for (size_t count = 1 + random.below(6); count > 0; --count)
            source += random.pick(pieces);
        for (size_t count = random.below(30); count > 0; --count)
            text += random.pick(L"aaabbBÉé .\n\n"sv);
        const unsigned flags = unsigned(random.below(8)) | (random.one_in(2) ? FIND_REGEX : 0);
        try
        {
            file_pattern pattern(source, flags);
            std::vector<size_t> found;
            if (pattern.may_match(toUtf8(text), Undefined, Windows1252))
                pattern.find_all(text, [&](size_t position) { return found.push_back(position), true; });
            ASSERT_EQ(found, matches_without_shortcuts(source, flags, text))
                << '"' << toUtf8(source) << "\" with " << flags << " in \"" << toUtf8(text) << '"';
            ++compared;
        }
        catch (const RegexError&)
        {}
    }
}

} // namespace
