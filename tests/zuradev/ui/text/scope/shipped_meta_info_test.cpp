#include "tests/support/grammar_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/ui/text/lexer/wregex.h"
#include "zuradev/ui/text/scope/meta_info.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

namespace
{

struct LineCase
{
    const wchar_t* line;
    const char* rules;
};

struct ShippedMetaInfo : testing::Test
{
    // The patterns that match from the start of the line.
    std::string rulesFor(const char* language, zevur::usubstring line)
    {
        const std::pair<const wchar_t*, const char*> rules[] = {
            { L"decreaseIndentPattern", "<" },        { L"increaseIndentPattern", ">" },
            { L"bracketIndentNextLinePattern", "1" }, { L"disableIndentNextLinePattern", "0" },
            { L"unIndentedLinePattern", "=" },        { L"cancelCompletion", "x" },
        };
        std::string marks;
        for (auto& [key, mark] : rules)
        {
            const boost::any* pattern = manager->metaInfo(key, scope(language));
            if (!pattern)
                continue;
            const oniguruma::wregex regex(fromUtf8(boost::any_cast<const_substring>(*pattern)), 0);
            oniguruma::wcmatch match;
            if (regex_search(line.begin(), line.end(), line.begin(), line.end(), match, regex) &&
                match.begin(0) == line.begin())
                marks += mark;
        }
        return marks;
    }

    // The stretches of the text, as its grammar lexes it, for which the setting is true.
    std::vector<std::string> flagged(const wchar_t* key, const char* grammar, const std::string& text)
    {
        std::vector<std::string> found;
        for (const auto& [run, names] : packages.runs(grammar, text))
            if (const boost::any* flag = manager->metaInfo(key, scope(names)); flag && boost::any_cast<bool>(*flag))
                found.push_back(run);
        return found;
    }

    grammar_fixture packages{ { "C++", "Python" } };
    Running<MetaInfoManager> manager;
    ScopeTable scope;
};

constexpr char c[] = "Packages/C++/C.tmLanguage";
constexpr char cpp[] = "Packages/C++/C++.tmLanguage";
constexpr char python[] = "Packages/Python/Python.tmLanguage";

} // namespace

TEST_F(ShippedMetaInfo, KnowsTheComments)
{
    EXPECT_THAT(packages.shown_errors(), testing::IsEmpty());
    for (const char* language : { "source.c", "source.c++" })
        EXPECT_THAT(manager->dictMetaInfo(L"shellVariables", scope(language)),
                    ElementsAre(Pair("TM_COMMENT_END_2", "*/"), Pair("TM_COMMENT_START", "// "),
                                Pair("TM_COMMENT_START_2", "/*")));
    EXPECT_THAT(manager->dictMetaInfo(L"shellVariables", scope("source.python")),
                ElementsAre(Pair("TM_COMMENT_START", "# ")));
}

TEST_F(ShippedMetaInfo, IndentsC)
{
    const LineCase cases[] = {
        { L"int f() { // why", ">" },
        { L"  if (c == '\"' && s == \"//\") { /* so */", ">" },
        { L"x = 1'000 / f(", ">" },
        { L"{", ">0" },
        { L"} else {", "<>" },
        { L"});", "<" },
        { L"case A::b: return 1;", "<>" },
        { L"public:", "<>" },
        { L"// if (a) {", "" },
        { L"f(); // {", "" },
        { L"int a[] = { 1 };", "" },
        { L"default_value = a ? b : c;", "" },
        { L"else if (f(a, \")\")) // why", "1" },
        { L"if constexpr (a)", "1" },
        { L"} else", "<1x" },
        { L"if (f(a)", "" },
        { L"if (a) f(b)", "" },
        { L"} while (a);", "<" },
        { L"#endif", "=x" },
        { L" */", "=" },
        { L"*p = 1;", "" },
    };
    for (const char* language : { "source.c", "source.c++" })
        for (auto& c : cases)
            EXPECT_EQ(rulesFor(language, c.line), c.rules) << toUtf8(c.line);
    EXPECT_EQ(rulesFor("source.c", L"if (" + std::wstring(200, '(') + std::wstring(5000, '"')), "");
}

TEST_F(ShippedMetaInfo, IndentsPython)
{
    const LineCase cases[] = {
        { L"def f(a='#'):  # why", ">" },
        { L") -> int:", "<>" },
        { L"x = [", ">" },
        { L"    except (A, B) as e:", "<>" },
        { L"else:", "<>" },
        { L"    else 2", "" },
        { L"x = 1  # note:", "" },
        { L"x = 'a:", "" },
        { L"exceptions = a[1:]", "" },
        { L"    pass", "x" },
    };
    for (auto& c : cases)
        EXPECT_EQ(rulesFor("source.python", c.line), c.rules) << toUtf8(c.line);
}

TEST_F(ShippedMetaInfo, FitsTheScopesOfTheGrammars)
{
    EXPECT_THAT(flagged(L"showInSymbolList", c, "struct s { int a; };\nint f(struct s* p) { return g(p); }\n"),
                ElementsAre("s", "f"));
    EXPECT_THAT(flagged(L"showInSymbolList", cpp, "namespace n {\nclass A : B {};\nvoid A::f() { g(); }\n}\n"),
                ElementsAre("n", "A", "A::f"));
    EXPECT_THAT(flagged(L"showInSymbolList", python, "@d\nclass A(B):\n    def f(self):\n        g()\n"),
                ElementsAre("A", "f"));

    EXPECT_THAT(flagged(L"preserveIndent", cpp, "a; /*\n b\n*/ // c\n"), ElementsAre("/*", "\n b\n", "*/"));
    EXPECT_THAT(flagged(L"preserveIndent", python, "a = '''\n b\n'''\n"), ElementsAre("'''", "\n b\n", "'''"));
}
