#include "application/find/file_search.h"
#include "application/find/text_file_reader.h"
#include "base/process_locale.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"
#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/editing/find_replace.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <sys/stat.h>

namespace
{

using namespace std::literals;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class FileSearch : public testing::Test
{
protected:
    FileSearch()
    {
        init_process_locale();
        start_main_loop();
    }

    search_spec spec(const std::wstring& text, unsigned flags = 0, const std::string& where = ".") const
    {
        search_spec made{ text, std::make_unique<file_pattern>(text, flags) };
        made.scope.places = search_places::parse(where, files.path());
        return made;
    }

    // With the paths from the folder on.
    std::string report(search_spec wanted)
    {
        std::wstring text;
        bool done = false;
        const auto on_text = [&](std::wstring_view piece) {
            text += piece;
            longest_piece = std::max(longest_piece, piece.size());
        };
        file_search::start(std::move(wanted), { on_text, [&](search_outcome) { done = true; } });
        EXPECT_TRUE(run_until([&] { return done; }, std::chrono::minutes(3)));
        std::string result = toUtf8(text);
        zevur::replace(result, files.path() + '/', "");
        return result;
    }

    void write_many_matches(size_t lines) const
    {
        std::string text;
        while (lines-- > 0)
            text += "x and x\n";
        files.write("many.txt", text);
    }

    const temp_dir files;
    size_t longest_piece = 0;
};

TEST_F(FileSearch, ShowsMatchesWithTheirContext)
{
    files.write("a.txt", "1\n2\n3\nneedle needle\n5\nNeedle\n7\n8\n9\n10\n11\n12\n13\nneedle\n15\n16\n17\n18\nneedle");
    files.write("b.txt", "nothing");
    files.write("c.txt", "needle" + std::string(2000, '.') + "\r\n\r\n");
    EXPECT_EQ(report(spec(L"needle")), "Searching 3 files for \"needle\"\n"
                                       "\n"
                                       "a.txt:\n"
                                       "    2  2\n"
                                       "    3  3\n"
                                       "    4: needle needle\n"
                                       "    5  5\n"
                                       "    6: Needle\n"
                                       "    7  7\n"
                                       "    8  8\n"
                                       " .....\n"
                                       "   12  12\n"
                                       "   13  13\n"
                                       "   14: needle\n"
                                       "   15  15\n"
                                       "   16  16\n"
                                       "   17  17\n"
                                       "   18  18\n"
                                       "   19: needle\n"
                                       "\n"
                                       "c.txt:\n"
                                       "    1: needle" +
                                           std::string(994, '.') +
                                           "\n"
                                           "    2  \n"
                                           "\n"
                                           "6 matches in 2 files\n");
}

TEST_F(FileSearch, ReadsFilesAsDocumentsDo)
{
    files.write("utf8", "un\ncafé");
    files.write("western", "un\r\ncaf\xE9");
    files.write("wide", "\xFF\xFEu\0n\0\r\0c\0a\0f\0\xE9\0"s);
    const std::string text = report(spec(L"un\nCAFÉ"));
    EXPECT_THAT(text, testing::StartsWith("Searching 3 files for \"un\\nCAFÉ\"\n"));
    EXPECT_THAT(text, EndsWith("wide:\n    1: un\n    2  café\n\n3 matches in 3 files\n"));
}

// Falling back to another encoding is logged, which shows that a file has been decoded.
TEST_F(FileSearch, DecodesNoFileThatLacksTheText)
{
    files.write("western", "caf\xE9 au lait");
    const log_capture log;
    report(spec(L"needle"));
    EXPECT_THAT(log.text(), Not(HasSubstr("fallback")));
    report(spec(L"lait"));
    EXPECT_THAT(log.text(), HasSubstr("fallback"));
}

TEST_F(FileSearch, PassesOverWhatIsNoText)
{
    files.write("text", "needle");
    files.write("empty", "");
    files.write("binary", "needle\0\0\0\0\x01\x02"s);
    for (const auto& [name, start] : { std::pair("huge text", "needle"s), { "huge binary", "needle\0\0\0\x01"s } })
        std::filesystem::resize_file(files.write(name, start + std::string(300'000, '\n')),
                                     text_file_reader::max_file_size + 1);
    ASSERT_EQ(mkfifo((files / "pipe").c_str(), 0600), 0);
    std::filesystem::create_symlink(".", files / "loop");
    std::filesystem::create_symlink("nowhere", files / "dangling");
    EXPECT_THAT(report(spec(L"needle", 0, "., pipe, missing")),
                EndsWith("text:\n    1: needle\n\n"
                         "1 match in 1 file (left out: 1 file above 64 MB; the console names them)\n"));
}

TEST_F(FileSearch, ListsThePlaces)
{
    for (const char* name : { "a.c", "a.o", "b.h", "src/c.c", "src/gen/d.c", ".git/e" })
        files.write(name, "");
    const struct
    {
        const char* where;
        const char* expected;
    } cases[] = {
        { ".", "a.c b.h src/c.c src/gen/d.c " },
        { " src/ , b.h,src/c.c", "src/c.c src/gen/d.c b.h " },
        { "a.o, .git", "a.o .git/e " }, // what is named is searched, whatever the settings say
        { "., *.c, -a*", "src/c.c src/gen/d.c " },
        { "., -gen/, -", "a.c b.h src/c.c " },
        { "src, -src", "src/c.c src/gen/d.c " },
        { "", "<untitled 1> src/gen/d.c " },
        { "*.c", "src/gen/d.c " },
        { "-src", "<untitled 1> " },
    };
    for (const auto& c : cases)
    {
        search_scope scope{ .places = search_places::parse(c.where, files.path()),
                            .excluded_folders = { parse_pattern(".git") },
                            .excluded_files = { parse_pattern("*.o") } };
        if (scope.places.open_files)
            scope.open_names = { "<untitled 1>", files / "src/gen/d.c" };
        std::string listed;
        for (const std::string& name : scope.list_files(false))
            listed += name + ' ';
        zevur::replace(listed, files.path() + '/', "");
        EXPECT_EQ(listed, c.expected) << c.where;
    }
}

TEST_F(FileSearch, GoesOnAfterAPatternHasExploded)
{
    files.write("a", std::string(60, 'a') + "cb");
    files.write("b", "aab");
    const log_capture log;
    EXPECT_THAT(report(spec(L"(a+)+b", FIND_REGEX)),
                EndsWith("1: aab\n\n1 match in 1 file "
                         "(left out: 1 file in which the pattern gave up; the console names them)\n"));
    EXPECT_THAT(log.text(), HasSubstr(files / "a"));
}

TEST_F(FileSearch, DeliversAMillionMatchesInSmallPieces)
{
    write_many_matches(500'000);
    EXPECT_THAT(report(spec(L"x")), EndsWith("\n 500000: x and x\n\n1000000 matches in 1 file\n"));
    EXPECT_LT(longest_piece, 100'000u);
}

TEST_F(FileSearch, SaysNothingOnceCancelled)
{
    write_many_matches(500'000);
    for (const int pieces_wanted : { 0, 2 })
    {
        int pieces = 0;
        const std::weak_ptr<file_search> search = file_search::start(
            spec(L"x"), { [&](std::wstring_view) { ++pieces; }, [](search_outcome) { ADD_FAILURE(); } });
        if (pieces_wanted > 0)
        {
            ASSERT_TRUE(run_until([&] { return pieces >= pieces_wanted; }));
        }
        const int pieces_before = pieces;
        search.lock()->cancel();
        ASSERT_TRUE(run_until([&] { return search.expired(); }));
        EXPECT_EQ(pieces, pieces_before);
    }
}

} // namespace
