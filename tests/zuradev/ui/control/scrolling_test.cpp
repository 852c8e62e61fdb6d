#include "tests/support/text_control_fixture.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/editing/scoped_action.h"

namespace
{

// Every character is 10 by 10, and the text starts at the left edge.
constexpr char plain[] = "{'font_face': '#Null', 'line_padding_top': 0, 'line_padding_bottom': 0, 'gutter': false, "
                         "'margin': 0, 'word_wrap': false}";

class Scrolling : public desktop_test
{
protected:
    static std::string numbered_lines(int count, const std::string& tail = "")
    {
        std::string text;
        for (int i = 0; i < count; i++)
            text += std::to_string(i) + tail + "\n";
        return text;
    }

    static std::string top_line(const text_control_fixture& f)
    {
        f.area->update_layout();
        const int64_t start = f.text->window_to_position({ 0, 1 });
        return toUtf8(f.buffer->substr({ start, start + 2 }));
    }
};

TEST_F(Scrolling, TheTextLiesBesideTheGutterOrInTheMiddle)
{
    engine_fixture engine;
    const double numbers = view_fixture("abc").view->gutterWidth(true);
    struct
    {
        const char* options;
        double left;
    } cases[] = {
        { "{'gutter': false}", 4 },
        { "{'line_numbers': true}", 4 + numbers + 13 },
        { "{'line_numbers': true, 'fold_buttons': false}", 4 + numbers + 1 },
        { "{'gutter': false, 'draw_centered': true}", 4 + 83 },
        { "{'gutter': false, 'draw_centered': true, 'word_wrap': true, 'wrap_width': 10}", 4 + 48 },
        { "{'gutter': false, 'draw_centered': true, 'word_wrap': true, 'wrap_width': 80}", 4 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(calculate_text_area(view_fixture("abc", c.options).view, { 0, 5, 201, 50 }),
                  (rect{ c.left, 5, 201, 50 }))
            << c.options;
}

TEST_F(Scrolling, ReachesTheEndsOfTheText)
{
    text_control_fixture f(numbered_lines(99) + std::string(100, 'x'), plain);
    const auto furthest = [&] {
        f.area->scroll_to({ 1e6, 1e6 }, false, true);
        return f.view->renderTranslation();
    };
    f.set("{'scroll_past_end': true}");
    EXPECT_EQ(furthest(), (point{ 1020 - f.area->get_view_size().x, 990 }));
    f.set("{'scroll_past_end': false}");
    EXPECT_EQ(furthest().y, 1000 - f.area->get_view_size().y);
    f.set("{'word_wrap': true}");
    EXPECT_EQ(furthest(), (point{ 0, 1020 - 300 }));
}

TEST_F(Scrolling, FollowsTheWheelAndTheCaret)
{
    text_control_fixture f(numbered_lines(100), plain);
    f.shown.scroll({ 50, 50 }, { 0, 5 });
    EXPECT_EQ(top_line(f), "15");

    f.shown.type(std::string(60, 'x'));
    f.area->update_layout();
    EXPECT_GT(f.view->renderTranslation().x, 0);
    EXPECT_TRUE(f.text->clipped_window_space_bounds().contains(f.point_of(60)));
}

TEST_F(Scrolling, KeepsTheSameLineAtTheTop)
{
    text_control_fixture f(numbered_lines(100, " word word word word word word"), plain);
    f.area->scroll_to({ 0, 500 }, false, true);
    ASSERT_EQ(top_line(f), "50");

    {
        const ScopedAction action("", f.buffer);
        f.buffer->insertCharacters(0, L"new\nlines\n");
    }
    EXPECT_EQ(top_line(f), "50");
    f.view->fold({ 0, 200 });
    EXPECT_EQ(top_line(f), "50");
    f.set("{'word_wrap': true}");
    EXPECT_EQ(top_line(f), "50");

    const double wide = f.view->renderTranslation().y;
    f.area->set_bounds({ 0, 0, 150, 300 });
    EXPECT_EQ(top_line(f), "50");
    EXPECT_GT(f.view->renderTranslation().y, 2 * wide);

    f.set("{'font_face': 'Monospace', 'font_size': 20}");
    EXPECT_EQ(top_line(f), "50");
}

TEST_F(Scrolling, StaysWhereItIsWhenTheFileIsReadAgain)
{
    text_control_fixture f("", plain);
    const std::string path = f.services.write("User/a.txt", numbered_lines(100));
    begin_reading_files();
    f.buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(path), FileEncoding::Undefined));
    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    f.area->scroll_to({ 0, 500 }, false, true);
    ASSERT_EQ(top_line(f), "50");

    f.services.write("User/a.txt", numbered_lines(100, " changed"));
    f.buffer->revert();
    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    EXPECT_EQ(top_line(f), "50");
    f.buffer->undo();
    EXPECT_EQ(top_line(f), "50");
}

// As when a file is opened at a line, or a session is restored.
TEST_F(Scrolling, MayBeAskedForBeforeTheControlHasASize)
{
    editing_services services;
    for (const bool past_end : { true, false })
    {
        const std::string wrapping_lines = numbered_lines(100, std::string(100, 'x'));
        const auto text = make_sp<zuradev_text_control>(make_sp<TextBuffer>(fromUtf8(wrapping_lines)),
                                                        text_control_init_data{ services.loader() });
        text->view->options(make_sp<settings>(
            value_map{ { "font_face", "#Null" }, { "scroll_past_end", past_end }, { "word_wrap", true } }));
        const auto area = make_sp<scroll_area_control>(text, text.get());
        area->stick_to_top = area->stick_to_bottom = false;

        text->view->setTranslation({ 0, 1500 }, false);
        area->set_bounds({ 0, 0, 400, 300 });
        area->update_layout();
        EXPECT_EQ(text->view->renderTranslation(), (point{ 0, 1500 })) << past_end;

        {
            const ScopedAction action("", text->view->buffer());
            text->view->buffer()->insertCharacters(0, L"new\n");
        }
        area->update_layout();
        EXPECT_EQ(text->view->renderTranslation(), (point{ 0, 1500 + text->view->lineHeight() })) << past_end;
    }
}

} // namespace
