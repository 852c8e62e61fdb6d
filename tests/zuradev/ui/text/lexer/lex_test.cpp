#include "zuradev/ui/text/lexer/lex.h"

#include "tests/support/grammar_fixture.h"
#include "tests/support/log_capture.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

#include <gmock/gmock.h>

extern "C" size_t __sanitizer_get_current_allocated_bytes();

using namespace grammar_xml;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using Runs = std::vector<scoped_text>;

namespace
{
class Lex : public testing::Test
{
protected:
    // A grammar of the scope "s".
    std::string add(const xml& rules, const xml& more = {})
    {
        return grammars.add_grammar("G" + std::to_string(++count), grammar("s", rules, more));
    }

    struct Case
    {
        const char* what;
        xml rules;
        const char* text;
        Runs expected;
        xml more;
    };
    void expectRuns(const std::vector<Case>& cases)
    {
        for (const Case& c : cases)
            EXPECT_EQ(grammars.runs(add(c.rules, c.more), c.text), c.expected) << c.what;
        EXPECT_THAT(grammars.shown_errors(), testing::IsEmpty());
    }

    grammar_fixture grammars;
    int count = 0;
};

const xml endLast = key("applyEndPatternLast", "<integer>1</integer>");
} // namespace

TEST_F(Lex, CutsTokensAtSeparators)
{
    std::string path = add(match("q", ""));
    struct
    {
        const char* text;
        const char* expected;
    } cases[] = {
        { "foo  bar\n", "foo  |bar|\n|" },
        { "  a.b-(c)<[d]>", "  |a|.|b|-|(|c|)|<|[|d|]|>|" },
        { "\t\tx\ty \t\n\n", "\t\t|x|\t|y |\t|\n|\n|" },
        { "a,b;{é}\r\n", "a,b;{é}\r|\n|" },
        { ". x", ".| |x|" },
        { "aqq b", "a|q|q| |b|" }, // matches are not joined, even with equal scopes
    };
    for (auto& c : cases)
    {
        std::string cut;
        for (const scoped_text& token : grammars.tokens(path, c.text))
            cut += token.first + "|";
        EXPECT_EQ(cut, c.expected);
    }
}

TEST_F(Lex, OpensAndClosesContexts)
{
    expectRuns({
        { "names, content names and inner rules",
          match("if", "kw") + range("\"", "\"", "str", text("contentName", "in") + patterns(match("\\\\.", "esc"))),
          "if \"if\\\"\n\"if",
          { { "if", "s kw" },
            { " ", "s" },
            { "\"", "s str" },
            { "if", "s str in" },
            { "\\\"", "s str in esc" },
            { "\n", "s str in" },
            { "\"", "s str" },
            { "if", "s kw" } } },
        { "the end comes first",
          range("<", ">", "r", patterns(match(">>", "shift"))),
          "<>>",
          { { "<>", "s r" }, { ">", "s" } } },
        { "unless it is applied last",
          range("<", ">", "r", patterns(match(">>", "shift")) + endLast),
          "<>>>a",
          { { "<", "s r" }, { ">>", "s r shift" }, { ">", "s r" }, { "a", "s" } } },
        { "empty matches open and close, but never name",
          match("x*", "x") + range("(?=a)", "(?=c)", "r"),
          "_abcx",
          { { "_", "s" }, { "ab", "s r" }, { "c", "s" }, { "x", "s x" } } },
        { "an end at the end of the line", range("#", "$", "c"), "#a\nb", { { "#a", "s c" }, { "\nb", "s" } } },
        { "\\G holds where the context began",
          range("<", ">", "r", patterns(match("\\G\\w", "first"))),
          "<-a>\n<a->",
          { { "<-a>", "s r" }, { "\n", "s" }, { "<", "s r" }, { "a", "s r first" }, { "->", "s r" } } },
        { "match wins over the other keys of a rule",
          dict(text("begin", "a") + text("match", "b") + text("name", "m")),
          "ab",
          { { "a", "s" }, { "b", "s m" } } },
    });
}

TEST_F(Lex, NamesCaptures)
{
    expectRuns({
        { "nested, with the whole match",
          match("(a(b)c)d(e)", "m", captures({ { 0, "all" }, { 1, "outer" }, { 2, "inner" } })),
          "abcde",
          { { "a", "s m all outer" }, { "b", "s m all outer inner" }, { "c", "s m all outer" }, { "de", "s m all" } } },
        { "groups that are absent or empty",
          match("(x)?(a)(y?)(b)", "", captures({ { 1, "x" }, { 2, "a" }, { 3, "y" }, { 4, "b" } })),
          "_ab",
          { { "_", "s" }, { "a", "s a" }, { "b", "s b" } } },
        { "groups outside the match",
          match("(?<=(a))b(?=(cd))c(?=(d))", "m", captures({ { 1, "before" }, { 2, "across" }, { 3, "after" } })),
          "abcd",
          { { "a", "s" }, { "b", "s m" }, { "c", "s m across" }, { "d", "s" } } },
        { "a group to the left of an earlier one",
          match("(?:(a)|(b))+", "m", captures({ { 1, "a" }, { 2, "b" } })),
          "ba",
          { { "b", "s m" }, { "a", "s m a" } } },
        { "beginCaptures replace captures, and cut their list",
          range("(<)(<)", "(>)(>)", "r",
                text("contentName", "in") + captures({ { 1, "a" }, { 2, "b" } }) +
                    captures({ { 1, "c" } }, "beginCaptures")),
          "<<x>>",
          { { "<", "s r c" }, { "<", "s r" }, { "x", "s r in" }, { ">", "s r a" }, { ">", "s r b" } } },
    });
}

TEST_F(Lex, NamesNoMoreThan32GroupsInsideEachOther)
{
    std::string pattern = std::string(40, '(') + "a" + std::string(40, ')') + "(b)";
    xml rule = match(pattern, "", captures({ { 32, "last" }, { 33, "deeper" }, { 41, "b" } }));
    EXPECT_EQ(grammars.runs(add(rule), "ab"), (Runs{ { "a", "s last" }, { "b", "s b" } }));
}

TEST_F(Lex, EndsWithBackReferences)
{
    expectRuns({
        { "each delimiter ends its own text, and is taken literally",
          range("<<(\\S+)", "^\\1$", "doc"),
          "<<a.\nab\na.\n<<ab\na.\nab\n",
          { { "<<a.\nab\na.", "s doc" }, { "\n", "s" }, { "<<ab\na.\nab", "s doc" }, { "\n", "s" } } },
        { "applied last, with inner rules and a group that is not there",
          range("(\\d)(x)?", "\\2\\1\\7", "r", patterns(match("11", "pair")) + endLast),
          "1 11 1.",
          { { "1 ", "s r" }, { "11", "s r pair" }, { " 1", "s r" }, { ".", "s" } } },
        { "an octal escape is none", range("<", "\\076", "r"), "<a>b", { { "<a>", "s r" }, { "b", "s" } } },
    });
}

TEST_F(Lex, ResolvesIncludes)
{
    grammars.add_grammar("Other", grammar("other",
                                          include("#word") + range("\\[", "\\]", "self", patterns(include("$self"))) +
                                              range("\\{", "\\}", "base", patterns(include("$base"))),
                                          repository(key("word", match("[a-z]", "theirs")))));
    expectRuns({
        { "entries that include entries and themselves",
          include("#all"),
          "(a(a))",
          { { "(", "s p" }, { "a", "s p a" }, { "(", "s p p" }, { "a", "s p p a" }, { ")", "s p p" }, { ")", "s p" } },
          repository(key("all", dict(patterns(include("#alias") + include("#parens")))) + key("alias", include("#a")) +
                     key("a", match("a", "a")) + key("parens", range("\\(", "\\)", "p", patterns(include("#all"))))) },
        { "another grammar has its own entries and its own $self, but our $base",
          include("#word") + include("other") + include("source.unknown"),
          "ab[a]{a}",
          { { "a", "s ours" },
            { "b", "s theirs" },
            { "[", "s self" },
            { "a", "s self theirs" },
            { "]", "s self" },
            { "{", "s base" },
            { "a", "s base ours" },
            { "}", "s base" } },
          repository(key("word", match("a", "ours"))) },
        { "one entry of another grammar",
          include("other") + range("<", ">", "r", patterns(include("other#word"))),
          "<a[>",
          { { "<", "s r" }, { "a", "s r theirs" }, { "[>", "s r" } } },
    });
}

TEST_F(Lex, SkipsRulesThatSayNothing)
{
    std::string path = add(dict("") + include("#nosuchrule") + match("a", "a"));
    log_capture log;
    EXPECT_EQ(grammars.runs(path, "a"), (Runs{ { "a", "s a" } }));
    EXPECT_THAT(log.lines(), ElementsAre(HasSubstr("Unexpected rule type"), "Unknown include #nosuchrule"));
}

TEST_F(Lex, EqualStacksOfContextsAreOneState)
{
    xml parens = include("#parens");
    SP<NewSyntax> syntax = grammars.syntax(add(parens + range("<(\\w)", "\\1>", "tag"),
                                               repository(key("parens", range("\\(", "\\)", "p", patterns(parens))))));
    LexerState* initial = syntax->lexer->initialState();
    std::vector<TokenInfo> tokens;
    auto after = [&](const std::wstring& line) { return lex(initial, line, tokens); };

    EXPECT_EQ(after(L""), initial);
    EXPECT_TRUE(tokens.empty());
    EXPECT_EQ(after(L"(a)\n"), initial);
    EXPECT_EQ(after(L"(()(\n"), lex(after(L"("), L"(", tokens));
    EXPECT_NE(after(L"(("), after(L"("));
    EXPECT_EQ(after(L"<a"), after(L"x <a y"));
    EXPECT_NE(after(L"<a"), after(L"<b"));

    EXPECT_EQ(after(std::wstring(257, '('))->ancestors, 257);
    EXPECT_EQ(after(std::wstring(300, '('))->ancestors, 257);

    LexerState* inside = after(L"(");
    tokens.clear();
    lex(inside, L"a) b", tokens);
    for (const TokenInfo& token : tokens)
        EXPECT_EQ(token.state, inside);
}

TEST_F(Lex, NestedRangesWithBackReferencesTakeMemoryInProportion)
{
    std::string path = add(range("<(\\w+)([^>]*)>", "</\\1>", "tag", patterns(include("$self"))));
    LexerState* initial = grammars.syntax(path)->lexer->initialState();
    std::vector<TokenInfo> tokens;
    EXPECT_EQ(lex(initial, L"<a id=1>", tokens), lex(initial, L"<a id=2>", tokens)) << "the same end pattern";

    // Each tag opens one that is new. What a pair costs must not depend on how many there have been.
    int tags = 0;
    auto bytesForPairs = [&](int count) {
        size_t before = __sanitizer_get_current_allocated_bytes();
        for (; count > 0; --count, tokens.clear())
        {
            std::wstring name = std::to_wstring(++tags);
            lex(initial, L"<a" + name + L"><b" + name + L">", tokens);
        }
        return __sanitizer_get_current_allocated_bytes() - before;
    };
    size_t first = bytesForPairs(1000);
    EXPECT_LT(bytesForPairs(1000), first * 5 / 4);
}

TEST_F(Lex, ReportsOnceWhatGoesWrongInEveryLine)
{
    struct
    {
        xml rules;
        const char* message;
    } cases[] = {
        { range("(?=a)", "(?=a)", ""), "empty text for ever" },
        { range("", "never", "", patterns(include("$self"))), "empty text for ever" },
        { range("(?=(a))", "(\\1", "broken"), "end pattern with unmatched parenthesis" },
        { match("(a|aa)+$", "runaway"), "error in regex: " },
        { match("(a*)*\\1$(?<!!)", "runaway"), "error in regex: " },
    };
    std::string text;
    for (int line = 0; line < 300; ++line)
        text += std::string(60, 'a') + "!" + (line < 299 ? "\n" : "");

    for (auto& c : cases)
    {
        std::string path = add(c.rules);
        log_capture log;
        EXPECT_EQ(grammars.runs(path, text), (Runs{ { text, "s" } })) << c.rules;
        EXPECT_THAT(log.lines(), testing::Contains(AllOf(HasSubstr(c.message), HasSubstr(path)))) << c.rules;
        EXPECT_LE(log.lines().size(), 2u);
    }
}

TEST_F(Lex, MatchesOnlyTheBeginningOfAVeryLongLine)
{
    std::string path = add(match("k", "kw") + range("#", "$", "comment") + range("\"", "\"|(?<=\n)", "str"));
    std::string filler(maxLexedLineLength - 1, 'x');
    std::string rest = "k" + std::string(10'000'000, 'x') + "\n";
    log_capture log;

    // Not EXPECT_EQ, which would print all of it.
    EXPECT_TRUE(grammars.runs(path, filler + "k" + rest) == (Runs{ { filler, "s" }, { "k", "s kw" }, { rest, "s" } }));
    EXPECT_TRUE(grammars.runs(path, "#" + filler + "kk\nk") ==
                (Runs{ { "#" + filler + "kk\n", "s comment" }, { "k", "s kw" } }));
    EXPECT_TRUE(grammars.runs(path, "\"" + filler + "kk\nk") ==
                (Runs{ { "\"" + filler + "kk\n", "s str" }, { "k", "s kw" } }));
    EXPECT_THAT(log.lines(), ElementsAre(AllOf(HasSubstr("too long"), HasSubstr(path))));
}
