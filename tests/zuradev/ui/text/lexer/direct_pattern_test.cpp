// Whatever is matched without the library must come out as the library has it.
#include "tests/support/random_input.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/lexer/multi_matcher.h"

#include <gmock/gmock.h>

using namespace oniguruma;
using zevur::usubstring;

namespace
{
const std::vector<std::wstring> atoms = {
    L"a",          L"a",
    L"b",          L"b",
    L"ab",         L"s",
    L"ss",         L"K",
    L"1",          L"_",
    L" ",          L"\\ ",
    L"é",          L"\\.",
    L"\\n",        L"]",
    L"{",          L"}",
    L"{,}",        L"#",
    L"\\#",        L"\n",
    L"\\x61",      L".",
    L"\\w",        L"\\W",
    L"\\s",        L"\\S",
    L"\\d",        L"\\h",
    L"\\p{Alpha}", L"[ab]",
    L"[^a]",       L"[a-s]",
    L"[]a]",       L"[^]\\n]",
    L"[\\w.]",     L"[[:upper:]é]",
    L"[^\\s[ab]]", L"[\\w&&[^b]]",
    L"[# ]",       L"^",
    L"$",          L"\\b",
    L"\\b",        L"\\B",
    L"\\A",        L"\\z",
    L"\\G",        L"(?i)",
    L"(?x)",       L"(?-i)",
};
const std::vector<std::wstring> openers = { L"(",   L"(",    L"(?:",  L"(?:",  L"(?<n>", L"(?>", L"(?=",
                                            L"(?!", L"(?<=", L"(?<!", L"(?i:", L"(?m:",  L"(?x:" };
const std::vector<std::wstring> quantifiers = { L"?",   L"*",    L"+",    L"?",      L"*",    L"+",
                                                L"??",  L"*?",   L"+?",   L"?+",     L"*+",   L"++",
                                                L"{2}", L"{1,}", L"{,2}", L"{1,2}?", L"{2}?", L"{1,2}+" };
const std::wstring alphabet = L"aaaaabbbbsSkK1_   \t.]{#\néßK٣";

std::wstring randomPattern(random_input& random, int depth)
{
    std::wstring pattern;
    size_t alternatives = random.one_in(20) ? 7 : random.one_in(3) ? 2 : 1;
    for (size_t i = 0; i < alternatives; ++i)
    {
        pattern += i > 0 ? L"|" : L"";
        for (size_t items = random.one_in(20) ? 0 : 1 + random.below(3); items > 0; --items)
        {
            bool group = depth > 0 && random.one_in(3);
            pattern += group ? random.pick(openers) + randomPattern(random, depth - 1) + L")" : random.pick(atoms);
            pattern += random.one_in(3) ? random.pick(quantifiers) : L"";
        }
    }
    return pattern;
}

std::wstring randomText(random_input& random)
{
    std::wstring text(random.below(10), 0);
    for (wchar_t& c : text)
        c = random.pick(alphabet);
    return text;
}

// The index of the pattern, then the offsets of the match and of its groups.
std::vector<ptrdiff_t> describe(int index, usubstring subject, usubstring found, std::vector<usubstring> groups)
{
    if (index < 0)
        return {};
    std::vector<ptrdiff_t> numbers = { index, found.begin() - subject.begin(), found.end() - subject.begin() };
    for (usubstring group : groups)
        numbers.insert(numbers.end(), { group.begin() - subject.begin(), group.end() - subject.begin() });
    return numbers;
}

std::vector<ptrdiff_t> askLibrary(const std::vector<wregex>& patterns, usubstring range, usubstring subject)
{
    std::vector<ptrdiff_t> best;
    for (size_t index = 0; index < patterns.size(); ++index)
    {
        const wregex& regex = patterns[index];
        wcmatch match;
        if (!regex_search(range.begin(), range.end(), subject.begin(), subject.end(), match, regex))
            continue;
        std::vector<usubstring> groups;
        for (int group = 1; group < regex.mark_count(); ++group)
            groups.push_back(match.str(group));
        if (best.empty() || match.begin(0) - subject.begin() < best[1])
            best = describe(int(index), subject, match.str(0), groups);
    }
    return best;
}

std::wstring randomDirectPattern(random_input& random)
{
    for (;;)
        try
        {
            if (GrammarRegex pattern({ randomPattern(random, int(random.below(4))), 0 }); pattern.direct)
                return pattern.text;
        }
        catch (const regex_error&)
        {}
}

// An alternative that never matches keeps the library from its short cuts, by which it misses "\b.*a" in " a", and
// "(?<=b)\z" in "ab".
wregex reference(const std::wstring& pattern, unsigned int flags)
{
    return wregex(L"\\b\\B|" + pattern, flags);
}

void compareRandomPatterns(random_input& random)
{
    std::vector<std::wstring> texts(1 + random.below(2));
    std::vector<wregex> patterns, references;
    std::vector<RegexDefinition> definitions;
    std::wstring shown;
    for (std::wstring& pattern : texts)
    {
        unsigned int flags = random.one_in(2) ? ignore_empty_matches : 0;
        pattern = randomDirectPattern(random);
        patterns.emplace_back(pattern, flags);
        references.push_back(reference(pattern, flags));
        definitions.emplace_back(pattern, flags);
        shown += L"/" + pattern + L"/" + std::to_wstring(flags) + L" ";
    }

    MultiMatcher matcher(definitions);
    for (int i = 0; i < 40; ++i)
    {
        std::wstring text = randomText(random);
        size_t start = random.one_in(2) ? 0 : random.below(text.size() + 1);
        usubstring range = usubstring(text).substr(start), found;
        std::vector<usubstring> groups;
        int index = matcher.search(range, text, found, groups);
        // A search that was handed over to the library has taken its short cuts.
        ASSERT_THAT(describe(index, text, found, groups),
                    testing::AnyOf(askLibrary(references, range, text), askLibrary(patterns, range, text)))
            << toUtf8(shown) << "in \"" << toUtf8(text) << "\" from " << start;
    }
}
} // namespace

TEST(DirectPattern, AgreesWithTheLibrary)
{
    for (random_input random; random.has_time() && !HasFailure();)
        try
        {
            compareRandomPatterns(random);
        }
        catch (const regex_error&) // the library gave up, and there is nothing to compare with
        {}
}

TEST(DirectPattern, RunsPatternsAsGrammarsWriteThem)
{
    struct
    {
        const wchar_t* pattern;
        std::wstring_view text;
    } cases[] = {
        { LR"~((?x) ^\s* (?<kind> class | struct )      # a keyword (or its twin
                    \s+ (?<name> [[:alpha:]_] [[:alnum:]_]* )  # no [ here
                    (?: \s* (:) \s* (?<base> [\w.]+ ) )? )~",
          L"  struct Größe : a.b\n" },
        { LR"~((?x) (?<=^|[\s(,=]) / (?![*/\ ]) (?> [^/\\\[]+ | \\. | \[ [^\]]* \] )+ / [gim]* # flags)~",
          L"a / b(/[/]\\/é/gi, /x/)" },
        { LR"~(\b(?i:0x\h+(?:_\h+)*|(?:\d+\.\d*|\d++)(?:e[-+]?\d+)?)(?-i:[lu]{0,3})(?!\w))~", L"0XfF_a 1.5E-3u 7L ٣" },
        { LR"~((?ix) (end) \s* (?-x: if|sub) (?-i) [A-Z]? | rem\b .* )~", L"END  IFa endSubX REM rem x" },
        { LR"~(\G\s*(?<quote>["'])((?:[^"'\\]|\\.)*+)(["'])?)~", L"a = \"b\\\"c\" 'd" },
        { LR"~((?!\G)(?<=[;}\]])|$\n?)~", L"a; b]\n" },
        { LR"~([[:word:]&&[^[:digit:]_]][[:^space:]&&[^()\[\],]]*)~", L"1_é-x(y) z\u00A0w" },
        { LR"~([\x00-\x1F\x7F]+|[\p{Lu}\p{Lt}]\p{^Space}*\P{L})~", L"a\t\x7F Éa1b" },
    };
    for (auto& c : cases)
    {
        ASSERT_TRUE(GrammarRegex({ c.pattern, 0 }).direct) << toUtf8(c.pattern);
        MultiMatcher matcher({ { c.pattern, 0 } });
        const std::vector library = { wregex(c.pattern, 0) };
        bool matched = false;
        for (size_t start = 0; start <= c.text.size(); ++start)
        {
            usubstring range = c.text.substr(start), found;
            std::vector<usubstring> groups;
            int index = matcher.search(range, c.text, found, groups);
            matched |= index == 0;
            EXPECT_EQ(describe(index, c.text, found, groups), askLibrary(library, range, c.text))
                << toUtf8(c.pattern) << " from " << start;
        }
        EXPECT_TRUE(matched) << toUtf8(c.pattern);
    }
}

TEST(DirectPattern, LeavesLongWaysToTheLibrary)
{
    std::wstring text = std::wstring(1000, 'a') + L"b";
    for (const wchar_t* pattern : { L"(a)*b", L"(?:a|aa)*b", L"\\w*c|b" })
    {
        ASSERT_TRUE(GrammarRegex({ pattern, 0 }).direct);
        usubstring subject = text, found;
        std::vector<usubstring> groups;
        int index = MultiMatcher({ { pattern, 0 } }).search(subject, found, groups);
        EXPECT_EQ(index, 0);
        EXPECT_EQ(describe(index, subject, found, groups), askLibrary({ reference(pattern, 0) }, subject, subject));
    }
}
