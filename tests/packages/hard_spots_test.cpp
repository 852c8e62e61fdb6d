// The places at which a grammar is apt to lose its way. In a case, «selector|text» says that every character of the
// text fits that scope selector; nothing is said about the rest, but that no context is left open at the end.
#include "tests/support/grammar_fixture.h"
#include "tests/support/log_capture.h"
#include "zuradev/ui/text/scope/scope_selector.h"

#include <gmock/gmock.h>

namespace
{

struct claim
{
    std::string selector;
    size_t begin, end;
};

// Answers the text without its marks.
std::string read_claims(std::string_view marked, std::vector<claim>& claims)
{
    constexpr std::string_view opening = "«", closing = "»";
    std::string source;
    for (size_t mark; (mark = marked.find(opening)) != marked.npos;)
    {
        const size_t selector = mark + opening.size(), bar = marked.find('|', mark), end = marked.find(closing, bar);
        source += marked.substr(0, mark);
        const size_t begin = source.size();
        source += marked.substr(bar + 1, end - bar - 1);
        claims.push_back({ std::string(marked.substr(selector, bar - selector)), begin, source.size() });
        marked.remove_prefix(end + closing.size());
    }
    return source.append(marked);
}

std::string repeated(std::string_view text, size_t count)
{
    std::string result;
    while (count-- > 0)
        result += text;
    return result;
}

class HardSpots : public testing::Test
{
protected:
    ~HardSpots() override
    {
        EXPECT_THAT(grammars.shown_errors(), testing::IsEmpty());
        EXPECT_THAT(log.text(), testing::Not(testing::ContainsRegex("Unknown include|error in regex|for ever")));
    }

    static std::string path_of(const std::string& language)
    {
        return "Packages/" + (language == "C" ? "C++" : language) + "/" + language + ".tmLanguage";
    }

    void expect(const std::string& language, std::initializer_list<std::string> cases)
    {
        for (const std::string& marked : cases)
        {
            std::vector<claim> claims;
            const std::string source = read_claims(marked, claims) + "\n\n;\n\n";
            std::vector<std::string> scopes; // of each byte
            for (const auto& [text, scope] : grammars.runs(path_of(language), source))
                scopes.insert(scopes.end(), text.size(), scope);

            for (const claim& c : claims)
                for (size_t at = c.begin; at < c.end; ++at)
                    ASSERT_TRUE(match_selector(c.selector, scopes[at]))
                        << c.selector << " against " << scopes[at] << " at " << source.substr(at, 40);
            EXPECT_THAT(scopes.back(), testing::Not(testing::HasSubstr(" "))) << source.substr(0, 200);
        }
    }

    log_capture log;
    grammar_fixture grammars{ package_fixture::all_shipped() };
};

} // namespace

// clang-format off
TEST_F(HardSpots, ClassHeadsAndTypedefs)
{
    expect("C++", {
        "template<class T> struct «entity.name.type|A»<T,\n  int> { void «entity.name.function|f»(); };",
        "template<class T> struct «entity.name.type|D<T>::E» : F { void «entity.name.function|f»(); };",
        "class «entity.name.type|Foo» U_FINAL : public C { void «entity.name.function|f»(); };",
        "class API «entity.name.type|UTF» U_FINAL { void «entity.name.function|f»(); };",
        "struct «source - entity|stat ST»; struct «source - entity|A»<T>* p;",
        "explicit «entity.name.function|operator bool»() const; «entity.name.function|operator std::vector<int>&»();",
        "typedef «source - entity|std::map<a, b>» «entity.name.type|m»; typedef R (C::*«entity.name.type|p»)() «storage|const»;",
    });
    for (const char* language : { "C", "C++" })
        expect(language, {
            "typedef struct { int «source - entity|x»; } «entity.name.type|point_t», *«entity.name.type|point_p»;",
            "typedef «source - entity|r_t» (*«entity.name.type|callback»)(int «variable.parameter|a», int);",
            "typedef r_t «entity.name.type|handler»(«source - entity|event» *e); typedef int «entity.name.type|row»[N];",
        });
}

TEST_F(HardSpots, JavaScript)
{
    expect("JavaScript", {
        "a «keyword.operator|/» b «keyword.operator|/» c; f(x)«keyword.operator|/»2; i++ «keyword.operator|/» n[0] «keyword.operator|/=» 2",
        R"(x = «string.regexp|/[/'"]\/`/g».«variable.function|test»(s); return «string.regexp|/'/»; if (a) «string.regexp|/"/».test(b))",
        "`a${ «source.js.embedded|{ b: `}` }» }«string - source.js.embedded|\n\\` \\${ //»`",
        "«string.quoted|'open\n»«keyword.control|if» (a.«source - keyword|if» || «source - keyword|$if») «string|'a\\\nb'»",
        "class «entity.name.type|A» extends «entity.other|B» {\n static async «entity.name.function|f»(«variable.parameter|a» = «variable.function|g»(1)) {\n"
        "  «keyword.control|while» (a) {\n  «variable.function|run»(function () {",
        "const «entity.name.function|f» = async (a) => a, «source - entity|b» = (1 + 2), «source - constant|c1» = «constant.numeric|1_0.5e-3»",
    });
}

TEST_F(HardSpots, Html)
{
    expect("HTML", {
        "«meta.tag punctuation.definition.tag.begin|<»br«meta.tag - punctuation|/»«meta.tag punctuation.definition.tag.end|>»"
        "«punctuation.definition.tag.begin|</»p> «text - meta.tag|a < b > c» «constant.character|&amp;»",
        "«meta.tag - punctuation.definition.tag.begin - punctuation.definition.tag.end|<!DOCTYPE html>»«comment|<!-- <a> -->»",
        "<a b=«string|\"'>\n\"» «entity.other.attribute-name|c» d=«string|e/f»>«text - meta.tag|it's»",
        "<a href=\"x\" «punctuation.definition.tag.begin|<»b>«text - meta.tag|text»",
        // The end tag ends a script or a style, whatever is open in it.
        "<script>«source.js comment|// it's »«meta.tag - source|</script>»<script>«comment|/* a\n»«meta.tag - source|</SCRIPT>»",
        "<script>f(`${ {«meta.tag - source|</script>»<style>a { «support.type|top»: «comment|/* »«meta.tag - source|</style>»",
        "<script src=a></script><script/>«text - source|if»<script type='text/template'>«meta.tag - source|<p>»</script>",
        "<script\n type=module>«keyword|if»</script><textarea>«text - meta.tag|<p>»</textarea>",
    });
}

TEST_F(HardSpots, Php)
{
    expect("PHP", {
        "<a href=\"<?php «source.php keyword|echo» $a[«source.php string|\">\"»] «punctuation.section - punctuation.definition|?>»«string - source|x\"» "
        "<?= «source.php variable|$b» ?>>«text - meta.tag|c»",
        "<?php if ($a) { «comment|// b »?>«meta.tag - source|<p>»<?php } «string|'?>'» «comment|/* ?> */» ?>",
        "<?php $a = <<<END\n«string|' ENDING »{«variable|$b»['c']}\n  END«source.php - string|;» <<<'END'\n«string - variable|$a\n»END; ?>",
        "<?php function «entity.name.function|list»() { $a->«source - keyword - storage|class»; «keyword|RETURN»; } ?>",
        "<script>f('<?= «source.php variable|$a» ?>')</script><style>a { top: <?= «source.php variable|$a» ?> }</style>",
    });
}

TEST_F(HardSpots, Css)
{
    expect("CSS", {
        "«entity.name.tag|a»:hover, «entity.other.attribute-name|#fff» { «support.type.property-name|color»: «constant|#fff»; «variable|--x»: «constant.numeric|-1.5em» }",
        "@media («support.type|min-width»: 1px) {\n «meta.selector|a:link,»\n b { top: 0; «entity.name.tag|i»:focus { top: 0 } } }",
        "a { background: url(«string|data:a;b,'/*»); content: «string|\"}\"»; «support.type|top»: 0 }",
    });
}

TEST_F(HardSpots, Json)
{
    expect("JSON", {
        R"({ «meta.mapping.key|"a\""»: [«string - meta.mapping.key|"//"», «constant.numeric|-1.5e3», «constant.language|null»] «comment|/* " */» })",
        "[«string|\"a»«invalid|\\q»\n«constant.language|true»] «comment|// ]»",
    });
}

TEST_F(HardSpots, Xml)
{
    expect("XML", {
        "«meta.tag - punctuation.definition.tag.begin - punctuation.definition.tag.end|<?xml version=\"1.0\"?><!DOCTYPE a [ <!ENTITY b '<c>'> <!-- ' --> ]>»",
        "<«entity.name.tag|x:a» b=«string|'>'»«meta.tag - punctuation|/»«punctuation.definition.tag.end|>»<![CDATA[«string - meta.tag|<a> ]]»]]>",
        "<a b=\"open «punctuation.definition.tag.begin|</»a>«text - meta.tag|text»",
    });
}

TEST_F(HardSpots, Markdown)
{
    expect("Markdown", {
        "````c\n«markup.raw - markup.heading|# a\n```\n~~~~\n»````\n# «entity.name.section|b» #",
        "- a\n\n  ~~~\n«markup.raw|  *b*\n»  ~~~\n\n«markup.list - markup.raw|    c»\n1. ```\n«markup.raw|   d\n»   ```",
        "> ```\n> «markup.raw|a»\n«text - markup|b»",
        "a\n«text - markup|    b»\n\n«markup.raw|    *c*»\n\n«markup.raw.inline|```d```» «text - markup|e»",
        "«markup.bold|**a »«markup.bold markup.italic|*b*»** «text - markup|a_b_c 2 * 3 * 4 \\*d\\*» «markup.raw - markup.italic|``*`*``»",
        "«string.other.link|[a [b]]»(«markup.underline.link|c_(d)_e») <«entity.name.tag|kbd»> «text - meta.tag|a < b»",
        "a «comment|<!-- <b>c</b> -->» «text - comment|d»",
    });
}

TEST_F(HardSpots, Shell)
{
    expect("ShellScript", {
        "cat <<-END «keyword.operator|&&» «source - string|ls»\n«string|\tit's »«variable|$a»\n«string|END.\n»\tEND\n«keyword|if»",
        "cat <<'A B'\n«string - variable|$(a `\n»A B\ncat <<\\E\n«string - variable|$a\n»E\ncat <<A <<B\nA\n«string|'\n»B",
        "a=$((1 << n)); ((b << 2)); cat <<< c\n«keyword|if»",
        "\"$(case $a in b) «support.function|echo» «source.shell.embedded string|\")\"»;; «keyword|esac»)«string - source.shell.embedded| ${c:-it's}\"»",
        "echo «source - keyword - comment|done a#b $# ${#a} \\'» `ls «comment|# c»` «string|$'\\''» «comment|# it's»",
        "«entity.name.function|a-b»() { :; }; function «entity.name.function|c» { «variable|d»=1; }",
    });
}

TEST_F(HardSpots, Makefile)
{
    expect("Makefile", {
        "«variable|A» := «string|b:c \\\n\td» «comment|# e \\\nf»\n«entity.name.function|all $(A:b=c)»: $(«support.function|dir» (x)) «source - meta|y»",
        "a:\n«meta.recipe - entity - variable|\tb=c: $$d it's»\n«keyword|ifeq» («variable|$(A)»,b)\n«keyword|endif»",
        "define «entity.name.function|F»\n«source - entity|a: b»\ndefine G\nendef\n«source - entity|c: d»\n«keyword|endef»",
    });
}
// clang-format on

TEST_F(HardSpots, DeepNestingAndEndlessLinesLeaveWhatFollowsAlone)
{
    const std::string brackets = repeated("[{", 5'000) + repeated("}]", 5'000);
    expect("JSON", { brackets + "\n«constant|1»" });
    expect("JavaScript", { brackets + "\n«constant|1»", repeated("a=(b)/", 16'000) + "\n«constant|1»" });
    expect("CSS", { repeated("a{", 10'000) + repeated("}", 10'000) + "\n«meta.selector|b»{}" });
    expect("ShellScript", { repeated("( ", 10'000) + repeated(")", 10'000) + "\n«keyword|if»" });
    expect("Markdown", { repeated("[a](*b ", 14'000) + "\n# «markup.heading|c»" });
    for (const char* language : { "HTML", "XML" })
        expect(language, { repeated("<a b ", 19'000) + "\n<c>«text - meta.tag|d»" });
}
