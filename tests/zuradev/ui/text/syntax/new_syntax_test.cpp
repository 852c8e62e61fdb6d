#include "zuradev/ui/text/syntax/new_syntax.h"

#include "tests/support/grammar_fixture.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "ui/model/notifications.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

using namespace grammar_xml;
using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;
using Runs = std::vector<scoped_text>;

namespace
{
class SyntaxLoading : public testing::Test
{
protected:
    SyntaxLoading()
    {
        subscribe_to_notifications(this, "reload_file_settings", [this](const value&) { ++reloads; });
    }
    ~SyntaxLoading() override { unsubscribe_from_notifications(this); }

    grammar_fixture grammars;
    NewSyntaxManager& manager = *NewSyntaxManager::instance();
    int reloads = 0;
};

// Each entry includes the one before it twice.
xml doublingEntries(int count)
{
    xml entries = key("0", dict(patterns("")));
    for (int i = 1; i <= count; ++i)
    {
        xml before = include("#" + std::to_string(i - 1));
        entries += key(std::to_string(i), dict(patterns(before + before)));
    }
    return repository(entries);
}

xml insideLists(int depth, const xml& rule)
{
    return depth == 0 ? rule : dict(patterns(insideLists(depth - 1, rule)));
}
} // namespace

TEST_F(SyntaxLoading, SharesOneHandleForEachGrammar)
{
    std::wstring path = fromUtf8(grammars.add_grammar("A", grammar("a", "")));
    SP<NewSyntax> syntax = manager.load(path);
    EXPECT_EQ(manager.load(path), syntax);
    EXPECT_EQ(syntax->path, path);
    EXPECT_EQ(syntax->name, L"Named a");
    EXPECT_FALSE(syntax->lexer);

    SP<NewSyntax> plain = manager.defaultSyntax();
    EXPECT_EQ(manager.defaultSyntax(), plain);
    EXPECT_EQ(plain->path + plain->name, L"");
    EXPECT_EQ(plain->lexer->rootScope()->text(), "text.plain ");
}

TEST_F(SyntaxLoading, LexesPhpAsHtml)
{
    grammars.write("HTML/HTML.tmLanguage", grammar("html", ""));
    EXPECT_EQ(grammars.runs("Packages/PHP/PHP.tmLanguage", "a"), (Runs{ { "a", "html" } }));
    SP<NewSyntax> html = manager.load(L"Packages/HTML/HTML.tmLanguage");
    EXPECT_EQ(html->path, L"Packages/PHP/PHP.tmLanguage");
    EXPECT_EQ(html->name, L"PHP");
}

TEST_F(SyntaxLoading, ABadGrammarIsReportedOnceAndLexesAsPlainText)
{
    grammars.add_grammar("Ping", grammar("ping", include("pong")));
    grammars.add_grammar("Pong", grammar("pong", include("ping")));
    grammars.add_grammar("Broken", grammar("broken", dict(text("begin", "a"))));
    struct
    {
        std::string file;
        const char* reason;
    } cases[] = {
        { "<plist><dict>", "Error parsing plist xml" },
        { "<plist><array/></plist>", "wrong type" },
        { "<plist><dict/></plist>", "Expected key name" },
        { grammar("", ""), "Empty language names are not allowed" },
        { grammar("s#x", ""), "Invalid language name" },
        { grammar("s", "<string/>"), "wrong type" },
        { grammar("s", dict(text("begin", "a"))), "Expected key end" },
        { grammar("s", range("a", "b", "", key("applyEndPatternLast", "<true/>"))), "wrong type" },
        { grammar("s", match("a", "", captures({ { -1, "x" } }))), "Unexpected key value" },
        { grammar("s", match("a", "", captures({ { 2'000'000'000, "x" } }))), "Unexpected key value" },
        { grammar("s", match("a", "", key("captures", dict(text("1", "x"))))), "Unexpected capture value" },
        { grammar("s", include("")), "invalid include" },
        { grammar("s", include("$nosuch")), "Unknown include" },
        { grammar("s", match("a", "") + include("$self")), "circle" },
        { grammar("s", include("#a"), repository(key("a", include("#a")))), "circle at #a" },
        { grammar("s", include("ping")), "circle" },
        { grammar("s", insideLists(500, include("$self"))), "circle at $self" },
        { grammar("s", include("#60"), doublingEntries(60)), "too many rules" },
        { grammar("s", include("broken")), "Broken.tmLanguage: Expected key end" },
        { grammar("s", include("broken")), "Broken.tmLanguage: Expected key end" }, // not half of it from the cache
        { grammar("s", range("a", "b", "", patterns(match("[x", "")))), "Error in regex: premature end" },
    };
    size_t count = 0;
    for (auto& c : cases)
    {
        std::string path = grammars.add_grammar("Bad" + std::to_string(++count), c.file);
        for (int use = 0; use < 2; ++use)
            EXPECT_EQ(grammars.runs(path, "a b\n"), (Runs{ { "a b\n", "text.plain" } })) << c.reason;
        ASSERT_EQ(grammars.shown_errors().size(), count) << c.reason;
        EXPECT_THAT(grammars.shown_errors().back(),
                    AllOf(StartsWith("Error loading syntax file \"" + path + "\": "), HasSubstr(c.reason)));
    }

    EXPECT_EQ(grammars.runs("Packages/Missing.tmLanguage", "a"), (Runs{ { "a", "text.plain" } }));
    EXPECT_THAT(grammars.shown_errors().back(), HasSubstr("Missing.tmLanguage"));
}

TEST_F(SyntaxLoading, ARepairedGrammarIsUsed)
{
    const auto writeInner = [&](const xml& rules) {
        std::string path = grammars.add_grammar("Inner", grammar("inner", rules));
        std::filesystem::remove(grammars.folder / "User/Inner.tmLanguage.cache"); // may be of the same clock tick
        return path;
    };
    std::string inner = writeInner(match("k", "old"));
    std::string outer = grammars.add_grammar("Outer", grammar("outer", include("inner")));
    writeInner(dict(text("begin", "a")));
    EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", "text.plain" } }));
    EXPECT_EQ(grammars.runs(inner, "k"), (Runs{ { "k", "text.plain" } }));

    for (const char* scope : { "mended", "edited" })
    {
        reloads = 0;
        writeInner(match("k", scope));
        EXPECT_EQ(reloads, 1);
        EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", std::string("outer ") + scope } }));
        EXPECT_EQ(grammars.runs(inner, "k"), (Runs{ { "k", std::string("inner ") + scope } }));
    }
}

TEST_F(SyntaxLoading, AGrammarThatComesLateOrComesBackIsUsed)
{
    const std::string inner = grammar("inner", match("k", "kw"));
    const std::string outer = grammars.add_grammar("Outer", grammar("outer", include("inner")));
    EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", "outer" } }));
    for (int time = 0; time < 2; ++time)
    {
        const std::string path = grammars.add_grammar("Inner", inner);
        EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", "outer kw" } }));
        EXPECT_EQ(grammars.runs(path, "k"), (Runs{ { "k", "inner kw" } }));
        grammars.remove("User/Inner.tmLanguage");
        EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", "outer" } }));
        EXPECT_EQ(grammars.runs(path, "k"), (Runs{ { "k", "text.plain" } }));
    }
    EXPECT_EQ(reloads, 4);
}

TEST_F(SyntaxLoading, ReadsPastATruncatedCache)
{
    std::string path = grammars.add_grammar("A", grammar("a", match("k", "kw")));
    grammars.syntax(path);
    std::string cache = grammars.folder / "User/A.tmLanguage.cache";
    std::filesystem::resize_file(cache, std::filesystem::file_size(cache) / 2);

    manager.reload({ fromUtf8(path) });
    EXPECT_EQ(grammars.runs(path, "k"), (Runs{ { "k", "a kw" } }));
    EXPECT_EQ(reloads, 1);
}

TEST_F(SyntaxLoading, AChangedFileDropsTheSyntaxesMadeFromIt)
{
    std::string inner = grammars.add_grammar("Inner", grammar("inner", match("k", "old")));
    std::string outer = grammars.add_grammar("Outer", grammar("outer", include("inner")));
    std::string apart = grammars.add_grammar("Apart", grammar("apart", ""));
    SP<NewSyntax> oldInner = grammars.syntax(inner), oldOuter = grammars.syntax(outer),
                  oldApart = grammars.syntax(apart);
    EXPECT_EQ(reloads, 0);

    grammars.add_grammar("Inner", grammar("inner", match("k", "between")));
    grammars.add_grammar("Inner", grammar("inner", match("k", "new")));
    std::filesystem::remove(grammars.folder / "User/Inner.tmLanguage.cache"); // may be of the same clock tick
    EXPECT_EQ(reloads, 1);
    EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", "outer new" } }));
    EXPECT_NE(grammars.syntax(inner), oldInner);
    EXPECT_EQ(grammars.syntax(apart), oldApart);
    EXPECT_EQ(oldOuter->lexer->rootScope()->text(), "outer ");

    grammars.remove("User/Inner.tmLanguage");
    EXPECT_EQ(reloads, 2);
    EXPECT_EQ(grammars.runs(outer, "k"), (Runs{ { "k", "outer" } }));
}

TEST_F(SyntaxLoading, ThreadsLoadAndLexWhileThePackagesChange)
{
    std::string shared =
        grammars.add_grammar("Shared", grammar("shared", range("<(\\w+)", "\\1>", "tag") + match("(.)\\1", "twice")));

    std::vector<std::string> scopes = { "a", "b", "c" };
    for (const std::string& scope : scopes)
        grammars.add_grammar(scope, grammar(scope, include("shared")));

    std::vector<std::jthread> threads;
    for (size_t i = 0; i < 2 * scopes.size(); ++i)
        threads.emplace_back([&, scope = scopes[i % scopes.size()]](std::stop_token stop) {
            for (int n = 0; n < 100 || !stop.stop_requested(); ++n)
            {
                std::string tag = "<é" + std::to_string(n % 100) + " é" + std::to_string(n % 100) + ">";
                ASSERT_EQ(grammars.runs("Packages/User/" + scope + ".tmLanguage", tag + "xx"),
                          (Runs{ { tag, scope + " tag" }, { "xx", scope + " twice" } }));
            }
        });

    // The threads compile again and again, while the catalogue and the registry are rebuilt under them.
    for (int n = 0; n < 10; ++n)
    {
        grammars.write("Passing/P.tmLanguage", grammar("passing", ""));
        manager.reload({ fromUtf8(shared) });
        grammars.remove("Passing");
    }
}
