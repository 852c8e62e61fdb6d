#include "application/overlay/symbols.h"

#include "tests/support/log_capture.h"
#include "tests/support/view_fixture.h"

#include <gmock/gmock.h>

namespace
{

std::string preference(const std::string& scope, const std::string& show, const std::string& transformation = "")
{
    return "<plist><dict><key>scope</key><string>" + scope + "</string><key>settings</key><dict>" +
           "<key>showInSymbolList</key>" + show + "<key>symbolTransformation</key><string>" + transformation +
           "</string></dict></dict></plist>";
}

TEST(Symbols, FollowTheLanguageMetadata)
{
    struct
    {
        std::string preference;
        std::vector<std::string> names;
        const char* logged = "";
    } cases[] = {
        { preference("nothing", "<true/>"), { "one", "two" } },
        { preference("comment", "<integer>1</integer>"), { "one", "/* a b */", "two" } },
        { preference("entity.name.function", "<integer>0</integer>"), {} },
        { preference("comment", "<true/>", "s/[*\\/]//g; s/a/z/"), { "one", " z b ", "two" } },
        { preference("comment", "<true/>", "s/[\\s\\S]*//"), { "one", "two" } },
        { preference("comment", "<true/>", "s/a/z/; s/(//"), { "one", "/* a b */", "two" }, "regex error: " },
    };

    engine_fixture engine({ "C++" });
    const view_fixture f("int one() {}\n/* a\nb */\nint two() {}", "{'syntax': 'Packages/C++/C.tmLanguage'}");
    for (const auto& c : cases)
    {
        engine.write("User/Symbols.tmPreferences", c.preference);
        const log_capture log;
        std::vector<std::string> names;
        for (const auto& [region, name] : get_symbols(f.view))
            names.push_back(name);
        EXPECT_EQ(names, c.names) << c.preference;
        EXPECT_THAT(log.text(), testing::HasSubstr(c.logged));
    }
}

} // namespace
