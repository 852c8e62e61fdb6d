#include "zuradev/ui/control/results.h"

#include "base/path.h"
#include "tests/support/log_capture.h"
#include "tests/support/temp_dir.h"
#include "tests/support/view_fixture.h"
#include "zuradev/core/notification_manager.h"

#include <gmock/gmock.h>

void PrintTo(const result_desc& result, std::ostream* out)
{
    *out << result.file << ':' << result.line << ':' << result.col;
}

namespace
{

using results = std::vector<result_desc>;

constexpr char build_output[] = "{'result_file_regex': '^(.+?):([0-9]+):?([0-9]+)?: (.*)$', 'result_base_dir': '~/p'}";
constexpr char search_output[] = "{'result_file_regex': '^([/<].*):$', 'result_line_regex': '^ +([0-9]+):'}";

class Results : public testing::Test
{
protected:
    static std::wstring status() { return NotificationManager::instance()->statusMessage(); }

    engine_fixture engine;
    results reported;
    const result_function report = [this](const std::string& path, int line, int column) {
        reported.push_back({ path, line, column });
    };
};

TEST_F(Results, AreReadFromTheLineOfTheCaret)
{
    struct
    {
        const char* options;
        const char* text;
        results expected;
    } cases[] = {
        { build_output, "make\nsrc/../a.c:12:5: wro|ng\n", { { convert_from_native_path("~/p/a.c"), 12, 5 } } },
        { build_output, "|/a.c:3: wrong", { { "/a.c", 3, 0 } } },
        { build_output, "/a.c:3: wrong\nma|ke", {} },
        { search_output, "/a:\n  1: x\n/b:\n  2  y\n  3: z|", { { "/b", 3, 0 } } },
        { search_output, "<untitled 7>:\n|  3: z", { { "<untitled 7>", 3, 0 } } },
        { search_output, "/a|:\n  1: x", { { "/a", 0, 0 } } },
        { search_output, "/a:\n  2  y|", {} },
        { search_output, "/a:\n  0: y|", {} },
        { search_output, "\n  1: x|\n/a:", {} },
        { "{'result_line_regex': '(1)'}", "1|", {} },
    };
    for (const auto& c : cases)
    {
        reported.clear();
        view_fixture f(c.text, c.options);
        EXPECT_EQ(find_result(f.view, f.view->selectionSet().back().b, report), !c.expected.empty()) << c.text;
        EXPECT_EQ(reported, c.expected) << c.text;
    }
}

TEST_F(Results, StartFromTheFolderThatMakeHasEntered)
{
    const temp_dir top;
    for (const char* name : { "a.c", "lib/a.c", "lib/b.c", "app/c.c" })
        top.write(name, "");
    const auto make = [&](const std::string& verb, const std::string& folder) {
        return "make[1]: " + verb + "ing directory '" + top / folder + "'\n";
    };
    const std::string error = ":1: wrong\n";
    view_fixture f("a.c" + error + make("Enter", "lib") + "a.c" + error + make("Enter", "app") + "b.c" + error +
                       make("Leav", "lib") + "c.c" + error + make("Leav", "app") + "a.c" + error + "gone.c" + error +
                       "ninja: Entering directory `app'\nc.c" + error,
                   "{'result_file_regex': '^([a-z./]+):([0-9]+): ', 'result_base_dir': '" + top.path() + "'}");
    results all;
    find_all_results(f.view, &all);
    results expected;
    for (const char* name : { "a.c", "lib/a.c", "lib/b.c", "app/c.c", "a.c", "gone.c", "app/c.c" })
        expected.push_back({ top / name, 1, 0 });
    EXPECT_EQ(all, expected);
}

TEST_F(Results, AreSteppedThroughToTheirEnds)
{
    view_fixture f("|/a:1: first\nnoise\n/b:2: second\n", build_output);
    EXPECT_TRUE(find_next_result(f.view, true, report));
    EXPECT_TRUE(find_next_result(f.view, true, report));
    EXPECT_EQ(status(), L"second");

    EXPECT_FALSE(find_next_result(f.view, true, report));
    EXPECT_EQ(status(), L"No more results");
    EXPECT_EQ(f.marked(), "/a:1: first\nnoise\n«/b:2: second»\n");

    EXPECT_TRUE(find_next_result(f.view, false, report));
    EXPECT_FALSE(find_next_result(f.view, false, report));
    EXPECT_EQ(reported, (results{ { "/a", 1, 0 }, { "/b", 2, 0 }, { "/a", 1, 0 } }));
    EXPECT_TRUE(find_next_result(f.view, true, nullptr));
}

TEST_F(Results, ShowTheirStartWhenTheyAreLong)
{
    view_fixture f("|/a:1: " + std::string(100, 'x'), build_output);
    EXPECT_TRUE(find_next_result(f.view, true, report));
    EXPECT_EQ(f.view->translation(), point());
}

TEST_F(Results, AreListedWithoutRepeatsAndWithoutThoseOfNoFile)
{
    view_fixture f("  9: lost\n/a:\n  1: x\n  1: x\n  2: y\n  1: x\n\n/b:\n  4: z", search_output);
    results all;
    find_all_results(f.view, &all);
    EXPECT_EQ(all, (results{ { "/a", 1, 0 }, { "/a", 2, 0 }, { "/a", 1, 0 }, { "/b", 4, 0 } }));
}

TEST_F(Results, AreFoundByAPatternThatCrossesLines)
{
    view_fixture f("|make\n/a:1: first\nnoise\n/b:2: second\n", "{'result_file_regex': '^([^:]+):([0-9]+)'}");
    results all;
    find_all_results(f.view, &all);
    EXPECT_EQ(all, (results{ { "/a", 1, 0 }, { "/b", 2, 0 } }));
    EXPECT_TRUE(find_next_result(f.view, true, report));
    EXPECT_TRUE(find_next_result(f.view, true, report));
    EXPECT_EQ(reported, all);
}

TEST_F(Results, AreNoneWithAPatternThatIsBrokenOrExplodes)
{
    for (const std::string pattern : { "(a", "(a*)*(a*)*b" })
    {
        view_fixture f(std::string(200, 'a'), "{'result_file_regex': '" + pattern + "'}");
        const log_capture log;
        EXPECT_FALSE(find_result(f.view, 0, report));
        EXPECT_THAT(log.text(), testing::HasSubstr(" in regex: " + pattern));
        EXPECT_FALSE(find_next_result(f.view, true, report));
        find_all_results(f.view, &reported);
        EXPECT_EQ(reported, results{});
    }
}

} // namespace
