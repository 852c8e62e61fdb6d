// For the tests of the text control and of its commands. Their program is
// add_tests(... DESKTOP ... LIBRARIES text_control_fixture).
//
//     class Typing : public desktop_test {};
//
//     TEST_F(Typing, GoesToEveryCaret)
//     {
//         text_control_fixture f("a| b|");
//         f.shown.type("x");
//         EXPECT_EQ(f.marked(), "ax| bx|");
//     }
#pragma once

#include "tests/support/control_window.h"
#include "tests/support/view_fixture.h"
#include "ui/table/filter_state.h"
#include "ui/widgets/scroll_area_control.h"
#include "zuradev/ui/control/text_control.h"

// The engine with snippets and completions, on copies of "Default", its theme, the colour schemes, "Text" and these.
class editing_services : public engine_fixture
{
public:
    explicit editing_services(const std::vector<std::string>& shipped = {});
    ~editing_services();

    // Gives the window the shipped key map and mouse map.
    void bind(control_window* shown) const;

    std::unique_ptr<theme> look;
};

// A document in a text control that fills a window, with the shipped preferences, keys and theme, and the focus.
// The texts are marked, and the settings written, as in view_fixture.h; "syntax" is "Plain text" unless they name one.
// Nothing moves by itself, unless they say so: the caret is solid, and there is no automatic completion. Scrolling is
// not animated. One at a time.
class text_control_fixture
{
public:
    explicit text_control_fixture(const std::string& marked = "", const std::string& options = "{}",
                                  const std::vector<std::string>& shipped = {}, point size = { 400, 300 });
    ~text_control_fixture();

    // Starts again with another text, which is clean and has nothing to undo.
    void reset(const std::string& marked);
    // Adds to the view's own settings, and waits until the control has heard of them.
    void set(const std::string& options);

    std::string marked() const;

    // The point in the window that is just right of that position, in the middle of the line.
    point point_of(int64_t position) const;

    editing_services services;
    filter_state chosen_completions;
    const SP<TextBuffer> buffer;
    const SP<zuradev_text_control> text;
    const SP<TextBufferView> view;
    const SP<scroll_area_control> area;
    control_window shown;
};
