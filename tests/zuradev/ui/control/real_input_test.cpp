#include "tests/support/text_control_fixture.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/reader_pool.h"

namespace
{

class RealInput : public desktop_test
{};

TEST_F(RealInput, TypesSelectsAndScrolls)
{
    text_control_fixture f("|", "{'syntax': 'Packages/C++/C.tmLanguage'}", { "C++" }, { 520, 300 });
    f.area->smooth_scrolling = true;
    const auto move_to = [&](int64_t position) {
        const point on_screen = px_window_position(f.shown->px_window()) + f.point_of(position);
        return "mousemove " + std::to_string(int(on_screen.x)) + " " + std::to_string(int(on_screen.y)) + " ";
    };
    const auto expect_after = [&](const std::string& input, const std::string& expected) {
        xdotool(input);
        EXPECT_TRUE(run_until([&] { return f.marked() == expected; })) << input << " gave " << f.marked();
    };

    expect_after("type 'if (a) {'", "if (a) {|");
    expect_after("key Return g o semicolon", "if (a) {\n\tgo;|");
    expect_after("key Left ctrl+shift+Left", "if (a) {\n\t»go«;");
    expect_after("key ctrl+x Up End space ctrl+v", "if (a) { go|\n\t;");
    ASSERT_FALSE(HasFailure());

    f.reset("one two\nthree four\n");
    expect_after(move_to(4) + "mousedown 1 " + move_to(9) + move_to(13) + "mouseup 1", "one «two\nthree» four\n");
    expect_after(move_to(0) + "keydown ctrl click 1 keyup ctrl", "|one «two\nthree» four\n");
    f.shown.picture().save("selected_by_mouse");
    expect_after("key x", "x|one x| four\n");

    f.reset(std::string(100, '\n'));
    const auto expect_top_row = [&](const std::string& input, int row) {
        xdotool(input);
        EXPECT_TRUE(run_until([&] { return f.view->renderTranslation().y == row * f.view->lineHeight(); }))
            << input << " gave " << f.view->renderTranslation();
    };
    expect_top_row("click --repeat 4 5", 12);
    expect_top_row("key a", 0);
}

TEST_F(RealInput, GoesToTheEndOfATextThatIsStillBeingRead)
{
    text_control_fixture f;
    f.area->smooth_scrolling = true;
    const std::string lines(1000, '\n'), path = f.services.write("User/a.txt", lines);
    f.buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(path), FileEncoding::Undefined));
    xdotool("key ctrl+End");
    ASSERT_TRUE(f.buffer->isReading());

    begin_reading_files();
    EXPECT_TRUE(run_until([&] { return f.marked() == lines + "|"; })) << f.marked();
    // At once, since nothing has been seen of the text before.
    EXPECT_GT(f.view->renderTranslation().y, 0);
    EXPECT_EQ(f.view->renderTranslation(), f.view->translation());
}

} // namespace
