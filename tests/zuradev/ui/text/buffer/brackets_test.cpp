#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/brackets.h"
#include "zuradev/ui/text/buffer/elements.h"
#include "zuradev/ui/text/token/scope_extents.h"

using namespace grammar_xml;

namespace
{

constexpr unsigned allBrackets = Parentheses | SquareBrackets | Braces | AngleBrackets;

struct Brackets : BufferTest
{
    // Answers where the "|" stood.
    int64_t startWithCaret(std::wstring text, const std::wstring& syntax)
    {
        const size_t position = text.find('|');
        start(text.erase(position, 1));
        buffer->storage().syntax(syntax);
        return int64_t(position);
    }

    std::wstring addGrammar(const std::string& scope, const xml& rules)
    {
        return fromUtf8(services.add_grammar(scope, grammar(scope, rules)));
    }

    const xml tagRules = match("<", "punctuation.definition.tag.begin") + match(">", "punctuation.definition.tag.end");
};

} // namespace

TEST_F(Brackets, FindsTheInnermostPairOutsideStrings)
{
    const std::wstring code = addGrammar("source.x", range("'", "'", "string"));
    struct
    {
        const wchar_t *text, *pair;
        unsigned mask = allBrackets;
        int distance = 100;
    } cases[] = {
        { L"|(a[b])", L"(a[b])" },
        { L"(a[b])|", L"(a[b])" },
        { L"(a|[b])", L"[b]" },
        { L"(|a[b])", L"(a[b])" },
        { L"(a)|(b)", L"(b)" },
        { L"{(a[|b])}", L"(a[b])", Parentheses },
        { L"(')' | '(')", L"(')'  '(')" },
        { L"(a|b]", L"" },
        { L"(ab|cd)", L"(abcd)", allBrackets, 3 },
        { L"(ab|cd)", L"", allBrackets, 2 },
        { L"|", L"" },
    };
    for (auto& c : cases)
    {
        const int64_t position = startWithCaret(c.text, code);
        EXPECT_EQ(buffer->substr(buffer->extractBrackets(position, c.mask, c.distance)), c.pair) << toUtf8(c.text);
    }
}

TEST_F(Brackets, AnotherGrammarIsJudgedAfresh)
{
    startWithCaret(L"|(')')", addGrammar("source.x", range("'", "'", "string")));
    EXPECT_EQ(buffer->extractBrackets(0, allBrackets, 9), SelectionRegion(0, 5));
    buffer->storage().syntax(addGrammar("source.y", range("'", "'", "entity")));
    EXPECT_EQ(buffer->extractBrackets(0, allBrackets, 9), SelectionRegion(0, 3));
}

TEST_F(Brackets, CountsThoseThatAreLeftOver)
{
    struct
    {
        const wchar_t* text;
        int depth;
        int64_t where;
    } cases[] = { { L")a(", 0, -1 }, { L"))(", -1, 1 }, { L"(a)[(b)", 1, 3 }, { L"{", 0, -1 } };
    for (auto& c : cases)
    {
        start(c.text);
        int64_t where = -1;
        EXPECT_EQ(buffer->countBrackets({ 0, 99 }, Parentheses | SquareBrackets, &where), c.depth) << toUtf8(c.text);
        EXPECT_EQ(where, c.where) << toUtf8(c.text);
    }
}

TEST_F(Brackets, FindsTheTagsOfTheEnclosingElement)
{
    const std::wstring html = addGrammar("text.html", tagRules), xml = addGrammar("text.xml", tagRules);
    struct
    {
        const wchar_t* text;
        const std::wstring& syntax;
        const wchar_t* tags;
        bool ignoreTagAtPosition = false;
    } cases[] = {
        { L"<a x='1'><b>1</b> | <a>2</a></a>", xml, L"<a x='1'></a>" },
        { L"<p><br><img src=x> | <i /></ p>", html, L"<p></ p>" },
        { L"<p><br> | </p>", xml, L"" },
        { L"<a><div>x</d|iv></a>", html, L"<div></div>" },
        { L"<a><di|v>x</div></a>", html, L"<div></div>" },
        { L"<a><div>x</d|iv></a>", html, L"<a></a>", true },
        { L"|<a>x</a>", xml, L"<a></a>" },
        { L"<a> | </b></a>", xml, L"" },
        { L"x</|>", xml, L"" },
    };
    for (auto& c : cases)
    {
        const int64_t position = startWithCaret(c.text, c.syntax);
        tag_data open, close;
        const bool found = buffer->extractTag(position, 0, &open, &close, c.ignoreTagAtPosition);
        EXPECT_EQ(found ? buffer->substr(open.region) + buffer->substr(close.region) : L"", c.tags) << toUtf8(c.text);
    }

    tag_data tag;
    const int64_t position = startWithCaret(L"te|xt <name x/>", xml);
    ASSERT_TRUE(buffer->findTag(position, true, &tag));
    EXPECT_EQ(buffer->substr(tag.name), L"name");
    EXPECT_TRUE(tag.selfClosing);
}

// Those that remember what they have read, asked from place to place, and those that read afresh for each.
TEST_F(Brackets, AnswerForManyPlacesAsForOne)
{
    constexpr const wchar_t* pieces[] = { L"(",    L")",   L"[",    L"]",    L"'",  L"<a>",
                                          L"</a>", L"<b>", L"</b>", L"<c/>", L"x ", L"\n" };
    random_input random(9);
    do
    {
        std::wstring text;
        while (text.size() < 20'000)
            text += random.one_in(400) ? std::wstring(3000, L'-') : random.pick(pieces);
        start(text);
        buffer->storage().syntax(addGrammar("text.html", tagRules + range("'", "'", "string")));

        BracketPairs pairs(buffer->storage(), Parentheses | SquareBrackets);
        Elements elements(buffer->storage());
        ScopeExtents scopes(buffer->storage());
        int64_t position = int64_t(random.below(text.size()));
        for (int i = 0; i < 200; ++i, position = (position + int64_t(random.below(300))) % buffer->size())
        {
            ASSERT_EQ(pairs.around(position, 1 << 30),
                      buffer->extractBrackets(position, Parentheses | SquareBrackets, 1 << 30));
            tag_data tags[4];
            ASSERT_EQ(elements.around(position, 0, &tags[0], &tags[1], false),
                      buffer->extractTag(position, 0, &tags[2], &tags[3], false));
            ASSERT_EQ(tags[0].region, tags[2].region) << position;
            ASSERT_EQ(tags[1].region, tags[3].region) << position;
            ASSERT_EQ(scopes.around(position, true), buffer->extractScope(position, true));
        }
    } while (random.has_time());
}
