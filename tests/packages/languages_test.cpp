// What the shipped languages bring beside their grammars, seen through the code that uses it.
#include "application/overlay/symbols.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/source_tree.h"
#include "tests/support/view_fixture.h"
#include "zuradev/ui/completion/automatic_popup.h"
#include "zuradev/ui/completion/completed_word.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/indent_lines.h"
#include "zuradev/ui/text/editing/selection_expansion.h"
#include "zuradev/ui/text/editing/tags.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/lexer/lexer.h"
#include "zuradev/ui/text/scope/completion_loader.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/snippet/snippet_file.h"
#include "zuradev/ui/text/snippet/snippet_parser.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/token/typing_scope.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <set>

namespace
{

class Languages : public testing::Test
{
protected:
    ~Languages() override
    {
        EXPECT_THAT(engine.shown_errors(), testing::IsEmpty());
        EXPECT_THAT(log.text(), testing::Not(testing::ContainsRegex("[Ee]rror|Unable")));
    }

    // With the grammar that a file of this name gets.
    static view_fixture open(const std::string& name, const std::string& marked)
    {
        const std::string syntax = toUtf8(SyntaxManager::instance()->syntaxForFile(fromUtf8(name)));
        return view_fixture(marked, "{'syntax': '" + syntax + "'}");
    }

    static NameStack scope_at_caret(const view_fixture& f)
    {
        return f.buffer->syntaxNameStack(f.view->selectionSet().front().b);
    }

    static std::vector<std::wstring> shipped_files(const char* extension)
    {
        const std::filesystem::path root = source_tree_path("packages");
        std::vector<std::wstring> paths;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root))
            if (entry.path().extension() == extension)
                paths.push_back(L"Packages/" + entry.path().lexically_relative(root).wstring());
        return paths;
    }

    log_capture log;
    engine_fixture engine{ package_fixture::all_shipped() };
};

std::string without_indentation(const std::string& text)
{
    std::string flat;
    for (char c : text)
        if (c != '\t')
            flat += c;
    return flat;
}

// The scope names that a grammar gives out.
void collect_names(const SP<Rule>& rule, std::set<std::string>& names)
{
    CaptureNames own;
    const RuleList* inner = rule->patterns ? &rule->patterns->patterns : nullptr;
    if (rule->match)
        (own = rule->match->captures).push_back(rule->match->name);
    if (const SP<BeginEndRule>& range = rule->beginEnd)
    {
        own = { range->name, range->contentName };
        own.insert(own.end(), range->beginCaptures.begin(), range->beginCaptures.end());
        own.insert(own.end(), range->endCaptures.begin(), range->endCaptures.end());
        inner = &range->patterns;
    }
    for (const_substring name : own)
        if (!name.empty())
            names.insert(name.str());
    for (const SP<Rule>& child : inner ? *inner : RuleList())
        collect_names(child, names);
}

} // namespace

TEST_F(Languages, FilesAreKnownByNameOrFirstLine)
{
    const SyntaxManager& registry = *SyntaxManager::instance();
    const std::pair<const wchar_t*, const wchar_t*> names[] = {
        { L"index.HTM", L"HTML" },
        { L"a.php", L"PHP" },
        { L"a.min.js", L"JavaScript" },
        { L"a.css", L"CSS" },
        { L"README.md", L"Markdown" },
        { L".bashrc", L"Shell Script" },
        { L"Makefile", L"Makefile" },
        { L"rules.mk", L"Makefile" },
        { L"a.svg", L"XML" },
        { L"a.corvane-project", L"JSON" },
        { L"a.corvane_session", L"JSON" },
    };
    for (auto [file, language] : names)
        EXPECT_EQ(registry.nameForSyntaxFile(registry.syntaxForFile(file)), language);

    const std::pair<std::wstring, const wchar_t*> first_lines[] = {
        { L"#!/bin/sh -e", L"Shell Script" },
        { L"#!/usr/bin/env bash", L"Shell Script" },
        { L"#!/usr/bin/make -f", L"Makefile" },
        { L"#!/usr/bin/env node", L"JavaScript" },
        { L"<?xml version='1.0'?>", L"XML" },
        { L"<!doctype html>", L"HTML" },
        { L"<?php", L"PHP" },
        { L"#!/usr/bin/tclsh", L"" },
    };
    for (const auto& [line, language] : first_lines)
        EXPECT_EQ(registry.nameForSyntaxFile(registry.syntaxForContent(line)), language);

    for (const auto& entry : std::filesystem::recursive_directory_iterator(source_tree_path("packages")))
    {
        const std::string extension = entry.path().extension();
        if (extension.starts_with(".corvane") || extension.starts_with(".tm"))
        {
            const bool is_xml = extension.starts_with(".tm") || extension == ".corvane-snippet";
            EXPECT_EQ(registry.nameForSyntaxFile(registry.syntaxForFile(entry.path().wstring())),
                      is_xml ? L"XML" : L"JSON")
                << entry.path();
        }
    }
}

TEST_F(Languages, CompletionsOpenInCodeAlsoOnTheLastLine)
{
    const struct
    {
        const char* file;
        std::string text;
        bool opens;
    } cases[] = {
        { "a.php", "<?php\nalp|", true },    { "a.php", "<?php\n// alp|", false },
        { "a.php", "<p>alp|", false },       { "a.html", "<script>\nalp|", true },
        { "a.html", "<style>\nalp|", true }, { "a.html", "<script>\n// alp|", false },
        { "a.py", "# see\nalp|", true },     { "a.py", "# see alp|", false },
        { "a.c", "int alp|", true },         { "a.cpp", "// alp|", false },
        { "a.js", "/* alp|", false },        { "a.sh", "# alp|", false },
        { "Makefile", "# alp|", false },     { "a.css", "/* alp|", false },
        { "a.py", "alp|'b'", true },         { "a.html", "<script>alp|</script>", true },
    };
    for (const auto& c : cases)
        for (const std::string rest : { "", "\n" })
        {
            view_fixture f = open(c.file, c.text + rest);
            f.set("{'auto_complete_selector': 'source - comment - string'}");
            EXPECT_EQ(bool(automatic_popup_delay(f.view, L'p')), c.opens) << c.file << ": " << c.text << rest;
        }
}

TEST_F(Languages, CommentMarkersAreThoseOfTheInnermostLanguage)
{
    const struct
    {
        const char *file, *text, *start, *end;
    } cases[] = {
        { "a.html", "<p>|a", "<!-- ", " -->" },  { "a.html", "<script>|a", "// ", "" },
        { "a.html", "<style>|a", "/* ", " */" }, { "a.php", "<style><?php |a", "// ", "" },
        { "a.xml", "|a", "<!-- ", " -->" },      { "a.md", "|a", "<!-- ", " -->" },
        { "a.json", "|1", "// ", "" },           { "a.sh", "|a", "# ", "" },
        { "Makefile", "|a", "# ", "" },          { "a.md", "```\n|a", "", "" },
    };
    for (auto& c : cases)
    {
        const view_fixture f = open(c.file, c.text);
        auto variables = MetaInfoManager::instance()->dictMetaInfo(L"shellVariables", scope_at_caret(f));
        EXPECT_EQ(variables["TM_COMMENT_START"], c.start) << c.file << c.text;
        EXPECT_EQ(variables["TM_COMMENT_END"], c.end) << c.file << c.text;
    }
}

TEST_F(Languages, ReindentingRestoresTheIndentation)
{
    const std::pair<const char*, std::string> cases[] = {
        { "a.js", "function f(a) { // {\n\tif (a)\n\t\tg('{');\n\tb = [\n\t\t1,\n\t];\n\tswitch (a) {\n\tcase 1:\n"
                  "\t\tbreak;\n\tcase 3: i();\n\tcase 2: {\n\t\th();\n\t}\n\tdefault: {\n\t}\n\t}\n}\n" },
        { "a.js", "a = {\n\tdefault: 1,\n\tb: c\n};\nswitch (a) {\ndefault:\n\td();\n}\n" },
        { "a.c", "{\n\tif (a)\n\t\tc(\"(\");\n\telse\n\t\td(); // (\n\te();\n}\n" },
        { "a.js", "if (a)\n\t// b\n\n\t/* c */ // d\n\te();\nelse // f\n\t/* g */ h();\ni();\n" },
        { "a.php", "<?php\nforeach ($a as $b)\n\t# c\n\td();\ne();\n" },
        // What follows a statement without braces stands level with the outermost condition.
        { "a.cpp", "{\n\tfor (auto a : b)\n\t\tif (a) {\n\t\t\tb();\n\t\t}\n\td();\n}\n" },
        { "a.cpp", "{\n\tif (b)\n\t\treturn {\n\t\t\t1,\n\t\t};\n\td();\n}\n" },
        { "a.cpp", "{\n\twhile (a)\n\t\tif (b)\n\t\t\tx();\n\td();\n}\n" },
        { "a.cpp", "{\n\twhile (a)\n\t\tif (b &&\n\t\t\tc) {\n\t\t\td();\n\t\t} else if (e) {\n\t\t\tf();\n\t\t}\n"
                   "\t\telse {\n\t\t}\n\tg();\n}\n" },
        { "a.cpp", "{\n\tif (b)\n\t\tif (c)\n\t\t\td();\n\t\telse if (e)\n\t\t\tf();\n\t\telse\n\t\t\tg();\n"
                   "\t// h\n\telse\n\t\ti();\n\tj();\n}\n" },
        { "a.cpp", "{\n\tfor (;;)\n\t\tif (a &&\n\t\t\tb)\n\t\t{\n\t\t\tc();\n\t\t}\n\tif (a &&\n\t\tb)\n\t\tc();\n"
                   "\td();\n}\n" },
        { "a.cpp", "{\n\twhile (a)\n\t\tif (b)\n\t\t\tswitch (c)\n\t\t\t{\n\t\t\tcase 1:\n\t\t\t\td();\n\t\t\t}\n"
                   "\te();\n}\n" },
        { "a.cpp", "{\n\tif (a)\n\t\tfor (;;)\n\t\t\tb();\n\telse\n\t\tdo {\n\t\t\tc();\n\t\t} while (d);\n\te();\n"
                   "}\n" },
        { "a.cpp", "switch (a) {\ncase 1:\n\tif (b)\n\t\tfor (;;)\n\t\t\tc();\ncase 2: {\n\tif (d)\n\t\te = [] {\n"
                   "\t\t\tf();\n\t\t};\n}\n\tg();\n}\n" },
        { "a.js", "{\n\tfor (a of b)\n\t\tif (a)\n\t\t\tc(function() {\n\t\t\t\td();\n\t\t\t}).e({\n\t\t\t\tf: 1\n"
                  "\t\t\t});\n\t\telse\n\t\t\tg();\n\th();\n}\n" },
        { "a.php", "<?php\nforeach ($a as $b)\n\tif ($b) {\n\t\tc();\n\t} elseif ($d) {\n\t\te();\n\t}\nf();\n" },
        { "a.json", "{\n\t\"a\": [\n\t\t\"[\",\n\t\t{}\n\t]\n}\n" },
        { "a.css", "@media print {\n\ta {\n\t\ttop: 0;\n\t}\n}\n" },
        { "a.xml", "<!-- <a> -->\n<b> <!-- <c> -->\n\td <!-- <e> -->\n\tf\n</b> <!-- g -->\n" },
        { "a.html",
          "<!-- <ul> -->\n<ul> <!-- a -->\n\tb <!-- <ul> -->\n\t<div><!-- </ul> -->\n\t\tc\n\t</div>\n</ul>\n" },
        { "a.xml", "<?xml version='1.0'?>\n<a>\n\t<b/>\n\t<c>d</c>\n\t<e f='g'>\n\t\th\n\t</e>\n</a>\n" },
        { "a.html", "<html>\n<body>\n\t<br>\n</body>\n</html>\n" },
        { "a.html", "<div>\n\t<br>\n\t<p><b>a</b>\n\t\tb\n\t</p>\n\t<script>\n\t\tif (a) {\n\t\t\tb();\n\t\t}\n"
                    "\t</script>\n\t<style>\n\t\ta {}\n\t</style>\n</div>\n" },
        { "a.php", "<?php if ($a): ?>\n\t<br>\n<?php endif ?>\n<?php\nforeach ($a as $b) {\n\tif ($b):\n\t\tf();\n"
                   "\telse:\n\t\tg();\n\tendif;\n}\n" },
        { "a.sh", "f() {\n\tif a; then\n\t\techo do\n\telse\n\t\tcase $a in\n\t\tb)\n\t\t\tc\n\t\t\t;;\n\t\t*) d ;;\n"
                  "\t\tesac\n\tfi\n\t# then\n}\n" },
    };
    for (const auto& [file, text] : cases)
    {
        view_fixture f = open(file, without_indentation(text));
        reindent(f.view, false, false);
        EXPECT_EQ(f.text(), text);

        view_fixture typed = open(file, "|");
        for (char c : without_indentation(text))
            insertAndDecodeCharacters(typed.view, std::wstring(1, c));
        EXPECT_EQ(typed.text(), text);
    }
}

TEST_F(Languages, IndentationThatHasAMeaningStays)
{
    const std::pair<const char*, const char*> cases[] = {
        { "Makefile", "a:\n\tb\nC = d\n" },
        { "a.md", "- a\n  - b\n\nc\n" },
        { "a.sh", "if a; then\n\tcat <<END\n b\nEND\n\tc\nfi\n" },
        { "a.php", "<?php\n$a = <<<END\n  b\n END;\n" },
        { "a.js", "a = `\n  b\n c`;\n" },
        { "a.py", "if a:\n\tb = '''\n  c\n'''\n\td\n" },
        { "a.html", "<p>\n\t<pre>a\n  <b>\n</pre>\n\t<textarea>\nc</textarea>\n</p>\n" },
        { "a.c", "{\n\t/* a\n      b */\n\tc;\n}\n" },
        { "a.cpp", "{\n\ta;\n#define B(c) \\\n  do { \\\n    c; \\\n  } while (0)\n\td;\n}\n" },
        { "a.py", "def f(a):\n\tif a:\n\t\tb\n\telse:\n\t\tc\n\td\ne\n" },
        { "a.txt", "a\n  b\n\n c\nd\n" },
    };
    for (auto [file, text] : cases)
    {
        view_fixture f = open(file, text);
        reindent(f.view, false, false);
        EXPECT_EQ(f.text(), text);
    }
}

TEST_F(Languages, EnterAfterARuleOfAMakefileGivesATab)
{
    const std::pair<std::string, const char*> cases[] = { { "a: b", "\t" }, { "A := b:c", "" }, { ".PHONY: a", "" } };
    for (const auto& [line, indentation] : cases)
    {
        view_fixture f = open("Makefile", line);
        insertCharacterWithAutoIndent(f.view, std::ssize(line), '\n');
        EXPECT_EQ(f.text(), line + "\n" + indentation);
    }
}

TEST_F(Languages, TagsAreClosedSelectedAndFolded)
{
    const struct
    {
        const char *file, *before;
        void (*operation)(const SP<TextBufferView>&);
        const char* after;
    } cases[] = {
        { "a.html", "<div><p>a</p><br><i/><!-- <b> -->|", closeTag, "<div><p>a</p><br><i/><!-- <b> --></div>|" },
        { "a.xml", "<?xml?><br><a/><![CDATA[<b>]]>|", closeTag, "<?xml?><br><a/><![CDATA[<b>]]></br>|" },
        { "a.php", "<a b='<?= $c->d ?>'><?php 1 < 2 ?>|", closeTag, "<a b='<?= $c->d ?>'><?php 1 < 2 ?></a>|" },
        { "a.html", "<p>a <b>c</b> d|e</p>", expandSelectionToTag, "<p>«a <b>c</b> de»</p>" },
        { "a.html", "<script>a <b| > c</script>", expandSelectionToTag, "<script>«a <b > c»</script>" },
    };
    for (auto& c : cases)
    {
        view_fixture f = open(c.file, c.before);
        c.operation(f.view);
        EXPECT_EQ(f.marked(), c.after);
    }

    view_fixture f = open("a.html", "<img alt='>'/>");
    foldTagAttributes(f.view);
    ASSERT_EQ(f.view->foldedRegions().size(), 1u);
    EXPECT_TRUE(f.view->isFolded({ 4, 12 }));
}

TEST_F(Languages, Symbols)
{
    const struct
    {
        const char *file, *text;
        std::vector<std::string> symbols;
    } cases[] = {
        { "a.js", "class A {\n b() { c(); }\n}\nfunction d() {}\ne = () => 1", { "A", "b", "d", "e" } },
        { "a.php", "<p id='a'><?php class B { function c() { d(); } }", { "#a", "B", "c" } },
        { "a.css", "a > .b,\n#c { top: 0 }", { "a > .b", "#c" } },
        { "a.json", "{\"a\": {\"b\": 1}, \"c\": \"d\"}", { "a", "c" } },
        { "a.xml", "<a name='b' c='d'/>", { "b" } },
        { "a.md", "# A *b* #\n```\n# c\n```\n## D\n", { "A *b*", "D" } },
        { "a.sh", "a() { b; }", { "a" } },
        { "Makefile", ".PHONY: a\na : b\n\tc: d\nE := f\n", { "a" } },
        { "a.c", "typedef struct { int a; } b;", { "b" } },
    };
    for (auto& c : cases)
    {
        std::vector<std::string> names;
        for (const auto& [region, name] : get_symbols(open(c.file, c.text).view))
            names.push_back(name);
        EXPECT_EQ(names, c.symbols) << c.file;
    }
}

TEST_F(Languages, CompletionsFitThePlace)
{
    completion_loader completions(engine.packages(), engine.file_system());
    completions.reload();
    drain_main_queue();

    const struct
    {
        const char *text, *prefix; // of which the text may hold nothing yet
        std::vector<std::string> insertions;
    } cases[] = {
        { "blockq|", "blockq", { "<blockquote>$0</blockquote>" } },
        { "<p>|</p>", "blockq", { "<blockquote>$0</blockquote>" } },
        { "<blockq|", "blockq", { "blockquote" } },
        { "<|\n", "blockq", { "blockquote" } },
        { "a </| b", "blockq", { "blockquote" } },
        { "<|>", "blockq", { "blockquote" } },
        { "<|/>", "blockq", { "blockquote" } },
        { "<|, b", "blockq", { "blockquote" } },
        { "<p><|</p>", "blockq", { "blockquote" } },
        { "<script>blockq|", "blockq", {} },
        { "<script>|</script>", "blockq", {} },
        { "<style>a { z-in| }", "z-in", { "z-index: $0;" } },
        { "<style>a {|}", "z-in", { "z-index: $0;" } },
        { "<style>a { top: z-in| }", "z-in", {} },
    };
    for (auto& c : cases)
    {
        std::vector<completion_loader::completion> found;
        const view_fixture f = open("a.html", c.text);
        const SelectionRegion typed = word_region_before(f.view, f.view->selectionSet().front().b);
        completions.extract_completions(c.prefix, wordScope(f.buffer->storage(), typed), &found);
        std::vector<std::string> insertions;
        for (const auto& [trigger, contents] : found)
            insertions.push_back((contents.empty() ? trigger : contents).str());
        EXPECT_EQ(insertions, c.insertions) << c.text;
    }
}

TEST_F(Languages, SnippetsDoNotRepeatTheMarkThatBeginsADirectiveOrTag)
{
    const struct
    {
        const char *file, *text; // with the caret before the trigger
        const wchar_t* trigger;
        std::vector<std::string> contents;
    } cases[] = {
        { "a.c", "|inc\n", L"inc", { "#include <${1:stdio.h}>" } },
        { "a.c", "#|inc\n", L"inc", { "include <${1:stdio.h}>" } },
        { "a.cpp", "{\n\t# |inc\n}", L"inc", { "include <${1:stdio.h}>" } },
        { "a.c", "#|if\n", L"if", {} },
        { "a.cpp", "#|if\n", L"if", {} },
        { "a.cpp", "#define A |if\n", L"if", { "if (${1:condition}) {\n\t$0\n}" } },
        { "a.html", "<p>|php\n", L"php", { "<?php $0 ?>" } },
        { "a.html", "<p class='|php'>\n", L"php", { "<?php $0 ?>" } },
        { "a.html", "<?|php\n", L"php", {} },
        { "a.html", "<|php\n", L"php", {} },
        { "a.php", "<p>\n<?|php\n", L"php", {} },
        { "a.php", "<?|ph\n", L"php", {} },
        { "a.php", "<?|echo\n", L"echo", {} },
    };
    for (const auto& c : cases)
    {
        const std::string scope = scope_at_caret(open(c.file, c.text))->text().str();
        std::vector<std::string> contents;
        for (const std::wstring& path : shipped_files(".corvane-snippet"))
            if (const auto snippet = loadSnippetFromFile(path);
                snippet->tabTrigger == c.trigger && match_selector(toUtf8(snippet->scope), scope))
                contents.push_back(toUtf8(snippet->contents));
        EXPECT_EQ(contents, c.contents) << c.file << ": " << c.text << " in " << scope;
    }
}

TEST_F(Languages, SnippetsParseAndEachLanguageHasOneForATrigger)
{
    std::vector<std::shared_ptr<Snippet>> snippets;
    for (const std::wstring& path : shipped_files(".corvane-snippet"))
    {
        ASSERT_TRUE(snippets.emplace_back(loadSnippetFromFile(path))) << path;
        SnippetNode root;
        EXPECT_EQ(parseContents(snippets.back()->contents, root), SnippetParsed) << path;
    }

    const std::pair<const char*, const char*> places[] = {
        { "a.c", "|a" },
        { "a.cpp", "|a" },
        { "a.py", "|a" },
        { "a.js", "|a" },
        { "a.html", "|a" },
        { "a.html", "<script>|a" },
        { "a.php", "<script><?php |a" },
        { "a.sh", "|a" },
    };
    for (auto [file, text] : places)
    {
        const std::string scope = scope_at_caret(open(file, text))->text().str();
        std::set<std::wstring> triggers;
        for (const auto& snippet : snippets)
            EXPECT_TRUE(!match_selector(toUtf8(snippet->scope), scope) ||
                        triggers.insert(snippet->tabTrigger.str()).second)
                << toUtf8(snippet->fileName);
        EXPECT_FALSE(triggers.empty()) << file;
    }
}

// Punctuation looks like what it belongs to, and "meta" and "source" only say where one is.
TEST_F(Languages, BothSchemesHaveAStyleForEveryScope)
{
    std::set<std::string> names;
    for (const std::wstring& path : shipped_files(".tmLanguage"))
    {
        const std::unique_ptr<TextMateGrammar> grammar = readGrammarFile(path);
        for (const SP<Rule>& rule : grammar->patterns)
            collect_names(rule, names);
        for (const auto& [key, rule] : grammar->repository)
            collect_names(rule, names);
    }
    std::erase_if(
        names, [](const std::string& name) { return match_selector("punctuation, meta, source, markup.list", name); });

    Lexer& lexer = *engine.syntax("Packages/Text/Plain text.tmLanguage")->lexer;
    memory_arena arena{ 4096 };
    StringIdTable elements(arena);
    for (const std::wstring& path : shipped_files(".tmTheme"))
    {
        const SP<Styler> styler = StylerManager::instance()->load(path);
        for (const std::string& name : names)
            EXPECT_NE(styler->style(lexer.pushElement(lexer.rootScope(), elements.lookup(name))),
                      styler->style(lexer.rootScope()))
                << name << " in " << path;
    }
}
