#include "px/drag_and_drop.h"
#include "tests/support/text_control_fixture.h"
#include "ui/window/system_drop.h"
#include "zuradev/ui/control/history_text_control.h"
#include "zuradev/ui/control/text_entry.h"

namespace
{

class Field : public desktop_test
{};

struct field_window
{
    explicit field_window(unsigned history_flags) : history(history_flags)
    {
        services.bind(&shown);
        field->acquire_input_focus();
    }

    std::string marked() const { return marked_text{ field->str(), field->view->selectionSet() }.str(); }

    editing_services services;
    history_list history;
    const SP<history_text_control> field =
        make_sp<history_text_control>(&history, text_control_init_data{ services.loader() }, false);
    const SP<text_line_control> frame = wrap_with_text_entry(field);
    control_window shown{ frame, { 200, 40 }, services.look.get() };
};

TEST_F(Field, WalksItsHistoryAndComesBackToWhatWasTyped)
{
    field_window f(0);
    f.shown.key("up");
    EXPECT_EQ(f.marked(), "|");

    f.services.write("User/Preferences.corvane-settings", "{\"translate_tabs_to_spaces\": true}");
    f.history.commit_entry("\told");
    f.history.commit_entry("new");
    f.shown.type("own");
    const std::pair<const char*, const char*> steps[] = {
        { "down", "own|" }, { "up", "new|" },   { "up", "\told|" },
        { "up", "\told|" }, { "down", "new|" }, { "down", "own|" },
    };
    for (const auto& [key, expected] : steps)
    {
        EXPECT_TRUE(f.shown.key(key));
        EXPECT_EQ(f.marked(), expected) << key;
    }

    f.shown.key("up");
    f.shown.key("up");
    f.history.remove_entry("new");
    f.shown.key("down");
    EXPECT_EQ(f.marked(), "own|");

    // An entry that is typed over is a text of one's own too.
    f.shown.key("up");
    f.shown.type("er");
    f.shown.key("up");
    EXPECT_EQ(f.marked(), "\told|");
    f.shown.key("down");
    EXPECT_EQ(f.marked(), "\tolder|");
}

TEST_F(Field, IsEmptiedByACommit)
{
    field_window f(0);
    f.shown.type("line");
    f.history.commit_entry(f.field->get_text());
    EXPECT_EQ(f.marked(), "|");
    EXPECT_FALSE(f.field->buffer()->canUndo());
    f.shown.key("up");
    EXPECT_EQ(f.marked(), "line|");
}

TEST_F(Field, ShowsTheNewestEntryOfAListThatKeepsText)
{
    field_window f(history_list::keep_text);
    f.history.commit_entry("first");
    f.history.commit_entry("second");
    EXPECT_EQ(f.marked(), "second|");
    f.shown.key("up");
    EXPECT_EQ(f.marked(), "first|");

    f.history.commit_entry("third");
    f.shown.key("ctrl+a");
    f.shown.type("typed");
    f.shown.key("up");
    EXPECT_EQ(f.marked(), "third|");
    f.shown.key("down");
    EXPECT_EQ(f.marked(), "typed|");
}

TEST_F(Field, ShowsTheCaretOfALongEntryAndAllOfAShortOne)
{
    field_window f(history_list::keep_text);
    f.history.commit_entry(std::string(100, 'x'));
    ASSERT_TRUE(f.shown.finish_animations());
    f.frame->update_layout();
    EXPECT_TRUE(f.field->clipped_window_space_bounds().contains(f.field->position_to_window(100)));

    f.history.commit_entry("short");
    ASSERT_TRUE(f.shown.finish_animations());
    f.frame->update_layout();
    EXPECT_EQ(f.field->view->renderTranslation(), point{});
}

TEST_F(Field, TakesAClickOrADropAnywhereInItsFrame)
{
    field_window f(0);
    f.field->set_text("one two");
    const rect frame = f.frame->window_space_bounds();
    const double x = f.field->position_to_window(4).x;
    for (const point at : { point{ x, frame.y1 }, { x, frame.y2 - 1 } })
    {
        EXPECT_EQ(f.shown->calculate_cursor(at), f.field->text_cursor()) << at;
        f.shown.click(at);
        EXPECT_EQ(f.marked(), "one |two") << at;

        const std::unique_ptr<px_shared_data> data = px_create_shared_data();
        data->set_string("and ");
        system_drop drop;
        EXPECT_EQ(drop.motion(f.frame.get(), at, data.get(), px_drag_copy), px_drag_copy) << at;
        EXPECT_TRUE(drop.accept(at, data.get(), px_drag_copy)) << at;
        EXPECT_EQ(f.marked(), "one «and »two") << at;
        f.shown.key("delete");
        f.shown.key("end");
    }
}

TEST_F(Field, KeepsItsCaretInSight)
{
    editing_services services;
    const auto field = make_sp<zuradev_widget_control>(text_control_init_data{ services.loader() }, true);
    field->set_text(std::string(50, 'x'));
    const SP<text_line_control> frame = wrap_with_text_entry(field);
    const auto shows_the_end = [&](double width) {
        frame->set_bounds({ 0, 0, width, 40 });
        frame->update_layout();
        const rect seen = field->clipped_window_space_bounds();
        return seen.contains(field->position_to_window(50)) && seen.contains(field->position_to_window(40));
    };
    EXPECT_TRUE(shows_the_end(200));
    EXPECT_TRUE(shows_the_end(150));
    services.write("User/Preferences.corvane-settings", "{\"font_size\": 16}");
    drain_main_queue();
    EXPECT_TRUE(shows_the_end(150)) << "in a larger font";
}

TEST_F(Field, FollowsThePreferencesButForWhatFieldsNeed)
{
    field_window f(0);
    for (const std::string background : { "#FFFFFF", "#000000" })
    {
        const std::string scheme = "User/" + background.substr(1) + ".tmTheme";
        f.services.write(scheme, "<plist><dict><key>settings</key><array><dict><key>settings</key><dict>"
                                 "<key>background</key><string>" +
                                     background + "</string></dict></dict></array></dict></plist>");
        f.services.write("User/Preferences.corvane-settings",
                         "{\"gutter\": true, \"color_scheme\": \"Packages/" + scheme + "\"}");
        drain_main_queue();

        const bool light = background == "#FFFFFF";
        EXPECT_EQ(f.frame->get_tint(), (light ? opaque_white : color{ 0, 0, 0, 255 }));
        EXPECT_EQ(f.field->is_content_light(), light);
        EXPECT_FALSE(f.field->view->style().showGutter);
    }
}

} // namespace
