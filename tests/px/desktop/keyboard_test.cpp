#include "base/unicode.h"
#include "px/awaited_work.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/native_window.h"
#include "px/input_client.h"
#include "px/main_queue.h"
#include "tests/px/desktop/plain_text.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/fresh_process.h"
#include "tests/support/log_capture.h"
#include "tests/support/shell.h"

#include <gdk/gdkx.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{

using lines = std::vector<std::string>;

// The hardware codes of keys, for those that xdotool would otherwise find in whatever layout suits it.
const std::string key_a = "38", key_c = "54", key_e = "26", key_equals = "21", key_keypad1 = "87", key_altgr = "108",
                  key_num_lock = "77", key_caps_lock = "66", key_control = "37";

class Keyboard : public desktop_test
{
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(desktop_test::SetUp());
        window.emplace();
        window->input_client = &text;
        window->on_event = [this](const px_event_t& event) {
            if (event.type == px_event_type::character)
                text.type(wchar_t(event.character.code_point));
            return event.type != px_event_type::key || event.key.key == bound_key;
        };
        window->show();
    }

    void TearDown() override
    {
        use_input_method(nullptr);
        desktop_test::TearDown();
        use_layout("us");
    }

    // Xdotool puts a key that the layout lacks there only for the moment in which it presses it.
    static void use_layout(const std::string& layout)
    {
        run_command("setxkbmap -option '' " + layout);
        settle();
    }
    static void use_input_method(const char* id)
    {
        g_object_set(gtk_settings_get_default(), "gtk-im-module", id, nullptr);
    }

    // Vietnamese as it is written in ASCII: a letter waits for the marks that may follow it. Once this input method has
    // been loaded, GTK applies its sequences to all others too.
    static void typing_vietnamese(const std::function<void()>& body)
    {
        in_fresh_process([&] {
            use_input_method("viqr");
            body();
        });
    }

    // What the presses of the keys bring about.
    lines press(const std::string& keys)
    {
        window->forget();
        xdotool("key " + keys);
        return presses();
    }
    lines presses() const
    {
        lines log = window->log;
        std::erase_if(log,
                      [](const std::string& line) { return line.starts_with("up ") || line.starts_with("modif"); });
        return log;
    }

    plain_text text;
    uint32_t bound_key = ~0u;
    std::optional<recording_window> window;
};

} // namespace

TEST_F(Keyboard, KeysBecomeCodesCharactersAndEditingCommands)
{
    const struct
    {
        std::string keys;
        lines expected;
    } cases[] = {
        { "a", { "down a", "character a" } },
        { "shift+a", { "down shift+a", "character A" } },
        { "shift+1", { "down shift+1", "character !" } },
        { "space", { "down space", "character  " } },
        { "alt+e", { "down alt+e" } },
        { "ctrl+super+slash", { "down ctrl+super+/" } },
        { "F12", { "down f12" } },
        { "shift+Tab", { "down shift+tab" } },
        { "Menu XF86Back", { "down context_menu", "down browser_back" } },
        { "KP_Add", { "down keypad_plus", "character +" } },
        { key_num_lock + ' ' + key_keypad1 + ' ' + key_num_lock, { "down keypad1", "character 1" } },
        { key_caps_lock + ' ' + key_a + ' ' + key_caps_lock, { "down a", "character A" } },
        { key_keypad1, { "down end", R"(command move_to {"to": "eol"})" } },
        { "Tab", { "down tab", R"(command insert {"characters": "\t"})" } },
        { "shift+KP_Enter", { "down shift+keypad_enter", R"(command insert {"characters": "\n"})" } },
        { "ctrl+shift+Right",
          { "down shift+ctrl+right", R"(command move {"by": "wordends", "forward": true, "extend":true})" } },
        { "Next", { "down pagedown", R"(command move {"by": "pages", "forward": true})" } },
        { "Delete", { "down delete", "command right_delete" } },
        { "ctrl+z ctrl+shift+z", { "down ctrl+z", "command undo", "down shift+ctrl+z", "command redo_or_repeat" } },
        { "alt+Left ctrl+shift+a", { "down alt+left", "down shift+ctrl+a" } },
    };
    for (const auto& c : cases)
        EXPECT_EQ(press(c.keys), c.expected) << c.keys;
}

TEST_F(Keyboard, ModifiersAloneTellTheStateFromThenOn)
{
    xdotool("keydown 50 keydown " + key_control + " key F1 keyup 50 keyup " + key_control);
    EXPECT_THAT(window->log, ElementsAre("modifiers shift+", "modifiers shift+ctrl+", "down shift+ctrl+f1",
                                         "up shift+ctrl+f1", "modifiers ctrl+", "modifiers "));
}

TEST_F(Keyboard, AKeyThatIsUsedNeitherTypesNorEdits)
{
    bound_key = 'a';
    EXPECT_THAT(press("a ctrl+a"), ElementsAre("down a", "down ctrl+a"));
}

TEST_F(Keyboard, AltGrOnlyChoosesCharacters)
{
    use_layout("de");
    EXPECT_THAT(press(key_altgr + '+' + key_e), ElementsAre("down e", "character €"));
}

TEST_F(Keyboard, ShortcutsStayLatinWhileAnotherScriptIsTyped)
{
    use_layout("ru,us");
    EXPECT_THAT(press(key_c), ElementsAre("down с", "character с"));
    EXPECT_THAT(press(key_control + '+' + key_c), ElementsAre("down ctrl+c", "command copy"));
}

TEST_F(Keyboard, ADeadKeyComposesOneCharacterPastTheBindingsAndMarksNothing)
{
    use_layout("de");
    bound_key = 'e';
    EXPECT_THAT(press(key_equals + ' ' + key_e), ElementsAre("down unknown", "character é"));
    EXPECT_EQ(text.str(), "é");
    EXPECT_EQ(text.markings, 0);
}

TEST_F(Keyboard, AShortcutEndsADeadKeyAndHasItsEffect)
{
    use_layout("de -option compose:menu");
    bound_key = 's';
    for (const char* begun : { "dead_acute", "Multi_key apostrophe" })
    {
        press(begun);
        EXPECT_THAT(press("ctrl+s e"), ElementsAre("down ctrl+s", "down e", "character e")) << begun;
        press(begun);
        EXPECT_THAT(press("ctrl+z e"), ElementsAre("down ctrl+z", "command undo", "down e", "character e")) << begun;
    }
}

TEST_F(Keyboard, AnInputMethodMarksTextAndThenCommitsIt)
{
    typing_vietnamese([&] {
        text.text = L"xx";
        text.selection = { 1, 1 };

        press("e asciicircum");
        EXPECT_EQ(text.str(), "xêx");
        EXPECT_EQ(text.marked, (px_range_t{ 1, 2 }));

        bound_key = '\'';
        EXPECT_THAT(press("apostrophe"), ElementsAre("character ế"));
        EXPECT_EQ(text.str(), "xếx");
        EXPECT_FALSE(text.has_marked_range());
    });
}

TEST_F(Keyboard, LosingTheFocusEndsAComposition)
{
    typing_vietnamese([&] {
        press("e asciicircum");
        ASSERT_TRUE(text.has_marked_range());

        recording_window other;
        other.show();
        EXPECT_FALSE(text.has_marked_range());
        EXPECT_EQ(text.str(), "");
    });
}

TEST_F(Keyboard, ACompositionFollowsNeitherAClickNorTheFocusIntoAnotherText)
{
    typing_vietnamese([&] {
        press("e asciicircum");
        xdotool(window->move_to(10, 10) + "click 1");
        ASSERT_TRUE(window->wait_for(px_event_type::mouse_button, 2));
        EXPECT_EQ(text.str(), "");

        plain_text other;
        press("e asciicircum");
        px_set_timeout([&] { window->input_client = &other; }, 0);
        drain_main_queue();
        EXPECT_THAT(press("apostrophe"), Contains("character '"));
        EXPECT_EQ(other.markings, 0);
        window->input_client = nullptr;
    });
}

TEST_F(Keyboard, SlowKeysThatHavePiledUpDoNotStopThePainting)
{
    size_t frames_before_last_key = 0;
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::key && event.key.pressed)
        {
            frames_before_last_key = window->frames.size();
            px_mark_rect_dirty(*window, 0, 0, 10, 10);
            g_usleep(30'000);
        }
        return true;
    };

    ASSERT_EQ(run_shell("xdotool key a b c d e").exit_status, 0);
    ASSERT_TRUE(run_until([&] { return presses().size() == 5; }));
    EXPECT_GE(frames_before_last_key, 4u);
}

TEST_F(Keyboard, ComposingWithoutAClientIsLoggedAndStillTypes)
{
    typing_vietnamese([&] {
        log_capture log;
        window->input_client = nullptr;
        EXPECT_THAT(press("e asciicircum apostrophe"), Contains("character ế"));
        EXPECT_THAT(log.text(), HasSubstr("no input client"));
    });
}

// Thai puts a vowel before a tone mark, whichever is typed first.
TEST_F(Keyboard, AnInputMethodReadsAndChangesTheTextBeforeTheCaret)
{
    use_layout("th");
    use_input_method("thai");
    text.text = L"ก่ ";
    text.selection = { 2, 2 };
    press("56");
    EXPECT_EQ(text.str(), "กิ่ ");
}

TEST_F(Keyboard, KeysWaitOutAHoldAndKeepTheirOrder)
{
    {
        event_hold hold;
        xdotool("type abc");
        EXPECT_THAT(window->log, IsEmpty());
    }
    xdotool("type def");
    EXPECT_EQ(text.str(), "abcdef");
}

TEST_F(Keyboard, KeysWaitForATextThatIsBeingRead)
{
    text.is_read = false;
    recording_window other;
    xdotool("key a ctrl+w b");
    EXPECT_THAT(presses(), IsEmpty());

    // Those in another window do not.
    other.show();
    xdotool("key c");
    EXPECT_THAT(other.log, Contains("down c"));
    px_set_timeout([&] { text.is_read = true; }, 0);
    ASSERT_TRUE(run_until([&] { return text.str() == "ab"; }));
    EXPECT_THAT(presses(), ElementsAre("down a", "character a", "down ctrl+w", "down b", "character b"));
}

TEST_F(Keyboard, WhatLeadsAwayFromATextWaitsForItButNotForEver)
{
    text.is_read = false;
    window->on_event = nullptr;
    xdotool("key a ctrl+w");
    EXPECT_THAT(presses(), IsEmpty());
    EXPECT_TRUE(run_until([&] { return std::ranges::count(window->log, "down ctrl+w") == 1; }));
}

TEST_F(Keyboard, KeysWaitForWorkInTheirTextAndEndWithIt)
{
    std::optional<px_awaited_work> work;
    const auto begin_work = [&] { work.emplace(&text, [&] { work.reset(); }); };
    begin_work();
    xdotool("key a ctrl+s sleep 0.6 key ctrl+w");
    EXPECT_THAT(presses(), IsEmpty());
    work->release_keys();
    work.reset();
    EXPECT_TRUE(run_until([&] { return presses().size() == 4; }));
    EXPECT_THAT(presses(), ElementsAre("down a", "character a", "down ctrl+s", "down ctrl+w"));

    begin_work();
    EXPECT_THAT(press("c Escape d"), ElementsAre("down d", "character d"));
    begin_work();
    EXPECT_THAT(press("e"), IsEmpty());
    work.reset();
    EXPECT_THAT(press("f"), ElementsAre("down f", "character f"));
}

TEST_F(Keyboard, AClickWaitsWithTheKeysForWorkInTheirText)
{
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::mouse_button && event.mouse_button.action != px_button_action_t::released)
            window->log.push_back("click");
        return true;
    };
    std::optional<px_awaited_work> work;
    const auto begin_work = [&] { work.emplace(&text, [&] { work.reset(); }); };
    xdotool(window->move_to(50, 50));
    begin_work();
    window->forget();
    xdotool("click 1");
    EXPECT_THAT(presses(), ElementsAre("click"));
    xdotool("key a click 1 key b");
    EXPECT_THAT(presses(), ElementsAre("click"));
    work->release_keys();
    work.reset();
    EXPECT_TRUE(run_until([&] { return presses().size() == 4; }));
    EXPECT_THAT(presses(), ElementsAre("click", "down a", "click", "down b"));

    begin_work();
    window->forget();
    xdotool("key a click 1 key b Escape");
    EXPECT_TRUE(run_until([&] { return presses().size() == 2; }));
    EXPECT_THAT(presses(), ElementsAre("click", "down b"));
}

TEST_F(Keyboard, AClickComesAfterTheKeysThatWereTypedBefore)
{
    xdotool(window->move_to(50, 50));
    window->forget();
    // Slow work, after which the events go first.
    const auto work = [] { std::ignore = std::system("xdotool key b c click 1 key d"); };
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::key && event.key.pressed && event.key.key == 's')
            px_set_timeout(work, 0);
        if (event.type == px_event_type::mouse_button)
            window->log.push_back(event.mouse_button.action == px_button_action_t::released ? "release" : "click");
        return false;
    };
    xdotool("key s");
    ASSERT_TRUE(run_until([&] { return std::ranges::count(window->log, "up d") > 0; }));
    lines typed = presses();
    std::erase_if(typed, [](const std::string& line) { return line.starts_with("down "); });
    EXPECT_THAT(typed, ElementsAre("character s", "character b", "character c", "click", "release", "character d"));
}

TEST_F(Keyboard, KeysBehindSlowWorkReachTheWindowThatHadTheFocus)
{
    recording_window other;
    other.show();
    window->show();
    const std::string next = " windowfocus " + other.id() + " key ", back = " windowfocus " + window->id() + " key ";
    const auto work = [&] { run_shell("xdotool key b c" + next + "d e" + back + "f" + next + "g"); };
    window->on_event = other.on_event = [&](const px_event_t& event) {
        if (event.type != px_event_type::key || !event.key.pressed)
            return false;
        EXPECT_TRUE(px_has_input_focus(event.window)) << char(event.key.key);
        if (event.key.key == 's')
            px_set_timeout(work, 0);
        return true;
    };
    xdotool("key s");
    EXPECT_TRUE(run_until([&] { return std::ranges::count(other.log, "up g") > 0; }));
    EXPECT_TRUE(run_until([&] { return !px_has_input_focus(*window); }));
    EXPECT_TRUE(px_has_input_focus(other));
    EXPECT_THAT(presses(), ElementsAre("down s", "down b", "down c", "down f"));
    std::erase_if(other.log, [](const std::string& line) { return !line.starts_with("down "); });
    EXPECT_THAT(other.log, ElementsAre("down d", "down e", "down g"));
}

TEST_F(Keyboard, WhoeverComesBackWhileKeysWaitIsInTheirWindow)
{
    recording_window other;
    other.show();
    window->show();
    const px_awaited_work work(&text, [] {});
    xdotool("key a windowfocus " + other.id());
    EXPECT_TRUE(run_until([&] { return get_current_window() == other; }));
    xdotool("windowfocus " + window->id());
    EXPECT_TRUE(run_until([&] { return get_current_window() == *window; }));
    EXPECT_EQ(window->events_of(px_event_type::focus_gained).size(), 1u);
}

TEST_F(Keyboard, KeysTypedAheadReachAWindowThatIsDeniedTheFocus)
{
    recording_window next;
    gtk_window_set_accept_focus(next.get()->toplevel, false);
    // Stands for another program, to which somebody turns.
    const c_ptr<GtkWidget, gtk_widget_destroy> elsewhere(gtk_window_new(GTK_WINDOW_TOPLEVEL));
    gtk_widget_show(elsewhere.get());
    const auto id = gdk_x11_window_get_xid(gtk_widget_get_window(elsewhere.get()));
    window->show();
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::key && event.key.pressed && event.key.key == 'n')
        {
            px_show_window(next);
            run_shell("xdotool key a windowfocus " + std::to_string(id));
        }
        return true;
    };
    xdotool("key n");
    EXPECT_TRUE(run_until([&] { return std::ranges::count(next.log, "down a") > 0; }));
    EXPECT_THAT(presses(), ElementsAre("down n"));
}

TEST_F(Keyboard, AWindowOfGtksOwnKeepsItsKeys)
{
    const c_ptr<GtkWidget, gtk_widget_destroy> inspector(gtk_window_new(GTK_WINDOW_TOPLEVEL));
    GtkWidget* const field = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(inspector.get()), field);
    gtk_widget_show_all(inspector.get());
    ASSERT_TRUE(run_until([&] { return gtk_window_is_active(GTK_WINDOW(inspector.get())); }));
    xdotool("key a b");
    EXPECT_TRUE(run_until([&] { return gtk_entry_get_text(GTK_ENTRY(field)) == std::string("ab"); }));
    EXPECT_THAT(presses(), IsEmpty());
}

TEST_F(Keyboard, KeysTypedAheadFollowTheFocusIntoAWindowAndBack)
{
    std::optional<recording_window> second;
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::key && event.key.pressed && event.key.key == 'n')
        {
            second.emplace();
            second->on_event = [&](const px_event_t& e) {
                if (e.type == px_event_type::key && e.key.pressed && e.key.key == 'w')
                    px_destroy_window(*second);
                return true;
            };
            px_show_window(*second);
        }
        return true;
    };

    for (int round = 0; round < 5; ++round)
    {
        window->forget();
        run_command("xdotool key --delay 0 n a b w c d");
        ASSERT_TRUE(run_until([&] { return presses().size() == 3; }));
        EXPECT_THAT(presses(), ElementsAre("down n", "down c", "down d"));
        EXPECT_THAT(second->log, testing::IsSupersetOf({ "down a", "down b", "down w" }));
    }
}
