#include "tests/support/log_capture.h"
#include "tests/support/package_fixture.h"
#include "tests/support/value_literal.h"
#include "tests/ui/settings/catalogue_fixture.h"
#include "ui/settings/load_value.h"
#include "ui/settings/merge_trees.h"
#include "ui/settings/platform_variants.h"

using testing::HasSubstr;

namespace
{

struct load_result
{
    std::optional<value> combined;
    std::vector<error> errors;
};

void start_load(package_fixture& packages, const char* name, bool merge, load_result* result)
{
    struct callback : load_value_callback
    {
        void value_loaded(const_substring, value& v, const std::vector<error>& errors) override
        {
            *result = { std::move(v), errors };
        }
        load_result* result;
    };
    auto receiver = std::make_unique<callback>();
    receiver->result = result;
    load_and_merge_value(name, merge, packages.packages(), packages.file_system(), std::move(receiver));
}

load_result load(package_fixture& packages, const char* name, bool merge)
{
    load_result result;
    start_load(packages, name, merge, &result);
    drain_main_queue();
    return result;
}

TEST(PlatformVariants, ComeInTheOrderOfOverriding)
{
    package_fixture packages;
    const texts shared = { "Default/P.x", "Default/P (Linux).x", "Default/sub/P.x", "Alpha/P (Linux).x",
                           "Other/P.x",   "UserTools/P.x",       "Zed/P.x",         "User/P.x" };
    const texts users_others = { "User/P (Linux).x", "User/sub/P.x" };
    for (const texts& names : { shared, users_others, { "Other/P (OSX).x", "Other/p.x", "Other/Pa.x", "Other/P" } })
        for (const std::string& name : names)
            packages.write(name, "");
    const auto scan = [&](const char* name, bool include_user_subfolders) {
        std::vector<const catalogue::file*> files;
        scan_with_platform_variants(packages.packages(), name, include_user_subfolders, &files);
        return relative_paths(files);
    };

    EXPECT_EQ(scan("P.x", false), shared);
    texts all = shared;
    all.insert(all.end(), users_others.begin(), users_others.end());
    EXPECT_EQ(scan("P.x", true), all);
    EXPECT_EQ(scan("P", true), texts{});
}

TEST(MergeTrees, WalksForwardOnce)
{
    const struct
    {
        const char *into, *from, *expected;
    } cases[] = {
        { "[{'id':'file'}, {'id':'edit','a':[1]}]", "[{'id':'edit','a':[2],'b':3}]",
          "[{'id':'file'}, {'id':'edit','a':[2],'b':3}]" },
        { "[0, {'id':'file'}, {'id':'edit'}]", "[1, {'id':'file'}, {'id':''}, {'id':2}]",
          "[0, 1, {'id':'file'}, {'id':''}, {'id':2}, {'id':'edit'}]" },
        // An id without a partner uses up the walk.
        { "[{'id':'file'}, {'id':'edit'}]", "[{'id':'help'}, {'id':'file','a':1}]",
          "[{'id':'file'}, {'id':'edit'}, {'id':'help'}, {'id':'file','a':1}]" },
        { "[{'id':'a','children':[{'id':'b'}]}]", "[{'id':'a','children':[{'id':'b','c':1}, 2]}]",
          "[{'id':'a','children':[{'id':'b','c':1}, 2]}]" },
        { "[{'id':'a'}]", "[{'id':'a','children':[1]}]", "[{'id':'a','children':[1]}]" },
        { "[{'id':'a'}]", "[{'id':'a','children':5}]", "[{'id':'a','children':[]}]" },
        { "null", "[1]", "[1]" },
        { "{}", "[1]", "{}" },
    };
    for (const auto& c : cases)
    {
        value into = parsed(c.into);
        const value from = parsed(c.from);
        merge_trees(&into, &from);
        EXPECT_EQ(into, parsed(c.expected)) << c.from;
    }
}

TEST(LoadValue, JoinsOrMergesInPackageOrder)
{
    package_fixture packages;
    packages.write("User/Main.menu", R"([{"id": "a", "by": "user"}])");
    packages.write("Default/Main.menu", R"([{"id": "a", "by": "default"}])");
    packages.write("Default/Main (Linux).menu", "[1]");

    EXPECT_EQ(load(packages, "Main.menu", false).combined,
              parsed("[{'id':'a','by':'default'}, 1, {'id':'a','by':'user'}]"));
    EXPECT_EQ(load(packages, "Main.menu", true).combined, parsed("[1, {'id':'a','by':'user'}]"));
}

TEST(LoadValue, PassesOneFileOnButNeedsArraysOfSeveral)
{
    package_fixture packages;
    load_result at_once;
    start_load(packages, "a.keys", false, &at_once);
    EXPECT_EQ(at_once.combined, parsed("[]"));

    packages.write("Default/a.keys", "{}");
    EXPECT_EQ(load(packages, "a.keys", false).combined, parsed("{}"));

    packages.write("User/a.keys", "{}");
    const log_capture log;
    const load_result both = load(packages, "a.keys", false);
    EXPECT_EQ(both.combined, parsed("[]"));
    EXPECT_TRUE(both.errors.empty());
    EXPECT_THAT(log.text(), HasSubstr("found 2 files for base name a.keys\ntop level value must be an array"));
}

TEST(LoadValue, GoesOnWithoutFilesThatFail)
{
    package_fixture packages;
    packages.write("Default/a.keys", "[1]");
    packages.write("Broken/a.keys", "[2]\n  x");
    packages.write("User/a.keys", "[3]");
    std::filesystem::remove(packages.write("Gone/a.keys", "[4]"));

    const load_result result = load(packages, "a.keys", false);
    EXPECT_EQ(result.combined, parsed("[1, 3]"));
    texts messages;
    for (const error& e : result.errors)
        messages.push_back(e.format());
    EXPECT_THAT(messages,
                testing::UnorderedElementsAre(
                    testing::AllOf(HasSubstr("Error trying to parse file: Unexpected trailing characters in "),
                                   HasSubstr("/Broken/a.keys:2:3")),
                    HasSubstr("No data")));
}

} // namespace
