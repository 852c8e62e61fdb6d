#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "ui/model/notifications.h"
#include "zuradev/ui/text/style/styler_manager.h"

#include <gmock/gmock.h>

namespace
{

constexpr wchar_t path[] = L"Packages/User/A.tmTheme";

std::string globals(const xml::Entries& settings)
{
    return xml::dict({ { "settings", xml::dict(settings) } });
}

std::string rule(const std::string& scope, const xml::Entries& settings)
{
    return xml::dict({ { "scope", scope }, { "settings", xml::dict(settings) } });
}

std::string schemeOf(const std::vector<std::string>& elements)
{
    return xml::dict({ { "settings", xml::array(elements) } });
}

fcolor named(const char* name)
{
    return to_fcolor(parseColour(name));
}

struct Stylers : testing::Test
{
    SP<Styler> load(const std::string& top)
    {
        packages.write("User/A.tmTheme", xml::plist(top));
        return manager->load(path);
    }

    package_fixture packages;
    Running<StylerManager> manager;
    ScopeTable scope;
};

} // namespace

TEST_F(Stylers, EachPropertyComesFromTheBestRuleThatSetsIt)
{
    const SP<Styler> styler = load(schemeOf({
        globals({ { "foreground", "#999" }, { "background", "#fff" } }),
        rule("string.quoted", { { "foreground", "#111" } }),
        rule("string", { { "foreground", "#222" }, { "background", "#eee" } }),
        rule("source", { { "fontStyle", "bold  Italic" } }),
        rule("comment", { { "foreground", "#333" }, { "fontStyle", "" } }),
        rule("comment", { { "foreground", "#444" }, { "background", "white" } }),
        rule("keyword", { { "foreground", "no colour" }, { "fontStyle", "italic" } }),
        rule("invalid", { { "foreground", "#ff010180" } }),
        rule("(source", { { "foreground", "#555" } }),
        "<dict/>",
        globals({ { "foreground", "#777" } }),
    }));
    struct
    {
        const char* scope;
        const char* foreground;
        const char* background;
        bool bold, italic;
    } cases[] = {
        { "text", "#777", nullptr, false, false },
        { "source", "#777", nullptr, true, false },
        { "source string.quoted.double", "#111", "#eee", true, false },
        { "source string comment", "#444", nullptr, false, false }, // its background is the scheme's
        { "source string keyword", "#222", "#eee", false, true },
        { "invalid", "#ff7f7f", nullptr, false, false },
    };
    for (auto& c : cases)
    {
        Style expected(named(c.foreground));
        expected.background = named(c.background ? c.background : "white");
        expected.defaultBackground = !c.background;
        expected.bold = c.bold;
        expected.italic = c.italic;
        EXPECT_EQ(*styler->style(scope(c.scope)), expected) << c.scope;
    }
    EXPECT_EQ(styler->style(nullptr), styler->style(scope("text")));
    EXPECT_THAT(packages.shown_errors(), testing::IsEmpty());
}

TEST_F(Stylers, RememberScopesByIdUntilTheyAreReset)
{
    const SP<Styler> styler = load(schemeOf({ rule("string", { { "foreground", "red" } }) }));
    const Style* red = styler->style(scope("string.a"));
    EXPECT_EQ(styler->style(scope("source string.b")), red);

    ScopeTable otherGrammar;
    const NameStack sameId = otherGrammar("comment");
    EXPECT_EQ(styler->style(sameId), red);
    EXPECT_NE(manager->load(path)->style(sameId), red);
    styler->resetNameCache();
    EXPECT_NE(styler->style(sameId), red);
    EXPECT_EQ(styler->style(otherGrammar("string")), red);
}

TEST_F(Stylers, ShareASchemeUntilItsFileChanges)
{
    int reloads = 0;
    subscribe_to_notifications(this, "reload_file_settings", [&](const value&) { ++reloads; });

    const SP<Styler> first = load(schemeOf({ globals({ { "background", "red" } }) }));
    EXPECT_EQ(&manager->load(path)->colourScheme(), &first->colourScheme());
    packages.write("User/Never loaded.tmTheme", "");
    EXPECT_EQ(reloads, 0);

    EXPECT_EQ(load(schemeOf({ globals({ { "background", "blue" } }) }))->colourScheme().background, named("blue"));
    EXPECT_EQ(first->colourScheme().background, named("red"));
    EXPECT_EQ(reloads, 1);
    packages.remove("User/A.tmTheme");
    EXPECT_EQ(reloads, 2);

    EXPECT_EQ(manager->load(path)->selectorStyler, manager->defaultStyler()->selectorStyler);
    packages.write("User/A.tmTheme", "<dict>");
    EXPECT_EQ(reloads, 3) << "its holders are to look whether it has come back";
    unsubscribe_from_notifications(this);
}

TEST_F(Stylers, AFaultySchemeIsReportedAndGivesTheDefault)
{
    const SP<SelectorStyler> builtIn = manager->defaultStyler()->selectorStyler;
    EXPECT_EQ(manager->load(L"")->selectorStyler, builtIn);
    EXPECT_THAT(packages.shown_errors(), testing::IsEmpty());

    const char* const malformed = "Unable to open color scheme Packages/User/A.tmTheme: malformed plist";
    struct
    {
        std::string top;
        std::string reason;
    } cases[] = {
        { "<dict>", "Error parsing plist xml: " },
        { "<dict/>", "Malformed color scheme" },
        { "<array/>", malformed },
        { xml::dict({ { "settings", "text" } }), malformed },
        { schemeOf({ "text" }), malformed },
        { schemeOf({ rule("<true/>", {}) }), malformed },
        { schemeOf({ rule("a", { { "foreground", "<true/>" } }) }), malformed },
        { schemeOf({ globals({ { "shadowWidth", "<integer>3</integer>" } }) }), malformed },
    };
    for (auto& c : cases)
    {
        // Another error in between, or a repeat would not be shown.
        EXPECT_EQ(manager->load(L"Packages/Missing.tmTheme")->selectorStyler, builtIn);
        EXPECT_EQ(load(c.top)->selectorStyler, builtIn) << c.top;
        ASSERT_THAT(packages.shown_errors(), testing::Not(testing::IsEmpty()));
        EXPECT_THAT(packages.shown_errors().back(),
                    testing::StartsWith("Error loading colour scheme Packages/User/A.tmTheme: " + c.reason));
    }
    EXPECT_NE(load(schemeOf({}))->selectorStyler, builtIn);
}
