// Views with real fonts, in real pixels. CORVANE_TEST_PICTURES names a folder for the pictures.

#include "tests/support/painted_view.h"
#include "tests/support/random_input.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/render/token_renderer.h"

#include <gtest/gtest.h>

namespace
{

constexpr const char* sample =
    R"(// Unlike realpath, this also follows a link to a file that is not there yet. TODO: say so.
std::string follow_links(std::filesystem::path path)
{
    std::error_code no_link;
    for (int i = 0; i < max_links; ++i)
    {
        const std::filesystem::path next = read_symlink(path, no_link);
        if (no_link)
            break;

        path = path.parent_path() / next;
    }
    return path;
}

bool is_regular(const unique_fd& file)
{
    struct stat status;
    return fstat(file.get(), &status) == 0 && S_ISREG(status.st_mode);
}

std::string system_temporary_folder()
{
	const char* folder = std::getenv("TMPDIR");	// indented by a tab
	return folder && *folder ? folder : "/tmp";
}

/* Ångström, naïve, Ελληνικά, кириллица, 日本語のテキスト, 한국어, )"
    "e\u0301 a\u0308, \U0001F600 \U00013000 \uE000, \x01\x1B"
    R"( */
void report()
{
    log_helper() << "A line that is too long for the view goes on below, indented a little further than it began" << 1.5e3;
}
)";

SelectionRegion find(const painted_view& f, const wchar_t* pattern)
{
    return f.buffer->findFrom(pattern, 0, 0);
}

// One of everything that a view can show.
void decorate(painted_view& f)
{
    f.view->fold(find(f, L"\n    struct stat[^}]*"));
    f.view->mutableSelectionSet() = SelectionSet(find(f, L"next = [^}]*path = "));
    f.view->mutableSelectionSet().add(find(f, L"; *\t// indented"));
    f.view->mutableSelectionSet().add({ find(f, L"report").a, find(f, L"report").a });

    AuxSelection& found = f.view->selection()->auxSelection("find");
    found = { {}, f.buffer->intern(""), {}, AuxSelection::UseHighlightStyle | AuxSelection::DrawOutlined };
    f.buffer->findAll(L"\\bfolder\\b", 0, found.regions);
    f.view->selection()->auxSelection("bookmarks") = { SelectionSet(find(f, L"follow_links")),
                                                       f.buffer->intern("entity.name.function"),
                                                       f.buffer->intern("bookmark"), AuxSelection::Hidden };
    f.view->selection()->auxSelection("note") = { SelectionSet(find(f, L"max_links")), f.buffer->intern("string") };

    const picture first(f.width, f.height);
    f.paint(first);
    drain_main_queue(); // the images
}

} // namespace

TEST(Painting, APartialRepaintGivesThePixelsOfAWholeOne)
{
    engine_fixture engine(painted_view::packages);
    random_input random;
    for (const std::string scheme : { "Night", "Day" })
        for (const int scale : { 1, 2 })
        {
            painted_view f(
                engine, sample, 900, 660,
                "{'word_wrap': true, 'rulers': [80], 'color_scheme': 'Packages/Color Scheme - Default/Rookery " +
                    scheme + ".tmTheme'}");
            decorate(f);
            const picture shown(f.width + 100, f.height, scale);
            f.paint(shown);
            f.paint_minimap(shown, { 900, 0, 1000, 660 });
            shown.keep(scheme + std::to_string(scale));

            // With a lone caret there are brackets and an active guide.
            if (scale == 2)
                f.view->mutableSelectionSet() = SelectionSet({ find(f, L"break").a, find(f, L"break").a });
            if (scheme == "Day")
                f.set("{'line_padding_top': -2, 'line_padding_bottom': -3, 'font_size': 17, 'word_wrap': false,"
                      " 'font_options': ['bold'], 'draw_white_space': 'all', 'indent_guide_options': ['draw_normal', "
                      "'draw_active']}");
            f.view->setTranslation({ double(random.below(30)), double(random.below(50)) }, false);

            const picture whole(f.width, f.height, scale), pieces(f.width, f.height, scale);
            f.paint(whole);
            whole.keep(scheme + std::to_string(scale) + "-scrolled");
            for (double top = 0, bottom; top < f.height; top = bottom)
            {
                bottom = top + 1 + double(random.below(30));
                const auto cut = double(random.below(f.width));
                f.paint(pieces, rect{ 0, top, cut, bottom });
                f.paint(pieces, rect{ cut, top, double(f.width), bottom });
            }
            EXPECT_EQ(pieces.difference(whole), recti()) << scheme << scale;
        }
}

TEST(Painting, OddSettingsAndTextsStayInsideTheClip)
{
    const char* const settings[] = {
        "{'tab_size': 1024, 'draw_white_space': 'all'}",
        "{'font_face': 'No Such Font', 'font_size': 2}",
        "{'font_size': 128, 'font_options': ['no_antialias', 'italic']}",
        "{'font_face': 'Serif', 'font_size': 17.3, 'word_wrap': true, 'wrap_width': 0.01}",
        "{'line_padding_top': -1000, 'margin': -30}",
        "{'line_padding_bottom': 1e9, 'rulers': [-5, 1e30]}",
    };
    std::wstring odd = { L'\t',    0,        1,           L'\r',  0x7F,   0xD800, 0xDFFF,
                         0x10FFFF, 0x110000, wchar_t(-1), 0x200B, 0x202E, L'\n' };
    odd += std::wstring(3000, L' ') + L"x\n" + std::wstring(50'000, L'y');

    engine_fixture engine(painted_view::packages);
    for (const char* options : settings)
        for (const int textWidth : { 0, 1, 300 })
        {
            painted_view f(engine, sample, 300, 200, options);
            f.buffer->storage().insertCharacters(0, odd);
            f.view->mutableSelectionSet() = SelectionSet({ 2, f.buffer->size() });
            f.resize(textWidth, 200);

            const picture target(400, 300, 2);
            f.paint(target, rect{ 10, 10, 290, 190 });
            f.view->setTranslation(f.view->maximumTranslation(), false);
            f.paint(target, rect{ 10, 10, 290, 190 });
            f.paint_minimap(target, { 200, 10, 290, 190 });
            EXPECT_EQ(target.ink(), (recti{ 20, 20, 580, 380 })) << options;
        }
}

// The regions of a set share one walk over the text, and a set by itself has a walk of its own.
TEST(Painting, ASetLooksAsItsRegionsByThemselves)
{
    engine_fixture engine(painted_view::packages);
    std::wstring text = L"0,1,00,\U0001F600,e\u0301,\t0\tW W\n";
    for (int i = 0; i < 7; ++i)
        text += text;
    std::replace(text.begin() + std::ssize(text) / 2, text.end(), L'\n', L';');

    for (const char* options : { "{'word_wrap': true}", "{'word_wrap': false, 'draw_white_space': 'all'}" })
    {
        painted_view f(engine, sample, 700, 900, options);
        f.buffer->storage().insertCharacters(f.buffer->size(), text);
        f.view->fold(find(f, L"00,.*;"));
        const auto draw = [&](const picture& target, const std::vector<StyledRegions>& regions, bool inMinimap) {
            const px_canvas::Loan loan(g_canvas, target.context);
            const SelectionSet none;
            f.view->layout()->draw(g_canvas, f.view->viewArea(),
                                   { .selection = none, .regions = regions, .inMinimap = inMinimap }, f.view->style());
        };

        for (const wchar_t* pattern : { L"0", L"[^,]", L"\\w+\\s*", L"(?s).{90}", L"\\s" })
            for (const bool inMinimap : { false, true })
            {
                SelectionSet all;
                f.buffer->findAll(pattern, 0, all);
                const std::vector<SelectionRegion> regions(all.begin(), all.end());
                std::vector<SelectionSet> alone;
                for (const SelectionRegion region : regions)
                    alone.emplace_back(region);
                std::vector<StyledRegions> each;
                for (const SelectionSet& one : alone)
                    each.push_back({ { .style = f.view->style().highlightStyle }, &one });

                const picture shared(f.width, f.height), separate(f.width, f.height);
                draw(shared, { { { .style = f.view->style().highlightStyle }, &all } }, inMinimap);
                draw(separate, each, inMinimap);
                EXPECT_EQ(shared.difference(separate), recti()) << toUtf8(pattern) << options;
                EXPECT_FALSE(shared.ink().empty());
            }
    }
}
