#include "zuradev/ui/text/snippet/snippet_expansion.h"

#include "tests/support/log_capture.h"
#include "tests/support/random_input.h"
#include "zuradev/core/wide_string.h"

#include <gmock/gmock.h>

namespace
{

// The text, then each field's regions with its transformed ones in brackets: "xy 0-1[1-2] 2-2".
std::string describe(const std::string& body)
{
    ExpandedSnippet snippet;
    if (!expandSnippet(fromUtf8(body), { { L"SET", L"a\na" }, { L"7", L"seven" } }, snippet))
        return "does not parse";
    const auto range = [&](OffsetPair ends) {
        return std::to_string(snippet.offsets.at(ends.first)) + "-" + std::to_string(snippet.offsets.at(ends.second));
    };
    std::string text = toUtf8(snippet.text);
    for (const SnippetField& field : snippet.fields)
    {
        for (const OffsetPair& region : field.regions)
            text += (&region == field.regions.data() ? " " : ",") + range(region);
        for (const ReplacedRegion& occurrence : field.transformed)
        {
            EXPECT_EQ(occurrence.source, field.regions.front());
            text += "[" + range(occurrence.target) + "]";
        }
    }
    return text;
}

std::string repeated(int count, const std::function<std::string(int)>& piece)
{
    std::string text;
    for (int i = 0; i < count; ++i)
        text += piece(i);
    return text;
}

TEST(SnippetExpansion, PlacesFields)
{
    const std::pair<const char*, const char*> cases[] = {
        { "", " 0-0" },
        { "a${1:b}c$1", "abcb 1-2,3-4 4-4" },
        { "$0a${10:b}${2:c}", "abc 2-3 1-2 0-0" },
        { "$1a${1", "a 0-0,1-1 1-1" },
        { "${1:a}}{", "a}{ 0-1 3-3" },
        { "$1 ${1:a} ${1:b}", "a a a 0-1,2-3,4-5 5-5" },
        { "${1:x ${2:y}} ${2:z}", "x y y 0-3 2-3,4-5 5-5" },
        { "${1:a}${1:${2:b}}$2", "aab 0-1,1-2 2-3 3-3" },
        { "${01:a}$1", "a 0-1,1-1 1-1" },
        { "${1:a$1}", "aa 2-2,1-2,0-2 2-2" },
        { "${99999999999:a}${1:b}", "ab 1-2 0-1 2-2" },
        { "${1/x/y/}${1:x}", "yx 1-2[0-1] 2-2" },
        { "${1/a/b/:xa}", "xb 2-2" },
        { "${UNSET:a $1 b}", "a  b 2-2 4-4" },
        { "${7:a}", "seven 5-5" },
    };
    for (const auto& [body, expected] : cases)
        EXPECT_EQ(describe(body), expected) << body;
}

TEST(SnippetExpansion, FillsInVariables)
{
    const std::pair<const char*, const char*> cases[] = {
        { R"(a\$b\\c\d\{\}\)", R"(a$b\c\d{}\)" },
        { "$FILE_1.txt ${FILE_1}s", "é/a.txt é/as" },
        { "[$UNSET][${UNSET:d}][${EMPTY:d}]", "[][d][]" },
        { "${UNSET/^$/none/} ${UNSET/a/b/:xa}", "none xa" },
        { R"(${FILE_1/(.*)\/(a)/\u$2\/$1/})", "A/é" },
        { "${LINES/a/b/} ${LINES/A/b/gi} ${LINES/^a/b/g} ${LINES/^a/b/gm}", "b\na b\nb b\na b\nb" },
        { "${LINES/(a)|(\\n)/(?1:y:n)/g}", "yny" },
        { "s/a$//", "" },
    };
    const std::map<std::string, std::string> variables = { { "FILE_1", "é/a" }, { "EMPTY", "" }, { "LINES", "a\na" } };
    for (const auto& [body, expected] : cases)
        EXPECT_EQ(simpleExpandSnippet(body, variables), expected) << body;
    EXPECT_EQ(expandVariablesOrKeep("s/a$//", variables), "s/a$//");
    EXPECT_EQ(expandVariablesOrKeep("$EMPTY", variables), "");
}

TEST(SnippetExpansion, NamesWhatIsWrong)
{
    const auto doubling = [](int i) {
        return "${" + std::to_string(i + 1) + ":x$" + std::to_string(i) + "$" + std::to_string(i) + "}";
    };
    const std::pair<std::string, std::string> cases[] = {
        { "$ x", "Empty key" },
        { "a$", "Empty key" },
        { "${}", "Empty key" },
        { "${:x}", "Empty key" },
        { "${1:abc", "Missing brace" },
        { "${1:${2", "Missing brace" },
        { "${1/a/b", "Malformed regex" },
        { "${1/a/b\\/}", "Malformed regex" },
        { "${1/a/b/g", "Malformed regex" },
        { repeated(100'000, [](int) { return "${1:"; }), "Too complex" },
        { repeated(60, doubling), "Too complex" },
    };
    for (const auto& [body, message] : cases)
    {
        SnippetNode root;
        EXPECT_EQ(parseErrorMessages[parseContents(fromUtf8(body), root)], message) << body.substr(0, 20);
    }
}

TEST(SnippetExpansion, LeavesTextAloneWhenAPatternFails)
{
    log_capture log;
    EXPECT_EQ(describe("${SET/(/x/}${1/(/x/}$1"), "a\na 3-3 3-3");
    const std::string letters(60, 'a');
    EXPECT_EQ(simpleExpandSnippet("${A/(a*)*\\1b/x/}", { { "A", letters } }), letters);
    EXPECT_THAT(log.lines(), testing::AllOf(testing::SizeIs(3), testing::Each(testing::HasSubstr("regex error: "))));
}

TEST(SnippetExpansion, KeepsOffsetsInOrderForAnyBody)
{
    const char* pieces[] = {
        "$", "${", "}", "}", "1", "2", "0", "A", ":", "/", "\\", "x", "${1:", "${2:", "$1", "/x/y/"
    };
    for (random_input random(0.5); random.has_time();)
    {
        const std::string body = repeated(int(random.below(12)), [&](int) { return random.pick(pieces); });
        ExpandedSnippet snippet;
        if (!expandSnippet(fromUtf8(body), {}, snippet))
            continue;
        ASSERT_TRUE(std::ranges::is_sorted(snippet.offsets)) << body;
        ASSERT_LE(snippet.offsets.back(), std::ssize(snippet.text)) << body;
        ASSERT_FALSE(snippet.fields.back().regions.empty()) << body;
    }
}

} // namespace
