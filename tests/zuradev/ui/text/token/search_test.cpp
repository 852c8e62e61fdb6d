#include "base/long_work.h"
#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/token/storage_test.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/token/search_pattern.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/util/boost_regex.h"

using testing::ElementsAre;
using testing::EndsWith;

namespace
{

class Search : public StorageTest
{
protected:
    Regions findAll(const std::wstring& pattern, unsigned flags = 0)
    {
        SelectionSet found;
        storage.findAll(pattern, flags, found);
        return { found.begin(), found.end() };
    }

    std::string errorOf(const std::wstring& pattern)
    try
    {
        findAll(pattern);
        return "no error";
    }
    catch (const RegexError& error)
    {
        return error.what();
    }
};

const SelectionRegion nothing(-1, -1);

// Of the places that overlap, every one counts that follows the end of the one before.
Regions findPlainly(const std::wstring& text, const std::wstring& wanted)
{
    Regions regions;
    for (size_t at = 0; (at = text.find(wanted, at)) != text.npos; at += wanted.size())
        regions.emplace_back(int64_t(at), int64_t(at + wanted.size()));
    return regions;
}

// What the library finds in the text without a storage.
Regions findInString(const std::wstring& text, const boost::wregex& regex)
{
    Regions regions;
    for (boost::wsregex_iterator match(text.begin(), text.end(), regex, boost::match_not_dot_newline), end;
         match != end; ++match)
        regions.emplace_back(match->position(), match->position() + match->length());
    return regions;
}

} // namespace

TEST_F(Search, FromAPositionSeesWhatLiesBefore)
{
    setText(L"foo bar\nÉa.c");
    struct
    {
        const wchar_t* pattern;
        unsigned flags;
        int64_t position;
        SelectionRegion expected;
    } cases[] = {
        { L"\\A\\b^f", 0, -5, { 0, 1 } },
        { L"\\A.", 0, 1, nothing },
        { L"\\b", 0, 1, { 3, 3 } },
        { L"\\b", 0, 3, { 3, 3 } },
        { L"\\<\\w", 0, 5, { 8, 9 } },
        { L"^.", 0, 1, { 8, 9 } },
        { L"^.", 0, 8, { 8, 9 } },
        { L"(?<=o )b", 0, 4, { 4, 5 } },
        { L"(?<=^f)o", 0, 1, { 1, 2 } }, // looks at the very start
        { L"r.", 0, 0, nothing },
        { L"r\\nÉ", 0, 0, { 6, 9 } },
        { L"c", 0, 99, nothing },
        { L"$", 0, 99, { 12, 12 } },
        { L"éA", IGNORECASE, 0, { 8, 10 } },
        { L".", LITERAL, 0, { 10, 11 } },
        { L"A.C", LITERAL | IGNORECASE, 0, { 9, 12 } },
        { L"A.C", LITERAL | 4, 0, nothing },
        { L"c.", LITERAL, 0, nothing },
    };
    for (auto& c : cases)
        EXPECT_EQ(storage.findFrom(c.pattern, c.flags, c.position), c.expected) << c.pattern << " from " << c.position;
}

TEST_F(Search, NoEmptyMatchWhereAnotherEnds)
{
    EXPECT_EQ(findAll(L"a*"), (Regions{ { 0, 0 } }));
    setText(L"baab");
    EXPECT_EQ(findAll(L"a*"), (Regions{ { 0, 0 }, { 1, 3 }, { 4, 4 } }));
    EXPECT_EQ(findAll(L"|b"), (Regions{ { 0, 0 }, { 0, 1 }, { 2, 2 }, { 3, 3 }, { 3, 4 } }));
}

TEST_F(Search, RegionsAreTextsOfTheirOwn)
{
    setText(L"abcabcabc");
    SelectionSet within;
    for (SelectionRegion region : Regions{ { 3, 1 }, { 4, 4 }, { 5, 99 } })
        within.add(region);
    auto findWithin = [&](const wchar_t* pattern, unsigned flags) {
        SelectionSet found;
        storage.findAllWithin(pattern, flags, within, found);
        return Regions(found.begin(), found.end());
    };
    EXPECT_EQ(findWithin(L"^.*$", 0), (Regions{ { 1, 3 }, { 4, 4 }, { 5, 9 } }));
    EXPECT_EQ(findWithin(L"(?<=a)b", 0), (Regions{ { 7, 8 } }));
    EXPECT_EQ(findWithin(L"ca", LITERAL), (Regions{ { 5, 7 } }));
}

TEST_F(Search, FormatsReplacements)
{
    setText(L"a=1 b=2");
    const std::wstring format = L"$2:\\u$1";
    Texts replacements;
    SelectionSet found;
    storage.findAll(L"(\\w)=(\\d)", 0, found, &format, &replacements);
    storage.findFrom(L"(\\w)=(\\d)", 0, 1, &format, &replacements);
    storage.findFrom(L"=", LITERAL, 0, &format, &replacements);
    storage.findFrom(L"none", 0, 0, &format, &replacements);
    storage.findFrom(L"=", 0, 0, nullptr, &replacements);
    EXPECT_THAT(replacements, ElementsAre(L"1:A", L"2:B", L"2:B", format));
}

TEST_F(Search, ReportsPatternsThatDoNotCompile)
{
    EXPECT_THAT(errorOf(L"(a"), EndsWith(" in regular expression (a"));
    for (const std::wstring& pattern : { L"(" + repeated(L"é", 200), L"(a" + repeated(L"é", 200) })
    {
        std::string message = errorOf(pattern);
        EXPECT_THAT(message.size(), testing::AnyOf(254, 255));
        EXPECT_NE(fromUtf8(message), L"") << "it is still UTF-8";
    }
}

TEST_F(Search, GivesUpOnPatternsThatNeverEnd)
{
    setText(L"b " + repeated(L"a", 60));
    SelectionSet found;
    EXPECT_THROW(storage.findAll(L"b|(a+)+[^a]", 0, found), RegexError);
    EXPECT_EQ(found.size(), 1u) << "what was found before stays";
}

TEST_F(Search, GivesUpWhenItsTimeIsUp)
{
    // It begins anew at each character, and each time reads all that follow.
    setText(std::wstring(300'000, L'a'));
    const time_limit limit(std::chrono::milliseconds(20));
    try
    {
        storage.findFrom(L"a[ab]*[cd]", 0, 0);
        FAIL() << "it took no time";
    }
    catch (const SearchGivenUp& failure)
    {
        EXPECT_THAT(failure.what(), EndsWith("in regular expression a[ab]*[cd]"));
    }
}

TEST_F(Search, MayPauseWhileTheTextIsLexedAnew)
{
    // Long enough to be searched anew for the plain part of the pattern, and to pause between the letters.
    const std::wstring text = repeated(L"int needle = \"a\"; // needle 34\n", 5000);
    for (const auto& [pattern, flags] : { std::pair(L"needle \\d+$", 0), { L"e", LITERAL } })
    {
        setText(text);
        SelectionSet found;
        sliced_work search([&] { storage.findAll(pattern, flags, found); });
        int pauses = 0;
        for (; !search.go_on(std::chrono::milliseconds(0)); ++pauses)
            storage.syntax(pauses % 2 == 0 ? L"" : codeGrammar);
        EXPECT_GT(pauses, 0) << pattern;
        EXPECT_EQ(Regions(found.begin(), found.end()), findInString(text, boost::wregex(pattern))) << pattern;
    }
}

TEST_F(Search, RefusesPatternsThatNeverCompile)
{
    setText(L"aaa b");
    for (const wchar_t* pattern : { L"a*+(?#x)|b", L"(a++(?#x)(?#y))", L"(?x)a{2}+ (?#x) b" })
        EXPECT_THAT(errorOf(pattern), testing::HasSubstr("A comment right behind a possessive repeat")) << pattern;
    for (const wchar_t* pattern : { L"a*+(?#x)", L"a*+(?#x)( b)", L"a*(?#x)|b", L"a\\*+(?#x)|b", L"[*+](?#x)|b" })
        EXPECT_EQ(errorOf(pattern), "no error") << pattern;
}

TEST_F(Search, RefusesMatchesThatMakeNoSense)
{
    setText(L"aaa");
    EXPECT_EQ(findAll(L"a\\Ka"), (Regions{ { 1, 2 } }));
    EXPECT_THROW(storage.findFrom(L"(?<=\\Ka)", 0, 1), RegexError) << "the same match would come for ever";
    EXPECT_THROW(storage.findFrom(L"(?=a\\K)", 0, 0), RegexError) << "it ends before it begins";

    const std::wstring format = L"$1";
    Texts replacements;
    EXPECT_THROW(storage.findFrom(L"((?!(*PRUNE)(*ACCEPT)))", 0, 1, &format, &replacements), RegexError)
        << "so does its group";
}

TEST_F(Search, RefusesTheVerbsThatEscapeTheLimitOfSteps)
{
    setText(L"a(SKIP(*SKIP)");
    EXPECT_THROW(storage.findFrom(L"(?<!(*SKIP))", 0, 1), RegexError);
    EXPECT_EQ(findAll(L"(\\(*SKIP)"), (Regions{ { 1, 6 }, { 8, 12 } }));
    EXPECT_EQ(storage.findFrom(L"(*SKIP)", LITERAL, 0), SelectionRegion(6, 13));
}

TEST_F(Search, ALongTextAloneIsNotTooComplex)
{
    // Some 80 steps for each character, which is more than a hundred million in all.
    setText(std::wstring(1'400'000, L'a'));
    const time_limit limit(std::chrono::minutes(10));
    EXPECT_EQ(errorOf(repeated(L"a\\B", 40) + L"b"), "no error");
}

// One that goes on for long reads ids in place of characters.
TEST_F(Search, ForPlainTextAgreesWithAFlatTextHoweverLong)
{
    random_input random(0);
    std::wstring text;
    const std::wstring pieces[] = { L"a", L"B", L"aA", L"é ", L".", L"\n" };
    while (text.size() < 150'000)
        text += random.pick(pieces);
    setText(text);

    const auto lowered = [](std::wstring s) { return lowercase(s); };
    for (const wchar_t* wanted : { L"aa", L".é b", L"é A\n.", L"Aa.aA.", L"É", L"none" })
        for (const unsigned flags : { LITERAL, LITERAL | IGNORECASE })
        {
            const Regions all =
                flags & IGNORECASE ? findPlainly(lowered(text), lowered(wanted)) : findPlainly(text, wanted);
            EXPECT_EQ(findAll(wanted, flags), all) << wanted;
            for (int64_t position : { int64_t(0), storage.size() / 3, storage.size() / 2, storage.size() })
            {
                const auto after = std::ranges::lower_bound(all, position, {}, &SelectionRegion::a);
                EXPECT_EQ(storage.findBefore(wanted, flags, position), after == all.begin() ? nothing : after[-1])
                    << wanted << " before " << position;
            }
        }
}

TEST_F(Search, ForPlainTextAgreesWhereMuchRepeats)
{
    random_input random(2);
    while (random.has_time())
    {
        // In long and short runs, with a letter beyond the basic plane and line ends among them.
        const std::wstring pieces[] = { L"0", L"\U0001F600", L"00000", L"0,", L"ab", L"\n" };
        const size_t kinds = 1 + random.below(std::size(pieces));
        const size_t length = random.below(random.one_in(10) ? 20'000 : 30);
        std::wstring text;
        while (text.size() < length)
            text += pieces[random.below(kinds)];
        setText(text);

        std::wstring wanted = pieces[random.below(kinds)];
        while (!random.one_in(3))
            wanted += pieces[random.below(kinds)];
        const Regions all = findPlainly(text, wanted);
        ASSERT_EQ(findAll(wanted, LITERAL), all) << toUtf8(wanted) << " in " << toUtf8(text);
        for (int i = 0; i < 5; ++i)
        {
            const auto position = int64_t(random.below(text.size() + 2));
            const auto after = std::ranges::lower_bound(all, position, {}, &SelectionRegion::a);
            ASSERT_EQ(storage.findBefore(wanted, LITERAL, position), after == all.begin() ? nothing : after[-1])
                << toUtf8(wanted) << " before " << position << " in " << toUtf8(text);
            const size_t next = text.find(wanted, size_t(position));
            ASSERT_EQ(storage.findFrom(wanted, LITERAL, position).a, next == text.npos ? -1 : int64_t(next))
                << toUtf8(wanted) << " from " << position << " in " << toUtf8(text);
        }
    }
}

// Where nothing is that every match holds, a long text is passed over.
TEST_F(Search, ByAnExpressionFindsWhatIsFarApart)
{
    const std::wstring filler = repeated(L"a plain line\n", 10'000);
    const std::wstring text = L"needle\n" + filler + L"a needle, needles\n" + L"no\nneedle" + filler + L"in needle";
    setText(text);
    for (const wchar_t* pattern : { L"\\bneedle\\b", L"^needle$", L"(?<=a )needle.*$", L"needle\\w+|x{3}needle" })
    {
        Regions all = findInString(text, boost::wregex(pattern));
        EXPECT_EQ(findAll(pattern), all) << pattern;
        for (int64_t before = storage.size(); !all.empty(); all.pop_back())
        {
            const SelectionRegion found = storage.findBefore(pattern, 0, before);
            EXPECT_EQ(found, all.back()) << pattern;
            before = found.a;
        }
    }
}

TEST_F(Search, BackwardsCountsTheMatchesThatASearchForwardsGives)
{
    setText(L"aaaaa b1 b22");
    const std::wstring format = L"<$1>";
    Texts replacements;
    EXPECT_EQ(storage.findBefore(L"aa", LITERAL, 4), SelectionRegion(2, 4));
    EXPECT_EQ(storage.findBefore(L"aa", LITERAL, 2), SelectionRegion(0, 2));
    EXPECT_EQ(storage.findBefore(L"b(\\d)", 0, 99, &format, &replacements), SelectionRegion(9, 11));
    EXPECT_EQ(storage.findBefore(L"b(\\d)", 0, 9, &format, &replacements), SelectionRegion(6, 8));
    EXPECT_EQ(storage.findBefore(L"a*", 0, 6), SelectionRegion(0, 5)) << "no empty match right behind it";
    EXPECT_EQ(storage.findBefore(L"c", 0, 99), nothing);
    EXPECT_THAT(replacements, ElementsAre(L"<2>", L"<1>"));
}

TEST_F(Search, AgreesWithAFlatTextAcrossNodes)
{
    random_input random(0);
    std::wstring text;
    const std::wstring pieces[] = { L"a", L"b", L"ab ", L".", L"\n", L"abababababababababab" };
    while (text.size() < 30'000)
        text += random.pick(pieces);
    setText(text);

    for (const wchar_t* pattern : { L"^.+$", L"(?<=b\\.)a\\s+", L"\\A[\\s\\S]*b\\.", L"\\A([\\s\\S]{3})[\\s\\S]*\\1" })
        EXPECT_EQ(findAll(pattern), findInString(text, boost::wregex(pattern))) << pattern;
    for (const std::wstring& literal : { std::wstring(L"b.a"), std::wstring(L"aa"), text.substr(9000, 12'000) })
        EXPECT_EQ(findAll(literal, LITERAL), findInString(text, boost::wregex(literal, boost::wregex::literal)));
}

// A wrong guess at what every match holds, or at which lines it needs, would lose matches.
TEST_F(Search, ByAnyExpressionAgreesWithAFlatText)
{
    const std::wstring characters[] = { L"a", L"b", L"ab", L"1", L" ", L"\n", L".", L"}", L"k", L"\u212A", L"é", L"É" };
    const std::wstring items[] = { L"a",    L"b",    L"ab",    L"1",     L"\\.",      L"K",     L"é",     L"}",
                                   L"\n",   L"\\n",  L"\\s",   L"\\S",   L"\\w",      L"\\d",   L".",     L"|",
                                   L"[ab]", L"[^a]", L"[ -~]", L"(a|b)", L"(?:b1)",   L"(?=b)", L"(?!a)", L"(?<=a)",
                                   L"^",    L"$",    L"\\b",   L"\\B",   L"(?<=\\n)", L"(?=$)", L"\\<",   L"\\A" };
    const std::wstring counts[] = { L"", L"", L"", L"", L"?", L"*", L"+", L"+?", L"{2}", L"{0,1}" };
    random_input random;
    while (random.has_time())
    {
        std::wstring text, pattern;
        for (size_t count = random.below(60); count > 0; --count)
            text += random.pick(characters);
        for (size_t count = 1 + random.below(5); count > 0; --count)
            pattern += random.pick(items) + random.pick(counts);
        const unsigned flags = random.one_in(2) ? IGNORECASE : 0;
        boost::wregex regex;
        try
        {
            regex = compileSearchPattern(pattern, flags);
        }
        catch (const std::runtime_error&)
        {
            continue; // such as "a?*"
        }

        setText(text);
        Regions all;
        for (const SelectionRegion match : findInString(text, regex))
            if (!match.empty() || all.empty() || all.back().b != match.a)
                all.push_back(match);
        ASSERT_EQ(findAll(pattern, flags), all) << toUtf8(pattern) << " in " << toUtf8(text);
        const auto position = int64_t(random.below(text.size() + 2));
        const auto after = std::ranges::lower_bound(all, position, {}, &SelectionRegion::a);
        ASSERT_EQ(storage.findBefore(pattern, flags, position), after == all.begin() ? nothing : after[-1])
            << toUtf8(pattern) << " before " << position << " in " << toUtf8(text);
    }
}
