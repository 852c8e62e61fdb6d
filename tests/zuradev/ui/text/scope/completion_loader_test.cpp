#include "zuradev/ui/text/scope/completion_loader.h"

#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"

#include <gmock/gmock.h>

namespace
{

class CompletionFiles : public testing::Test
{
protected:
    std::string offered(const char* prefix, const char* scopeName)
    {
        drain_main_queue();
        std::vector<completion_loader::completion> found;
        loader->extract_completions(prefix, scope(scopeName), &found);
        std::string text;
        for (const auto& [trigger, contents] : found)
            text += trigger.str() + "=" + contents.str() + " ";
        return text;
    }

    package_fixture packages;
    ScopeTable scope;
    std::optional<completion_loader> loader{ std::in_place, packages.packages(), packages.file_system() };
};

TEST_F(CompletionFiles, OfferWhatFitsScopeAndPrefix)
{
    EXPECT_EQ(offered("", "source.c"), "");
    log_capture log;
    packages.write("A/a.corvane-completions", R"({"scope": "source.c", "completions":
        ["fooBar", {"trigger": "t", "contents": "c"}, {"contents": "no trigger"}, {"trigger": "u", "contents": 1}, 2, ""]})");
    packages.write("A/broken.corvane-completions", "{");
    packages.write("A/list.corvane-completions", "[]");
    packages.write("B/b.corvane-completions", R"({"scope": "source.c", "completions": ["later"]})");
    packages.write("B/c.corvane-completions", R"({"scope": 1, "completions": ["any"]})");

    EXPECT_EQ(offered("", "source.c"), "any= fooBar= t=c u= later= ");
    EXPECT_EQ(offered("", "text"), "any= ");
    EXPECT_EQ(offered("Fb", "source.c"), "fooBar= ");
    EXPECT_EQ(offered("bf", "source.c"), "");
    EXPECT_THAT(log.text(), testing::ContainsRegex("Error loading completion: .*parse file.*broken"));

    packages.remove("A");
    EXPECT_EQ(offered("", "source.c"), "any= later= ");
}

TEST_F(CompletionFiles, MayEndWhileTheyAreRead)
{
    packages.write("A/a.corvane-completions", R"({"completions": ["a"]})");
    loader->reload();
    loader.emplace(packages.packages(), packages.file_system());
    EXPECT_EQ(offered("", "text"), "a= ");
}

} // namespace
