// The grammars that ship with the editor. A case is source text in which «scope|text» marks every scope but the
// grammar's own, so it states the whole stack of every character.

#include "base/file.h"
#include "tests/support/grammar_fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/source_tree.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace
{

constexpr std::string_view opening = "«", closing = "»";

std::vector<scoped_text> read_marks(std::string_view marked, const std::string& root_scope)
{
    std::vector<scoped_text> runs;
    std::vector<std::string> stacks = { root_scope };
    while (!marked.empty())
    {
        size_t length = 1;
        if (marked.starts_with(opening))
        {
            length = marked.find('|') + 1;
            stacks.push_back(stacks.back() + " " + std::string(marked.substr(0, length - 1).substr(opening.size())));
        }
        else if (marked.starts_with(closing))
        {
            length = closing.size();
            stacks.pop_back();
        }
        else if (!runs.empty() && runs.back().second == stacks.back())
            runs.back().first += marked[0];
        else
            runs.emplace_back(marked.substr(0, 1), stacks.back());
        marked.remove_prefix(length);
    }
    return runs;
}

class ShippedGrammar : public testing::Test
{
protected:
    ~ShippedGrammar() override
    {
        EXPECT_THAT(grammars.shown_errors(), testing::IsEmpty());
        EXPECT_THAT(log.text(), testing::Not(testing::ContainsRegex("Unknown include|error in regex")));
    }

    void expect(const std::string& grammar, const std::string& root_scope, std::initializer_list<const char*> cases)
    {
        for (const char* marked : cases)
        {
            const std::vector<scoped_text> expected = read_marks(marked, root_scope);
            std::string source;
            for (const auto& [text, scopes] : expected)
                source += text;
            EXPECT_EQ(grammars.runs(grammar, source), expected) << source;
        }
    }

    const std::string c = "Packages/C++/C.tmLanguage";
    const std::string cpp = "Packages/C++/C++.tmLanguage";
    const std::string python = "Packages/Python/Python.tmLanguage";

    log_capture log;
    grammar_fixture grammars{ { "C++", "Python", "Text" } };
};

} // namespace

// clang-format off

TEST_F(ShippedGrammar, PlainText)
{
    expect("Packages/Text/Plain text.tmLanguage", "text.plain", { "if \"nothing\" /* is special */\n# here\n" });
}

TEST_F(ShippedGrammar, BuildOutput)
{
    expect("Packages/Text/Build Output.tmLanguage", "text.build-output", {
        "«entity.name.filename|/a b/c.cpp»«constant.numeric.line-number|:12:5:» «message.error|fatal error:» no: 1:2:\n",
        "«entity.name.filename|c.h»«constant.numeric.line-number|:12:» «message.warning|warning:» unused\n12:30:05 made\n",
        "  File \"«entity.name.filename|/a b/c.py»\", «constant.numeric.line-number|line 7», in f\n"
        "«message.error|ValueError»: no\n",
        "make: «message.error|*** [Makefile:2: all] Error 1»\n«message.error|[Failed with exit status 2 after 0.1 s]»\n"
        "[Finished in 0.1 s]\n",
    });
}

TEST_F(ShippedGrammar, C)
{
    expect(c, "source.c", {
        // A name before "(" is declared outside a body and called inside; the words of C++ mean nothing.
        "«storage.type.c|int» «meta.function.c|«entity.name.function.c|f»(«storage.type.c|char» «keyword.operator.c|*»"
        "«variable.parameter.c|new»)» «meta.block.c|{ «keyword.control.c|return» «variable.function.c|g»(p->class); }»\n",

        "x «keyword.operator.c|=» «constant.numeric.c|0x1p-3f» «keyword.operator.c|+» «constant.numeric.c|1'000u»"
        "«keyword.operator.c|-»«comment.block.c|«punctuation.definition.comment.c|/*» \"\n"
        "«punctuation.definition.comment.c|*/»»«constant.numeric.c|.5»;\n",

        // A string that is left open ends with its line.
        "«string.quoted.double.c|«punctuation.definition.string.begin.c|L\"»«constant.other.placeholder.c|%5.2f»"
        "«constant.character.escape.c|\\\"»«invalid.illegal.escape.c|\\q» // open\n»«storage.type.c|int»\n",

        "«comment.line.double-slash.c|«punctuation.definition.comment.c|//» goes on \\\nint\n»«storage.type.c|int»\n",

        "«meta.preprocessor.c.include|«keyword.control.preprocessor.c|#include» «string.quoted.other.lt-gt.include.c|"
        "«punctuation.definition.string.begin.c|<»a//b.h«punctuation.definition.string.end.c|>»»\n»",

        // The braces of a macro open nothing.
        "«meta.preprocessor.macro.c|«keyword.control.preprocessor.c|#define» «entity.name.function.preprocessor.c|M»("
        "«variable.parameter.preprocessor.c|x») { \\\n#x\n»y\n",

        "«keyword.control.preprocessor.c|#if» «constant.numeric.c|0»«comment.block.preprocessor.c|\n#ifdef X\n#else\n"
        "#endif\ndon't\n»«meta.preprocessor.c|«keyword.control.preprocessor.c|#else»\n»",

        "«meta.struct.c|«storage.type.c|struct» «entity.name.type.c|s» «meta.block.c|{ «storage.type.c|struct» s "
        "(«keyword.operator.c|*»next)(); }»»;\n",

        // A brace too many costs one function at most.
        "«meta.block.c|{\n «meta.block.c|{\n»}»\n«meta.function.c|«entity.name.function.c|f»()»;\n",
    });
}

TEST_F(ShippedGrammar, Cpp)
{
    expect(cpp, "source.c++", {
        // Only its own delimiter ends a raw string.
        "«string.quoted.double.raw.c++|«punctuation.definition.string.begin.c|R\"a*(»\\n)\" )a\"\n"
        "«punctuation.definition.string.end.c|)a*\"»» «storage.type.c|int»\n",

        "«storage.type.c++|namespace» «entity.name.namespace.c++|a::b» {\n"
        "«meta.template.c++|«storage.type.c++|template» <«storage.type.c++|class» T = V<W>>»\n"
        "«meta.class.c++|«storage.type.c++|class» «entity.name.type.c++|Box» «storage.modifier.c++|final» : "
        "«storage.modifier.c++|public» «entity.other.inherited-class.c++|Base»<T> «meta.block.c++|{\n"
        "«storage.modifier.c++|private»:\n"
        "«meta.function.c++|«entity.name.function.c++|~Box»()» «storage.modifier.c++|override»;\n"
        "«storage.type.c|bool» final;\n}»»;\n}\n",

        "«meta.function.c++|«entity.name.function.c++|A::A»(T «variable.parameter.c|t» «keyword.operator.c++|=» "
        "«variable.function.c|make»())» : a(t), b{ t } «meta.block.c++|{ std::string s(t); "
        "«variable.language.c++|this»->«variable.function.c|run»(v<T>, a «keyword.operator.c++|<» b); }»\n",

        "«storage.modifier.attribute.c++|[[nodiscard]]» T «meta.function.c++|«entity.name.function.operator.c++|operator()»"
        "(«storage.modifier.c|const» T)»;\n",

        "std::function<Result(Argument)> callback; «variable.function.c|TEST»(a, b) «meta.block.c++|{}»\n",
    });
}

TEST_F(ShippedGrammar, Python)
{
    expect(python, "source.python", {
        "«entity.other.attribute-name.decorator.python|@a.b»\n«keyword.control.flow.python|async» «meta.function.python|"
        "«storage.type.function.python|def» «entity.name.function.python|f»«meta.function.parameters.python|("
        "«variable.language.python|self», «variable.parameter.python|id»: «support.type.python|int» "
        "«keyword.operator.python|=» «constant.numeric.python|1_0e-3j»,\n«keyword.operator.python|*»"
        "«variable.parameter.python|rest»)»» -> «constant.language.python|None»: "
        "«comment.line.number-sign.python|«punctuation.definition.comment.python|#» 'x\n»",

        "«meta.class.python|«storage.type.class.python|class» «entity.name.type.class.python|A»("
        "«entity.other.inherited-class.python|b.B», «variable.parameter.keyword.python|metaclass»"
        "«keyword.operator.python|=»M)»:\n",

        // Built-in names and soft keywords count only where they are meant.
        "type «keyword.operator.python|=» x.list «keyword.operator.word.python|or» "
        "«support.function.builtin.python|len»(«variable.parameter.keyword.python|id»«keyword.operator.python|=»match)\n"
        "match «keyword.operator.python|=» case\n«keyword.control.flow.python|match» x:\n"
        " «keyword.control.flow.python|case» [a]: «keyword.control.flow.python|pass»\n",

        "«string.quoted.double.formatted.python|«storage.type.string.python|f»«punctuation.definition.string.begin.python|\"»"
        "«constant.character.escape.python|{{»«meta.interpolation.python|«punctuation.section.interpolation.begin.python|{»"
        "«source.python.embedded|a[b:c]«constant.other.format.python|!r:#x»»«punctuation.section.interpolation.end.python|}»»"
        "«punctuation.definition.string.end.python|\"»» f\n",

        "«string.quoted.single.raw.python|«storage.type.string.python|rb»«punctuation.definition.string.begin.python|'»"
        "\\n\\'«punctuation.definition.string.end.python|'»» «string.quoted.double.block.python|"
        "«punctuation.definition.string.begin.python|\"\"\"»\"\n«constant.character.escape.python|\\N{EM DASH}»"
        "«punctuation.definition.string.end.python|\"\"\"»»\n",

        "«storage.type.function.lambda.python|lambda» «variable.parameter.python|k»: k\n"
        "«meta.import.python|«keyword.control.import.python|from» . «keyword.control.import.python|import» (open,\nlist)\n»",

        // A bracket that is left open ends at the next definition.
        "[(\n«meta.class.python|«storage.type.class.python|class» «entity.name.type.class.python|A»»:\n",
    });
}

// clang-format on

TEST_F(ShippedGrammar, EveryContextThatOurOwnSourcesOpenIsClosedAgain)
{
    for (const char* folder : { "base", "ui", "zuradev" })
        for (const auto& entry : std::filesystem::recursive_directory_iterator(source_tree_path(folder)))
        {
            if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp")
                continue;
            std::string source;
            ASSERT_TRUE(read_file(entry.path().c_str(), &source, max_settings_file_size));
            EXPECT_EQ(grammars.runs(cpp, source + "end").back().second, "source.c++") << entry.path();
        }
}
