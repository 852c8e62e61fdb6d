#include "zuradev/ui/text/scope/auto_indent.h"

#include "tests/support/log_capture.h"
#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/ui/text/scope/meta_info.h"

#include <gmock/gmock.h>

namespace
{

class IndentationRules : public testing::Test
{
protected:
    void define(const std::string& selector, const xml::Entries& settings)
    {
        packages.write("User/" + selector + ".tmPreferences",
                       xml::plist(xml::dict({ { "scope", selector }, { "settings", xml::dict(settings) } })));
    }

    package_fixture packages;
    Running<MetaInfoManager> metadata;
    ScopeTable scope;
    AutoIndent rules;
};

TEST_F(IndentationRules, MatchFromTheStartOfTheLine)
{
    define("a", { { "increaseIndentPattern", "\\{" },
                  { "decreaseIndentPattern", "" },
                  { "cancelCompletion", "^$" },
                  { "indentParens", "<integer>1</integer>" },
                  { "preserveIndent", "<true/>" } });
    EXPECT_TRUE(rules.increaseIndent(L"{ x", scope("a")));
    EXPECT_FALSE(rules.increaseIndent(L"x {", scope("a")));
    EXPECT_FALSE(rules.increaseIndent(L"{", scope("b")));
    EXPECT_FALSE(rules.increaseIndent(L"{", nullptr));
    EXPECT_FALSE(rules.decreaseIndent(L"", scope("a")));
    EXPECT_TRUE(rules.cancelCompletion({}, scope("a")));
    EXPECT_FALSE(rules.indentBracketsParen(scope("a")));
    EXPECT_TRUE(rules.preserveIndent(scope("a")));
}

TEST_F(IndentationRules, DoNotHoldWhenTheyAreFaulty)
{
    define("a", { { "increaseIndentPattern", "(" }, { "decreaseIndentPattern", "(a*)*\\1b" } });
    log_capture log;
    EXPECT_FALSE(rules.increaseIndent(L"(", scope("a")));
    EXPECT_FALSE(rules.increaseIndent(L"(", scope("a.inner")));
    EXPECT_FALSE(rules.decreaseIndent(std::wstring(60, 'a'), scope("a")));
    EXPECT_THAT(log.lines(), testing::SizeIs(2));
}

} // namespace
