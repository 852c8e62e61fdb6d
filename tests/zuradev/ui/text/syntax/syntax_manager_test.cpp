#include "zuradev/ui/text/syntax/syntax_manager.h"

#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/files/wide_path.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
namespace fs = std::filesystem;

namespace
{

std::wstring grammar(const std::string& file)
{
    return fromUtf8("Packages/" + file + ".tmLanguage");
}

struct SyntaxRegistry : testing::Test
{
    std::string add(const std::string& file, const std::vector<std::string>& fileTypes, xml::Entries more = {})
    {
        more.insert(more.end(), { { "name", "Name of " + file }, { "fileTypes", xml::array(fileTypes) } });
        return packages.write(file + ".tmLanguage", xml::plist(xml::dict(more)));
    }
    void init() { registry->init(packages.loader()); }

    // The base name of the grammar.
    std::string opens(const wchar_t* path) const { return toUtf8(zevur::base_name(registry->syntaxForFile(path))); }

    std::vector<std::string> userExtensions(const std::string& name) const
    {
        settings_loader fresh(packages.file_system(), packages.packages());
        std::vector<std::string> list;
        EXPECT_TRUE(get_child(fresh.load_settings((name + ".corvane-settings").c_str())->values, "extensions", &list));
        return list;
    }

    bool reloadRegenerates()
    {
        const log_capture log;
        registry->reload();
        return log.text().find("Generating syntax summary") != std::string::npos;
    }

    package_fixture packages;
    Running<SyntaxManager> registry;
};

} // namespace

TEST_F(SyntaxRegistry, PicksAGrammarByFileName)
{
    add("Z/A", { "JS", "both", "taken", "Makefile", "gz" });
    add("P/B", { "both", "min.js", "Both", ".rc", "both" });
    add("P/C", {});
    packages.write("P/C.corvane-settings", R"({ "extensions": ["taken"], "hidden_extensions": ["secret"] })");
    init();

    const std::pair<const wchar_t*, const char*> cases[] = {
        { L"/d/a.js", "A" },
        { L"a.Js", "A" },
        { L"a.b.min.js", "B" },
        { L"a.tar.gz", "A" },
        { L"/d.js/Makefile", "A" },
        { L"a.both", "A" }, // its base name sorts first
        { L"a.Both", "B" },
        { L"a.taken", "C" },
        { L"a.secret", "C" },
        { L".rc", "B" },
        { L".js", "" },
        { L"/d.js/README", "" },
        { L"", "" },
    };
    for (auto& [path, expected] : cases)
        EXPECT_EQ(opens(path), expected) << toUtf8(path);
    EXPECT_THAT(registry->syntaxes().at(grammar("P/C")).extensions,
                ElementsAre(Pair(L"taken", false), Pair(L"secret", true)));
    EXPECT_EQ(registry->syntaxes().at(grammar("P/B")).extensions.size(), 4u);
}

TEST_F(SyntaxRegistry, PicksAGrammarByFirstLine)
{
    add("P/0", { "x" }, { { "firstLineMatch", "(" } });
    add("P/1", {}, { { "firstLineMatch", "^(a|aa)+\\1$" } });
    add("Z/A", {}, { { "firstLineMatch", "\\bsh\\b" } });
    add("P/B", {}, { { "firstLineMatch", "^#!" } });
    const log_capture log;
    registry->init(nullptr);

    EXPECT_THAT(log.text(), HasSubstr("Unable to parse firstLineMatch \"(\":end"));
    EXPECT_THAT(log.text(), HasSubstr(" in regex ( of Packages/P/0.tmLanguage"));
    EXPECT_EQ(opens(L"a.x"), "0");
    EXPECT_EQ(registry->syntaxForContent(L"#!/bin/sh"), grammar("Z/A"));
    EXPECT_EQ(registry->syntaxForContent(L"#!/bin/awk"), grammar("P/B"));
    EXPECT_EQ(registry->syntaxForContent(L" #!"), L"");
    EXPECT_EQ(registry->syntaxForContent({}), L"");

    EXPECT_EQ(registry->syntaxForContent(std::wstring(60, 'a') + L" sh"), grammar("Z/A"));
    EXPECT_THAT(log.text(), HasSubstr("firstLineMatch of Packages/P/1.tmLanguage"));
}

TEST_F(SyntaxRegistry, KnowsNamesAndScopesAndSkipsFaultyGrammars)
{
    add("P/A", {}, { { "scopeName", "source.x" }, { "patterns", "not read" } });
    add("P/B", {}, { { "scopeName", "source.x" } });
    packages.write("P/Nameless.tmLanguage", xml::plist("<dict/>"));
    packages.write("P/Mistyped.tmLanguage", xml::plist("<array/>"));
    packages.write("P/Mistyped.corvane-settings", R"({ "extensions": ["m", 1] })");
    const log_capture log;
    init();

    EXPECT_THAT(log.text(), HasSubstr("Error parsing lexer: Packages/P/Nameless.tmLanguage: Expected key name"));
    EXPECT_THAT(log.text(), HasSubstr("Error parsing lexer: Packages/P/Mistyped.tmLanguage: "));
    EXPECT_EQ(registry->syntaxes().size(), 3u);
    EXPECT_THAT(registry->syntaxes().at(grammar("P/Mistyped")).extensions, ElementsAre(Pair(L"m", false)));
    EXPECT_EQ(registry->syntaxes().at(grammar("P/A")).name, L"Name of P/A");
    EXPECT_EQ(registry->nameForSyntaxFile(grammar("P/A")), L"Name of P/A");
    EXPECT_EQ(registry->nameForSyntaxFile(grammar("P/Mistyped")), L"Mistyped");
    EXPECT_EQ(registry->scopeForSyntaxFile(grammar("P/A")), "source.x");
    EXPECT_EQ(registry->scopeForSyntaxFile(grammar("P/Unknown")), "");
    EXPECT_THAT(registry->scopeMap(), ElementsAre(Pair(L"source.x", grammar("P/B"))));
}

TEST_F(SyntaxRegistry, AnAssignedExtensionStaysAssigned)
{
    add("P/A", { "declared" });
    add("P/B", {});
    packages.write("P/A.corvane-settings", R"({ "extensions": ["x", "y"], "hidden_extensions": ["hidden"] })");
    init();

    registry->assignExtensionToSyntax(L"", grammar("P/B"));
    EXPECT_FALSE(fs::exists(packages.folder / "User/B.corvane-settings"));
    registry->assignExtensionToSyntax(L"new", grammar("P/B"));
    EXPECT_FALSE(fs::exists(packages.folder / "User/A.corvane-settings"));
    for (const wchar_t* extension : { L"x", L"declared", L"hidden", L"new" })
    {
        registry->assignExtensionToSyntax(extension, grammar("P/B"));
        EXPECT_EQ(opens(extension), "B");
    }

    packages.rescan();
    EXPECT_THAT(userExtensions("A"), ElementsAre("y"));
    EXPECT_THAT(userExtensions("B"), ElementsAre("x", "declared", "hidden", "new"));
    for (const wchar_t* extension : { L"x", L"declared", L"hidden", L"new" })
        EXPECT_EQ(opens(extension), "B") << toUtf8(extension);
}

TEST_F(SyntaxRegistry, FollowsGrammarsAndTheirSettings)
{
    init();
    add("P/A", { "a" });
    EXPECT_EQ(opens(L"f.a"), "A");
    packages.write("User/A.corvane-settings", R"({ "extensions": ["b"] })");
    EXPECT_EQ(opens(L"f.b"), "A");
    packages.remove("P/A.tmLanguage");
    EXPECT_EQ(opens(L"f.a") + opens(L"f.b"), "");
}

TEST_F(SyntaxRegistry, EventsOfOneTurnMakeOneReload)
{
    add("P/A", {});
    init();
    packages.rescan();
    int reloads = 0;
    registry->onReload.add(this, [&] { ++reloads; });
    const auto events = [this] {
        for (const wchar_t* name : { L"Packages/P/A.tmLanguage", L"Packages/P/A.corvane-settings" })
            zevur::FileManager::instance()->notifyChangedFile(name, zevur::FileManager::Modified);
        packages.loader()->load_settings("A.corvane-settings")->notify_change();
    };

    for (int turn = 1; turn <= 2; ++turn)
    {
        events();
        drain_main_queue();
        EXPECT_EQ(reloads, turn);
    }

    events();
    SyntaxManager::shutdown();
    events();
    drain_main_queue();
    EXPECT_EQ(reloads, 2);
}

TEST_F(SyntaxRegistry, OtherThreadsSeeWholeTablesDuringAReload)
{
    add("P/A", {}, { { "scopeName", "source.a" } });
    init();
    const std::jthread reader([this](std::stop_token stop) {
        while (!stop.stop_requested())
        {
            ASSERT_EQ(registry->scopeMap().size(), 1u);
            ASSERT_EQ(registry->nameForSyntaxFile(grammar("P/A")), L"Name of P/A");
        }
    });
    for (int i = 0; i < 100; ++i)
        registry->reload();
}

TEST_F(SyntaxRegistry, TheSummaryCacheServesWhileItIsCurrentAndWhole)
{
    add("P/A", { "é", "a" }, { { "scopeName", "source.a" }, { "firstLineMatch", "^a" } });
    packages.write("P/Faulty.tmLanguage", "");
    EXPECT_TRUE(reloadRegenerates());
    EXPECT_FALSE(reloadRegenerates());
    EXPECT_EQ(opens(L"f.é"), "A");
    EXPECT_EQ(registry->syntaxForContent(L"a"), grammar("P/A"));
    EXPECT_EQ(registry->scopeForSyntaxFile(grammar("P/A")), "source.a");

    const std::string cache = packages.folder / "Default/Syntax Summary.cache";
    const std::string body = cacheBody(cache, 0x38ED4333);
    writeCacheBody(cache, 0x38ED4334, body);
    EXPECT_TRUE(reloadRegenerates());
    for (size_t length : { size_t(0), size_t(20), size_t(40), body.size() - 1 })
    {
        writeCacheBody(cache, 0x38ED4333, body.substr(0, length));
        EXPECT_TRUE(reloadRegenerates()) << length;
    }

    const std::string file = add("P/A", { "b" });
    EXPECT_TRUE(reloadRegenerates());
    fs::rename(file, packages.folder / "P/B.tmLanguage"); // keeps its time and its place in the list
    packages.rescan();
    EXPECT_TRUE(reloadRegenerates());
    EXPECT_EQ(opens(L"f.b"), "B");
}
