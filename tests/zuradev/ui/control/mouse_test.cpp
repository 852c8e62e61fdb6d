#include "px/clipboard.h"
#include "px/drag_and_drop.h"
#include "px/main_queue.h"
#include "tests/support/menu_text.h"
#include "tests/support/text_control_fixture.h"
#include "ui/settings/shared_catalogue.h"
#include "zuradev/ui/control/context_menu.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/control/widget_control.h"

namespace
{

constexpr uint32_t ctrl = px_modifier_control, shift = px_modifier_shift, alt = px_modifier_alt;

// Moves the real pointer there.
std::string move_to(const text_control_fixture& f, point in_window)
{
    const point on_screen = px_window_position(f.shown->px_window()) + in_window;
    return " mousemove " + std::to_string(int(on_screen.x)) + ' ' + std::to_string(int(on_screen.y)) + ' ';
}

bool drop(zuradev_text_control& target, point at, const std::string& text)
{
    const std::unique_ptr<px_shared_data> data = px_create_shared_data();
    data->set_string(text);
    target.sys_drag_enter(at, data.get(), px_drag_move);
    return target.sys_drag_accept(at, data.get(), px_drag_move);
}

class Mouse : public desktop_test
{};

// What follows a press depends on where it is and on the keys that are held. Nobody holds the mouse quite still, so a
// click that shakes is still a click.
TEST_F(Mouse, APressDecidesWhatFollows)
{
    enum place
    {
        letter,       // its left half
        left_of_text, // a little left of the letter
        behind_line,  // far to the right of the letter
        number,       // of the letter's line
    };
    const struct
    {
        const char* before;
        place where;
        int position;
        uint32_t keys;
        int clicks;
        const char* click;
        int to;
        const char* drag;
    } cases[] = {
        { "«a»b| cd", letter, 4, 0, 1, "ab c|d", 1, "a»b c«d" },
        { "a|b c|d ef", letter, 4, 0, 1, "ab c|d ef", 7, "ab c«d e»f" },

        // Only a letter that is selected is dragged itself.
        { "ab «cd» ef", letter, 4, 0, 1, "ab c|d ef", 7, "ab «cd» ef" },
        { "ab «cd» ef", letter, 5, 0, 1, "ab cd| ef", 1, "a»b cd« ef" },
        { "ab «cd»\nef", behind_line, 3, 0, 1, "ab cd|\nef", 7, "ab cd«\ne»f" },
        { "«ab\n»cd", letter, 3, 0, 1, "ab\n|cd", 4, "ab\n«c»d" },
        { "«ab cd»", behind_line, 0, 0, 1, "ab cd|", 1, "a»b cd«" },

        // Who aims at the first letter may meet the space before it.
        { "ab\ncd", left_of_text, 3, 0, 1, "ab\n|cd", 4, "ab\n«c»d" },
        { "ab\ncd", left_of_text, 3, 0, 2, "ab\n«cd»", 1, "»ab\ncd«" },
        { "ab\ncd\nef", number, 3, 0, 1, "ab\n«cd\n»ef", 7, "ab\n«cd\ne»f" },
        { "a|b\ncd", number, 3, 0, 2, "«ab\ncd»", 1, "«ab\ncd»" },

        // Shift moves the caret of what is selected.
        { "|ab cd ef", letter, 7, shift, 1, "«ab cd e»f", 4, "«ab c»d ef" },
        { "a«b cd e»f", letter, 4, shift, 1, "a«b c»d ef", 5, "a«b cd» ef" },
        { "a»b cd e«f", letter, 4, shift, 1, "ab c»d e«f", 2, "ab» cd e«f" },
        { "ab «cd» ef", letter, 7, shift, 1, "ab «cd e»f", 1, "a»b cd« ef" },

        // Control adds to it, and with Alt takes from it.
        { "a|b cd ef", letter, 3, ctrl, 1, "a|b |cd ef", 5, "a|b «cd» ef" },
        { "«ab» «cd» ef", letter, 4, ctrl, 1, "«ab» «cd» ef", 7, "«ab» «cd e»f" },
        { "«ab cd» ef", letter, 7, ctrl | alt, 1, "«ab cd» ef", 3, "«ab »cd ef" },
        { "«ab cd» ef", letter, 1, ctrl | alt, 1, "«ab cd» ef", 4, "«a»b c«d» ef" },
        { "ab| cd", letter, 2, ctrl | alt, 1, "ab| cd", 4, "ab c|d" },

        // By words, lines and columns.
        { "ab cd ef", letter, 4, 0, 2, "ab «cd» ef", 1, "»ab cd« ef" },
        { "|ab cd ef", letter, 4, ctrl, 2, "|ab «cd» ef", 7, "|ab «cd ef»" },
        { "ab\n«cd»\nef\ng", letter, 4, 0, 3, "ab\n«cd\n»ef\ng", 7, "ab\n«cd\nef\n»g" },
        { "abcd\n\nabcd", letter, 3, ctrl | shift, 1, "abc|d\n\nabcd", 7, "a»bc«d\n\na»bc«d" },
        { "abcd\n\nabcd", letter, 1, ctrl | shift, 1, "a|bcd\n\nabcd", 7, "a|bcd\n|\na|bcd" },
    };
    text_control_fixture f("", "{'line_numbers': true}");
    for (const auto& c : cases)
    {
        const auto selected_after = [&](std::optional<point> motion) {
            f.reset(c.before);
            const point letter_point = f.point_of(c.position);
            const point places[] = {
                letter_point, letter_point - point{ 4, 0 }, letter_point + point{ 150, 0 }, { 3, letter_point.y }
            };
            const point from = places[c.where], to = motion ? from + *motion : f.point_of(c.to);
            f.shown.press(from, px_button_t::left, c.clicks, c.keys);
            if (to != from)
                f.shown.move_mouse(to, c.keys);
            f.shown.release(to, px_button_t::left, c.keys);
            EXPECT_EQ(f.buffer->actionDepth(), 0);
            return f.marked();
        };
        const testing::ScopedTrace row(__FILE__, __LINE__, std::string(c.before) + " at " + std::to_string(c.position));
        EXPECT_EQ(selected_after(point{ 0, 0 }), c.click);
        EXPECT_EQ(selected_after(point{ -1, 1 }), c.click) << "shaken";
        EXPECT_EQ(selected_after(std::nullopt), c.drag) << "dragged";
    }
}

TEST_F(Mouse, AClickMovesNoTextAwayFromUnderIt)
{
    std::string text;
    for (int i = 0; i < 100; i++)
        text += std::string(100, 'x') + '\n';
    text_control_fixture f('|' + text, "{'word_wrap': false}");
    const point place = { 100, 105 };
    const rect seen = f.text->clipped_window_space_bounds();
    const double beside_numbers = calc_gutter_width(f.view) - 1;
    for (const point at :
         { point{ seen.x2 - 3, 150 }, point{ 200, 1 }, point{ 200, seen.y2 - 3 }, point{ beside_numbers, 150 } })
    {
        f.area->scroll_to(place, false, true);
        f.shown.press(at);
        f.shown.move_mouse(at + point{ -1, 1 });
        f.shown.release(at);
        EXPECT_TRUE(f.view->selectionSet().front().empty()) << at.x << ", " << at.y;
        EXPECT_EQ(f.view->translation(), place);
    }
}

// The start of a wrapped row is also the end of the row above.
TEST_F(Mouse, PlacesTheCaretInTheRowThatIsClicked)
{
    text_control_fixture f("aaaa bbbb cccc", "{'word_wrap': true, 'wrap_width': 7}");
    const double height = f.view->lineHeight();
    f.shown.click(f.point_of(0) + point{ 0, height });
    const SelectionRegion caret = f.view->selectionSet().front();
    EXPECT_EQ(caret.b, 5);
    EXPECT_EQ(f.view->pointToView(caret.b, caret.xpos), f.view->pointToView(0) + point(0, height));
    f.shown.key("down");
    EXPECT_EQ(f.marked(), "aaaa bbbb |cccc");
}

TEST_F(Mouse, ADragIsOneStepAndEndsAtAKey)
{
    text_control_fixture f("ab cd ef|");
    f.shown.drag(f.point_of(0), f.point_of(5));
    f.buffer->softUndo();
    EXPECT_EQ(f.marked(), "ab cd ef|");

    f.shown.press(f.point_of(3));
    f.shown.move_mouse(f.point_of(5));
    f.shown.type("x");
    f.shown.move_mouse(f.point_of(0));
    EXPECT_EQ(f.marked(), "ab x| ef");
    EXPECT_EQ(f.buffer->actionDepth(), 0);
}

TEST_F(Mouse, AClickElsewhereTakesAutomaticIndentationAway)
{
    text_control_fixture f("\ta|\nbc");
    f.shown.key("enter");
    f.shown.click(f.point_of(6));
    EXPECT_EQ(f.marked(), "\ta\n\nb|c");

    f.buffer->undo();
    f.shown.click(f.point_of(1));
    EXPECT_EQ(f.marked(), "\t|a\n\t\nbc");
    EXPECT_TRUE(f.buffer->canRedo());
}

TEST_F(Mouse, ScrollsWhileItIsHeldOutside)
{
    text_control_fixture f;
    for (const double y : { 400, 299 }) // below the window, and as far as the pointer gets where the screen ends
    {
        f.reset(std::string(100, '\n'));
        f.shown.press(f.point_of(1));
        f.shown.move_mouse({ 100, y });
        EXPECT_TRUE(run_until([&] { return f.view->selectionSet().front() == SelectionRegion(1, 100); })) << y;
        EXPECT_GT(f.view->renderTranslation().y, 0);
        f.shown.release({ 100, y });
    }
}

TEST_F(Mouse, HonoursCommandModeAndResults)
{
    text_control_fixture f("ab\n/src/x.c:12\n", "{'command_mode': true, 'result_file_regex': '^(/.*):([0-9]+)'}");
    f.shown.click({ 300, f.point_of(0).y });
    EXPECT_EQ(f.marked(), "a|b\n/src/x.c:12\n");

    std::string opened;
    f.text->result_callback = [&](const std::string& path, int line, int) { opened = path + std::to_string(line); };
    // A third click is not for the file that stands there by then.
    xdotool(move_to(f, f.point_of(5)) + "click --repeat 3 --delay 50 1");
    EXPECT_EQ(opened, "/src/x.c12");
    EXPECT_EQ(f.marked(), "ab\n/s|rc/x.c:12\n");
}

TEST_F(Mouse, IgnoresArgumentsThatMakeNoSense)
{
    text_control_fixture f("a|b");
    for (const char* command : {
             "drag_select",
             "drag_select {'event': {'x': 300, 'y': 5}, 'by': 'pages'}",
             "drag_select {'event': {'x': 300, 'y': 5}, 'additive': true, 'subtractive': true}",
             "paste_selection_clipboard",
         })
    {
        f.shown.run(command);
        EXPECT_EQ(f.marked(), "a|b") << command;
        EXPECT_FALSE(f.shown->is_dragging()) << command;
    }
}

TEST_F(Mouse, HasACursorForEachPlace)
{
    text_control_fixture f("a|b «cde» f");
    EXPECT_EQ(f.shown->calculate_cursor({ 3, 5 }), px_cursor_arrow);
    EXPECT_EQ(f.shown->calculate_cursor(f.point_of(4)), px_cursor_arrow);
    EXPECT_EQ(f.shown->calculate_cursor(f.point_of(1) - point{ 2, 0 }), px_cursor_ibeam_inverse) << "on a caret";
}

TEST_F(Mouse, TheMiddleButtonPastesAtThePointer)
{
    text_control_fixture f("a|b c|d");
    px_copy_to_clipboard(px_clipboard_t::selection, "X");
    f.shown.click(f.point_of(3), px_button_t::middle);
    EXPECT_EQ(f.buffer->str(), L"ab Xcd");
}

TEST_F(Mouse, TheRightButtonPutsTheCaretThereUnlessItIsOnTheSelection)
{
    constexpr double far = 150; // to the right of a letter
    const struct
    {
        const char* before;
        int position;
        double right_of_it;
        const char* after;
    } cases[] = {
        { "ab «cd» ef\ngh", 4, 0, "ab «cd» ef\ngh" }, //
        { "ab «cd» ef\ngh", 10, 0, "ab cd ef\ng|h" },
        { "ab «cd»\ngh", 4, far, "ab cd|\ngh" },
        { "ab «cd\ng»h", 4, far, "ab «cd\ng»h" },
        { "«ab»", 1, far, "«ab»" },
        { "a|b c|d", 4, 0, "ab c|d" },
    };
    text_control_fixture f;
    for (const auto& c : cases)
    {
        f.reset(c.before);
        f.shown.click(f.point_of(c.position) + point{ c.right_of_it, 0 }, px_button_t::right);
        EXPECT_EQ(f.marked(), c.after) << c.before << " at " << c.position;
    }
}

TEST_F(Mouse, TheContextMenuCorrectsSpelling)
{
    text_control_fixture f("a (wrrd)", "{'spell_check': true}", { "Language - English" });
    g_catalogue = f.services.packages();
    ASSERT_TRUE(run_until([&] { return f.buffer->countMisspelledWords() > 0; }));
    const std::string plain = captions_of(make_context_menu(*f.text, f.point_of(0)).value());
    const menu_item_t menu = make_context_menu(*f.text, f.point_of(5)).value();
    EXPECT_THAT(captions_of(menu), testing::EndsWith(", -, Ignore wrrd, -, " + plain));

    f.shown.run(menu.children[0].command);
    EXPECT_EQ(marked_text{ f.buffer->str() }.str(), "a (" + menu.children[0].caption + ")");
}

TEST_F(Mouse, TheContextMenuIsAboutTheWordOnEitherSideOfTheCaret)
{
    const std::string text = "A speling, mistaek. (wrogn) teh\nendd";
    text_control_fixture f(text, "{'spell_check': true}", { "Language - English" });
    g_catalogue = f.services.packages();
    ASSERT_TRUE(run_until([&] { return f.buffer->countMisspelledWords() == 5; }));
    const auto word_at = [&](size_t position) {
        const std::string captions = captions_of(make_context_menu(*f.text, f.point_of(position)).value());
        const size_t found = captions.find("Ignore ");
        return found == std::string::npos ? "" : captions.substr(found + 7, captions.find(',', found) - found - 7);
    };
    for (const std::string word : { "speling", "mistaek", "wrogn", "teh", "endd" })
        for (const size_t position : { text.find(word), text.find(word) + word.size() })
            EXPECT_EQ(word_at(position), word);
    for (const size_t position : { text.find("A") + 1, text.find(")") + 1 })
        EXPECT_EQ(word_at(position), "") << position;
}

TEST_F(Mouse, ADropIsTakenOnlyWhenItsTextIsInserted)
{
    text_control_fixture f("a«bc»d e", "{'translate_tabs_to_spaces': true, 'tab_size': 2}");
    EXPECT_FALSE(drop(*f.text, f.point_of(2), "x"));
    EXPECT_FALSE(drop(*f.text, f.point_of(5), ""));
    f.buffer->setReadOnly(true);
    EXPECT_FALSE(drop(*f.text, f.point_of(5), "x"));
    EXPECT_EQ(f.marked(), "a«bc»d e");

    f.buffer->setReadOnly(false);
    EXPECT_TRUE(drop(*f.text, f.point_of(6), "\té"));
    EXPECT_EQ(f.marked(), "abcd e«  é»");

    EXPECT_TRUE(drop(*f.text, f.point_of(0), "x\r\ny"));
    EXPECT_EQ(f.marked(), "«x\ny»abcd e  é");
    const auto field = make_sp<zuradev_widget_control>(text_control_init_data{ f.services.loader() }, false);
    f.text->add_child(field);
    EXPECT_FALSE(drop(*field, {}, "x\ny"));
    EXPECT_FALSE(field->has_input_focus());
    EXPECT_TRUE(drop(*field, {}, "x"));
    EXPECT_TRUE(field->has_input_focus());
}

TEST_F(Mouse, TextThatIsHeldAtTheEdgeScrollsTheView)
{
    text_control_fixture f(std::string(100, '\n'));
    const std::unique_ptr<px_shared_data> data = px_create_shared_data();
    f.text->sys_drag_enter({ 100, 295 }, data.get(), px_drag_copy);
    EXPECT_TRUE(run_until([&] { return f.view->translation().y == f.view->maximumTranslation().y; }));
    f.text->sys_drag_motion({ 100, 5 }, data.get(), px_drag_copy);
    EXPECT_TRUE(run_until([&] { return f.view->translation().y == 0; }));
    f.text->sys_drag_exit(data.get());
    EXPECT_TRUE(f.shown.finish_animations());
}

TEST_F(Mouse, TextThatAnotherProgramTakesStaysHereToo)
{
    // Some say that they have moved it.
    struct other_program : control
    {
        bool sys_drag_query(px_shared_data*, unsigned) override { return true; }
        unsigned sys_drag_motion(point, px_shared_data*, unsigned) override { return is_asked = true, px_drag_move; }
        bool sys_drag_accept(point, px_shared_data*, unsigned) override { return is_given = true; }

        bool is_asked = false, is_given = false;
    };
    text_control_fixture f("one «two» three");
    const auto target = make_sp<other_program>();
    f.text->add_child(target);
    target->set_bounds({ 200, 100, 300, 200 });

    std::function<void()> go_on = [&] {
        if (!f.view->selection()->findAuxSelection("drag_area"))
            return px_set_timeout(go_on, 10);
        xdotool(move_to(f, { 250, 150 }) + move_to(f, { 251, 150 }));
        EXPECT_TRUE(run_until([&] { return target->is_asked; }));
        settle();
        xdotool("mouseup 1");
    };
    px_set_timeout(go_on, 0);
    xdotool(move_to(f, f.point_of(5)) + "mousedown 1" + move_to(f, { 100, 100 }));
    ASSERT_TRUE(run_until([&] { return target->is_given && f.buffer->actionDepth() == 0; }));
    EXPECT_EQ(f.marked(), "one «two» three");
}

TEST_F(Mouse, TheRealOneSelectsAndMovesText)
{
    text_control_fixture f("one three two four");
    xdotool(move_to(f, f.point_of(4)) + "mousedown 1" + move_to(f, f.point_of(10)) + "mouseup 1");
    ASSERT_TRUE(run_until([&] { return f.marked() == "one «three »two four" && !f.shown->is_dragging(); }));

    // The drag of the desktop runs a main loop of its own, in which these steps are taken.
    const text_control_init_data init{ f.services.loader() };
    const auto second_view = make_sp<zuradev_text_control>(f.buffer, init);
    const auto other_document = make_sp<zuradev_text_control>(make_sp<TextBuffer>(), init);
    const auto field = make_sp<zuradev_widget_control>(init, false);
    const auto action_over = [](zuradev_text_control& target) {
        return target.sys_drag_motion({}, nullptr, px_drag_copy | px_drag_move);
    };
    EXPECT_EQ(action_over(*other_document), px_drag_copy) << "another program's text";
    bool dropped = false;
    std::function<void()> go_on = [&] {
        if (!f.view->selection()->findAuxSelection("drag_area"))
            return px_set_timeout(go_on, 10);
        EXPECT_FALSE(drop(*second_view, second_view->position_to_window(6), "three ")) << "onto the dragged text";
        EXPECT_EQ(action_over(*other_document), px_drag_move);
        EXPECT_EQ(action_over(*field), px_drag_copy);
        xdotool(move_to(f, f.point_of(13)) + move_to(f, f.point_of(14)));
        // Its only child is the caret, which stands at the pointer once the drag has been answered.
        EXPECT_TRUE(run_until([&] {
            const control* caret = f.text->first_child();
            return caret && caret->window_space_bounds().x1 == f.text->position_to_window(14).x;
        }));
        settle();
        xdotool("mouseup 1");
        dropped = true;
    };
    px_set_timeout(go_on, 0);
    xdotool(move_to(f, f.point_of(6)) + "mousedown 1" + move_to(f, f.point_of(9)));
    ASSERT_TRUE(run_until([&] { return dropped && f.buffer->actionDepth() == 0; }));
    EXPECT_EQ(f.marked(), "one two «three »four");

    f.buffer->undo();
    EXPECT_EQ(f.marked(), "one «three »two four");
}

} // namespace
