#include "px/dialogs.h"

#include "px/main_queue.h"
#include "tests/px/desktop/plain_text.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/fresh_process.h"
#include "tests/support/process.h"
#include "tests/support/shell.h"
#include "tests/support/temp_dir.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
GtkWindow* focused_dialog()
{
    GtkWindow* found = nullptr;
    GList* windows = gtk_window_list_toplevels();
    for (GList* item = windows; item; item = item->next)
        if (GTK_IS_DIALOG(item->data) && gtk_window_is_active(GTK_WINDOW(item->data)))
            found = GTK_WINDOW(item->data);
    g_list_free(windows);
    return found;
}

// Unlike its address, that of the next dialog differs.
Window id_of(GtkWindow* window)
{
    return gdk_x11_window_get_xid(gtk_widget_get_window(GTK_WIDGET(window)));
}

// Those that are on the screen, from first to last.
std::vector<GtkWidget*> widgets_in(GtkWidget* root)
{
    if (!gtk_widget_get_mapped(root))
        return {};
    std::vector<GtkWidget*> widgets = { root };
    const auto add = [](GtkWidget* child, void* list) {
        std::ranges::copy(widgets_in(child), std::back_inserter(*static_cast<std::vector<GtkWidget*>*>(list)));
    };
    if (GTK_IS_CONTAINER(root))
        gtk_container_forall(GTK_CONTAINER(root), add, &widgets);
    return widgets;
}

std::vector<std::string> texts_in(GtkWindow* dialog)
{
    std::vector<std::string> texts;
    for (GtkWidget* widget : widgets_in(GTK_WIDGET(dialog)))
        if (GTK_IS_LABEL(widget))
            texts.push_back(gtk_label_get_text(GTK_LABEL(widget)));
        else if (GTK_IS_ENTRY(widget))
            texts.push_back(gtk_entry_get_text(GTK_ENTRY(widget)));
    return texts;
}

// A file dialog lists its folder in the background, under a busy cursor, and resets the selection when it has done so.
bool is_listing(GtkWindow* dialog)
{
    const auto is_filled_list = [](GtkWidget* w) {
        return GTK_IS_TREE_VIEW(w) && gtk_tree_view_get_model(GTK_TREE_VIEW(w));
    };
    return GTK_IS_FILE_CHOOSER(dialog) && (std::ranges::none_of(widgets_in(GTK_WIDGET(dialog)), is_filled_list) ||
                                           gdk_window_get_cursor(gtk_widget_get_window(GTK_WIDGET(dialog))));
}

struct two_windows
{
    two_windows()
    {
        other.show();
        window.show();
    }

    // For a "q" that is typed in the window.
    void on_q(const std::function<void()>& act)
    {
        window.on_event = [=](const px_event_t& event) {
            if (event.type == px_event_type::key && event.key.pressed && event.key.key == 'q')
                act();
            return true;
        };
    }

    recording_window other, window; // which has the focus at first
};

std::vector<std::string> presses(std::vector<std::string> log)
{
    std::erase_if(log, [](const std::string& line) { return !line.starts_with("down "); });
    return log;
}

class Dialogs : public desktop_test
{
protected:
    using step = std::function<void()>;

    void TearDown() override
    {
        EXPECT_TRUE(run_until([&] { return !is_pressing(); }));
        run_for(500ms); // or the first keys of the next test would be typed on, and answer nothing
        desktop_test::TearDown();
    }

    // Each step waits for the keys of the one before to be up, and for another dialog to have the focus and be ready.
    // It looks now and then, since a loop of its own would keep that of the earlier dialog from returning.
    void user_does(std::vector<step> steps, Window previous = None)
    {
        const auto take_step = [=, this] {
            GtkWindow* dialog = focused_dialog();
            if (is_pressing() || !dialog || id_of(dialog) == previous || is_listing(dialog))
                return user_does(steps, previous);
            look();
            const Window current = id_of(dialog);
            steps.front()();
            if (steps.size() > 1)
                user_does({ steps.begin() + 1, steps.end() }, current);
        };
        px_set_timeout(take_step, 10);
    }

    step keys(const std::string& names)
    {
        return [=, this] { press("key " + names); };
    }

    // In a file dialog, and after it "a" and "b", for the window.
    void type_a_name(bool save, const char* typed, const char* expected)
    {
        for (const char* delay : { "5", "60" })
        {
            recording_window window;
            window.show();
            std::string path;
            std::vector<std::string> paths;
            user_does({ keys("--delay " + std::string(delay) + ' ' + typed) });
            EXPECT_TRUE(save ? px_show_save_dialog(window, {}, dir.path(), "old", "", &path)
                             : px_show_open_dialog(window, {}, dir.path(), 0, &paths));
            EXPECT_EQ(save ? path : paths.at(0), dir / expected);
            EXPECT_TRUE(run_until([&] { return std::ranges::count(window.log, "down b") == 1; }));
            EXPECT_THAT(window.log, testing::Contains("down a"));
        }
    }

    // Replaces the name in a file dialog, and presses Enter.
    step enters(const std::string& name)
    {
        return [=, this] {
            xdotool("key ctrl+a type '" + name + "'");
            look();
            press("key Return");
        };
    }

    // Not waited for, because the dialog goes on only when the step has returned.
    void press(const std::string& arguments) { typist.emplace("xdotool " + arguments); }
    bool is_pressing() { return typist && typist->is_running(); }

    // Notes the texts of the dialog, and takes its picture.
    void look()
    {
        seen = texts_in(focused_dialog());
        if (!getenv("CORVANE_SCREENSHOTS"))
            return;

        run_for(500ms);
        GdkRectangle frame;
        gdk_window_get_frame_extents(gtk_widget_get_window(GTK_WIDGET(focused_dialog())), &frame);
        const std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
        screen_picture({ frame.x, frame.y, frame.x + frame.width, frame.y + frame.height })
            .save("dialog-" + test + '-' + std::to_string(++pictures));
    }

    static GtkFileChooser* chooser() { return GTK_FILE_CHOOSER(focused_dialog()); }

    temp_dir dir;
    std::vector<std::string> seen;

private:
    std::optional<process> typist;
    int pictures = 0;
};
} // namespace

TEST_F(Dialogs, AMessageIsPlainTextAndKeepsInputFromItsWindow)
{
    recording_window window({ 900, 600 });
    window.show();
    user_does({ [&] {
        xdotool(window.move_to(5, 5) + " click 1");
        press("key Return");
    } });
    px_show_error(nullptr, "Unable to save <b>a_b & %s</b>\n\xFF");

    EXPECT_THAT(seen, ElementsAre("Unable to save <b>a_b & %s</b>\n\uFFFD", "OK"));
    EXPECT_TRUE(window.events_of(px_event_type::mouse_button).empty());
}

// GTK would take minutes to break a name of 100,000 letters into lines.
TEST_F(Dialogs, AMessageLeavesOutTheMiddleOfALongName)
{
    user_does({ keys("Return") });
    px_show_error(nullptr, ("Unable to open " + std::string(5000, 'a') + ": it is too long").c_str());
    ASSERT_THAT(seen, ElementsAre(testing::MatchesRegex("Unable to open a*…a*: it is too long"), "OK"));
    EXPECT_LT(seen.front().size(), 2100u);
}

TEST_F(Dialogs, AQuestionOutlastsItsWindow)
{
    recording_window window;
    window.show();
    user_does({ [&] {
        px_destroy_window(window);
        press("key alt+d");
    } });
    EXPECT_TRUE(px_show_message_ok_cancel(window, "Delete the file?", "Title", "Delete a_b"));
    EXPECT_THAT(seen, ElementsAre("Delete the file?", "Cancel", "Delete a_b"));

    user_does({ keys("Escape") });
    EXPECT_FALSE(px_show_message_ok_cancel(nullptr, "Sure?", "Title", nullptr));
    EXPECT_THAT(seen, ElementsAre("Sure?", "Cancel", "OK"));
}

TEST_F(Dialogs, OneWhoseWindowAnotherProgramDestroysIsCancelled)
{
    in_fresh_process([&] {
        g_log_set_always_fatal(G_LOG_LEVEL_ERROR); // GTK itself complains of the window that has gone
        const step destroy = [&] { press("getactivewindow windowclose"); };
        user_does({ destroy });
        EXPECT_FALSE(px_show_message_ok_cancel(nullptr, "Sure?", "", nullptr));

        dir.write("taken.txt", "");
        std::string path = "untouched";
        const step destroy_file_dialog = [&] {
            GtkWindow* behind = gtk_window_get_transient_for(focused_dialog());
            xdotool("windowclose " + std::to_string(id_of(behind)));
            press("key Escape");
        };
        user_does({ keys("Return"), destroy_file_dialog, destroy });
        EXPECT_FALSE(px_show_save_dialog(nullptr, {}, dir.path(), "taken.txt", "", &path));
        EXPECT_EQ(path, "untouched");
    });
}

TEST_F(Dialogs, UnsavedChangesAreOnlyDroppedOnPurpose)
{
    const struct
    {
        const char* key;
        px_unsaved_changes expected;
    } cases[] = {
        { "Return", px_unsaved_changes::save },
        { "alt+d", px_unsaved_changes::dont_save },
        { "Escape", px_unsaved_changes::cancel },
        { "alt+F4", px_unsaved_changes::cancel },
    };
    for (auto& c : cases)
    {
        user_does({ keys(c.key) });
        EXPECT_EQ(px_show_unsaved_changes_dialog(nullptr, "notes.txt"), c.expected) << c.key;
    }
    EXPECT_THAT(seen, ElementsAre("Do you want to save the changes you made to notes.txt?",
                                  "Your changes will be lost if you don't save them.", "Don't Save", "Cancel", "Save"));
}

TEST_F(Dialogs, OpenAppendsTheChosenFiles)
{
    const std::string first = dir.write("first.txt", ""), second = dir.write("sécond.txt", "");
    std::vector<std::string> paths = { "earlier" };
    user_does({ keys("Escape") });
    EXPECT_FALSE(px_show_open_dialog(nullptr, {}, dir.path(), 0, &paths));
    EXPECT_THAT(seen, testing::Not(testing::Contains("Open Folder")));

    user_does({ [&] {
        gtk_file_chooser_select_all(chooser());
        press("key alt+o");
    } });
    EXPECT_TRUE(px_show_open_dialog(nullptr, {}, dir.path(), px_open_multiple, &paths));
    EXPECT_THAT(paths, ElementsAre("earlier", first, second));
}

TEST_F(Dialogs, FoldersCanBeChosen)
{
    const std::string inner = dir.make_dir("inner");
    const auto pressing = [&](const char* key) {
        return [&, key] {
            gtk_file_chooser_select_filename(chooser(), inner.c_str());
            keys(key)();
        };
    };

    std::vector<std::string> paths;
    user_does({ pressing("alt+f") });
    EXPECT_TRUE(px_show_open_dialog(nullptr, {}, dir.path(), px_open_multiple | px_open_folders_too, &paths));
    user_does({ keys("i n n e r alt+f") });
    EXPECT_TRUE(px_show_open_dialog(nullptr, {}, dir.path(), px_open_folders_too, &paths));
    user_does({ pressing("alt+o") });
    EXPECT_TRUE(px_show_select_folder_dialog(nullptr, dir.path(), false, &paths));
    user_does({ keys("--delay 5 i n n e r Return") });
    EXPECT_TRUE(px_show_select_folder_dialog(nullptr, dir.path(), false, &paths));
    EXPECT_THAT(paths, ElementsAre(dir.path(), inner, inner, inner));
}

TEST_F(Dialogs, SaveGivesTheNameOneExtension)
{
    const struct
    {
        const char *extension, *typed, *expected;
    } cases[] = {
        { "txt", "a", "a.txt" },       { "txt", "a.txt.txt", "a.txt" }, { "txt", "a.text", "a.text" },
        { "txt", "a.v2", "a.v2.txt" }, { "", "Makefile", "Makefile" },
    };
    for (std::string path; auto& c : cases)
    {
        user_does({ enters(c.typed) });
        EXPECT_TRUE(
            px_show_save_dialog(nullptr, { { "Text", { "text", "txt" } } }, dir.path(), "old", c.extension, &path));
        EXPECT_EQ(path, dir / c.expected);
    }
}

TEST_F(Dialogs, SaveProposesANameAndNeverAPath)
{
    const struct
    {
        const char *name, *expected;
    } cases[] = {
        { "~/.profile", "~_.profile" },
        { "/tmp/../a", "_tmp_.._a" },
        { "~root", "~root" },
    };
    for (std::string path; auto& c : cases)
    {
        user_does({ keys("Return") });
        EXPECT_TRUE(px_show_save_dialog(nullptr, {}, dir.path(), c.name, "", &path));
        EXPECT_EQ(path, dir / c.expected);
    }
}

TEST_F(Dialogs, SaveAsksAboutTheFileThatItWouldReplace)
{
    const px_file_filters filters = { { "Text", { "txt" } } };
    const std::string target = dir.write("elsewhere/target", "");
    std::filesystem::create_symlink(target, dir / "taken.txt");
    std::string path = "untouched";
    const char* name = "taken.txt.txt";
    user_does({ keys("Return"), keys("Return"), keys("alt+c") });
    EXPECT_FALSE(px_show_save_dialog(nullptr, filters, dir.path(), name, "txt", &path));
    EXPECT_EQ(path, "untouched");

    const step change_proposal = [&] {
        EXPECT_THAT(seen, testing::Contains("untitled"));
        gtk_file_chooser_set_current_name(chooser(), name);
        press("key Return");
    };
    user_does({ change_proposal, keys("alt+r") });
    EXPECT_TRUE(px_show_save_dialog(nullptr, filters, dir.path(), "", "txt", &path));
    EXPECT_THAT(seen, testing::Contains("“taken.txt” already exists. Do you want to replace it?"));
    EXPECT_THAT(seen, testing::Contains("Replacing it will overwrite the contents of " + target));
    EXPECT_EQ(path, dir / "taken.txt");
}

TEST_F(Dialogs, ANameAndWhatIsTypedAfterItAreTakenAtAnySpeed)
{
    for (const char* name : { "domain.c", "first.e", "main.c", "main.cpp", "newer.txt", "~old" })
        dir.write(name, "");
    dir.write("sub.txt", "");
    dir.write("sub/inner/deep", "");
    dir.write("more/c.txt", "");
    dir.write("more/d.txt", "");
    const struct
    {
        bool save;
        const char *typed, *expected;
    } cases[] = {
        { true, "ctrl+a n e w Return a b", "new" }, // not completed
        { true, "ctrl+a s u b Return n e w Return a b", "sub/new" },
        { true, "ctrl+a f i r s t period e Return sleep 0.6 key --delay 5 alt+r a b", "first.e" },
        { false, "n e w e r period t x t Return a b", "newer.txt" },
        { false, "s u b Return i n n e r Return d e e p Return a b", "sub/inner/deep" },
        { false, "m o r e Return sleep 1 key --delay 200 c period t x t Return a b", "more/c.txt" },
        { false, "s u b Return period period Return s u b period t x t Return a b", "sub.txt" },
        // However it is confirmed, whatever row is selected, and as far as it is clear.
        { false, "s u b alt+o i n n e r alt+o d e e p alt+o a b", "sub/inner/deep" },
        { false, "d o m Return a b", "domain.c" },
        { false, "d o m sleep 1 key Return a b", "domain.c" },
        { false, "d o m Down Return a b", "domain.c" },
        { false, "m o Tab d Tab Return a b", "more/d.txt" },
        { false, "m a Tab p p Return a b", "main.cpp" },
        { true, "ctrl+a m o Tab n e w Return a b", "more/new" },
        { false, "m a i Return p p Return a b", "main.cpp" },
        { false, "asciitilde o l d Return a b", "~old" },
        { true, "ctrl+a asciitilde n e w Return a b", "~new" },
        { false, "n o n e alt+o ctrl+a m a i n period c p p alt+o a b", "main.cpp" },
        { false, "m a x BackSpace i n period c Return a b", "main.c" },
        { true, "Down n e w alt+s a b", "new" },
    };
    for (auto& c : cases)
        type_a_name(c.save, c.typed, c.expected);
}

TEST_F(Dialogs, WhatASearchHasFoundIsNotForWhatIsTypedNext)
{
    dir.write("main.c", "");
    dir.write("newer.txt", "");
    // Not here, since two of GTK's threads may each make a list of the words to search for, and free only one.
    in_fresh_process([&] {
        type_a_name(false, "alt+s m sleep 1 key x Return alt+s n e w e r period t x t Return a b", "newer.txt");
        type_a_name(false, "alt+s m sleep 1 key space x Return alt+s n e w e r period t x t Return a b", "newer.txt");
    });
}

TEST_F(Dialogs, ANameCanBeTypedBesideOtherLocations)
{
    in_fresh_process([&] {
        g_log_set_always_fatal(G_LOG_LEVEL_ERROR); // GTK itself complains of what it draws while it slides
        g_object_set(gtk_settings_get_default(), "gtk-enable-animations", true, nullptr);
        std::vector<std::string> paths;
        const std::string expected = dir.write("notes.txt", "");
        user_does({ keys("alt+p End Return sleep 1 key n o t e s period t x t Return Escape Escape") });
        px_show_open_dialog(nullptr, {}, dir.path(), 0, &paths);
        EXPECT_THAT(paths, ElementsAre(expected));
    });
}

TEST_F(Dialogs, KeysAnswerAQuestionUnlessTheyAreTypedOnInOneGo)
{
    using answer = px_unsaved_changes;
    const auto reload = [](px_window_t* window) {
        return px_show_message_ok_cancel(window, "Has changed on disk.", "", "Reload") ? answer::save : answer::cancel;
    };
    const auto close = [](px_window_t* window) { return px_show_unsaved_changes_dialog(window, "notes.txt"); };
    const struct
    {
        answer (*ask)(px_window_t*);
        const char* typed; // "q" opens the question
        answer expected;
    } cases[] = {
        { close, "ctrl+q Return", answer::save },
        { close, "ctrl+q alt+d", answer::dont_save },
        { close, "ctrl+q Escape", answer::cancel },
        { close, "ctrl+q Left Return", answer::cancel },
        { reload, "ctrl+q Return", answer::cancel }, // which destroys nothing
        { reload, "ctrl+q Right Return", answer::save },
        { reload, "ctrl+q Tab space", answer::save },
        { reload, "ctrl+q sleep 0.6 key space", answer::cancel },
        { close, "ctrl+q sleep 0.6 key b sleep 0.6 key Return", answer::save },
        // Whoever closes a text may know the answer before the question is there.
        { close, "a ctrl+q Return", answer::save },
        { close, "a ctrl+q Left Return", answer::cancel },
        { close, "ctrl+q b space Return Tab Return sleep 0.6 key Escape", answer::cancel },
        { close, "ctrl+q b alt+d", answer::dont_save },
        // Others come unexpected, in the middle of a word or behind a save. Their "Cancel" is no answer either.
        { reload, "a q Return space Escape sleep 0.6 key alt+r", answer::save },
        { reload, "a ctrl+q Right Return sleep 0.6 key Return", answer::cancel },
        { reload, "ctrl+q ctrl+Tab ctrl+Right Return", answer::cancel },
        { reload, "a ctrl+q Escape sleep 0.3 key Escape sleep 0.3 key Escape", answer::cancel }, // insists
        { reload, "a ctrl+q sleep 0.2 key Right sleep 0.2 key Right sleep 0.2 key Return sleep 0.6 key Return",
          answer::cancel },
    };
    for (auto& c : cases)
    {
        recording_window window;
        std::optional<answer> given;
        window.on_event = [&](const px_event_t& event) {
            if (event.type == px_event_type::key && event.key.pressed && event.key.key == 'q')
                given = c.ask(window);
            return true;
        };
        window.show();
        press(std::string("sleep 0.6 key --delay 5 ") + c.typed + " d"); // not typed on from the last case
        EXPECT_TRUE(run_until([&] { return std::ranges::count(window.log, "down d") == 1; })) << c.typed;
        EXPECT_EQ(given, c.expected) << c.typed;
        // What is typed at it never comes late.
        std::vector<std::string> received = presses(window.log);
        std::erase_if(received, [](const std::string& line) { return line.ends_with("q"); });
        std::erase(received, "down a");
        EXPECT_THAT(received, ElementsAre("down d")) << c.typed;
        EXPECT_TRUE(run_until([&] { return !is_pressing(); }));
    }
}

TEST_F(Dialogs, WhatWaitsForATextIsNoAnswer)
{
    recording_window window;
    plain_text text;
    text.is_read = false;
    window.input_client = &text;
    window.show();
    press("sleep 0.6 key Right Return"); // not typed on from the test before
    EXPECT_TRUE(run_until([&] { return !is_pressing(); }));
    user_does({ keys("Escape") });
    EXPECT_FALSE(px_show_message_ok_cancel(window, "Has changed on disk.", "", "Reload"));
    text.is_read = true;
    xdotool("key d");
    EXPECT_TRUE(run_until([&] { return std::ranges::count(window.log, "down d") == 1; }));
    EXPECT_THAT(presses(window.log), ElementsAre("down d"));
    window.input_client = nullptr;
}

TEST_F(Dialogs, MayAskForAWindowThatIsNotYetShown)
{
    recording_window window;
    user_does({ keys("Escape") });
    px_show_message(window, "News");
    window.show();
    xdotool("key a");
    EXPECT_THAT(window.log, testing::Contains("down a"));
}

TEST_F(Dialogs, AfterOneTheKeysGoWhereTheFocusIs)
{
    two_windows desk;
    desk.on_q([&] {
        run_shell("xdotool windowfocus --sync " + desk.other.id());
        user_does({ keys("Escape") });
        px_show_message(desk.window, "News");
        px_bring_to_front(desk.window); // as an answer does that opens a file
    });
    press("key ctrl+q");
    EXPECT_TRUE(run_until([&] { return !is_pressing() && !px_is_dialog_open() && px_has_input_focus(desk.window); }));
    press("key b");
    EXPECT_TRUE(run_until([&] { return std::ranges::count(desk.window.log, "down b") > 0; }));
    EXPECT_THAT(presses(desk.other.log), IsEmpty());
}

TEST_F(Dialogs, TheWindowOfOneGivesTheFocusBackWhenItCloses)
{
    recording_window before, window;
    before.show();
    window.show();
    user_does({ keys("Return") });
    px_show_message(window, "News");
    EXPECT_TRUE(run_until([&] { return px_has_input_focus(window); }));

    px_destroy_window(window);
    // At once: no window manager has been asked.
    Window focused = 0;
    int revert_to = 0;
    XGetInputFocus(gdk_x11_get_default_xdisplay(), &focused, &revert_to);
    EXPECT_EQ(std::to_string(focused), before.id());
}

TEST_F(Dialogs, TheNextKeyWaitsForAllThatFollowsFromAnAnswer)
{
    recording_window window;
    int unfinished = 0;
    std::vector<int> unfinished_at_next_key;
    window.on_event = [&](const px_event_t& event) {
        if (event.type != px_event_type::key || !event.key.pressed)
            return true;
        if (event.key.key == 'd')
            unfinished_at_next_key.push_back(unfinished);
        if (event.key.key != 'q')
            return true;
        px_show_message_ok_cancel(window, "Sure?", "", nullptr);
        unfinished++;
        px_set_timeout([&] { unfinished--; }, 0);
        return true;
    };
    window.show();
    press("key --delay 0 ctrl+q Return ctrl+d ctrl+q Return ctrl+d ctrl+q Return ctrl+d");
    EXPECT_TRUE(run_until([&] { return unfinished_at_next_key.size() == 3; }));
    EXPECT_THAT(unfinished_at_next_key, ElementsAre(0, 0, 0));
}

TEST_F(Dialogs, AMessageComesAlongToTheWindowThatGetsTheFocus)
{
    two_windows desk;
    desk.on_q([&] {
        user_does({ [&] { press("windowfocus " + desk.other.id() + " sleep 0.1 key Escape d"); } });
        px_show_message(desk.window, "News");
    });
    press("key ctrl+q");
    EXPECT_TRUE(run_until([&] { return std::ranges::count(desk.other.log, "up d") > 0; }));
    EXPECT_THAT(presses(desk.other.log), ElementsAre("down d"));
}

TEST_F(Dialogs, OneIsOpenAtATime)
{
    std::vector<std::string> order;
    const auto ask = [&](const char* text) {
        order.push_back(text + std::string(px_show_message_ok_cancel(nullptr, text, "", nullptr) ? " yes" : " no"));
    };
    const step others_come = [&] {
        px_show_error(nullptr, "News");
        px_show_error(nullptr, "More news");
        px_set_timeout([&] { ask("Second?"); }, 0);
        px_set_timeout([&] { press("key alt+o"); }, 0);
    };
    const auto answers = [&](const char* text, const char* key) {
        return [&, text, key] {
            EXPECT_THAT(seen, testing::Contains(text));
            press(std::string("key ") + key);
        };
    };
    user_does({ others_come, answers("Second?", "Return"), answers("News", "a sleep 0.6 key Escape"),
                answers("More news", "Return") });
    ask("First?");
    EXPECT_THAT(order, ElementsAre("Second? no", "First? yes"));
    EXPECT_TRUE(run_until([&] { return seen.front() == "More news" && !px_is_dialog_open(); }));
}
