#include "px/dialogs.h"

#include "px/main_queue.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/process.h"
#include "tests/support/temp_dir.h"

#include <gtk/gtk.h>

using namespace std::chrono_literals;
using testing::ElementsAre;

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

class Dialogs : public desktop_test
{
protected:
    using step = std::function<void()>;

    void TearDown() override
    {
        EXPECT_TRUE(run_until([&] { return !is_pressing(); }));
        desktop_test::TearDown();
    }

    // Each step waits for the keys of the one before to be up, and for another dialog to have the focus and be ready.
    // It looks now and then, since a loop of its own would keep that of the earlier dialog from returning.
    void user_does(std::vector<step> steps, GtkWindow* previous = nullptr)
    {
        const auto take_step = [=, this] {
            GtkWindow* dialog = focused_dialog();
            if (is_pressing() || !dialog || dialog == previous || is_listing(dialog))
                return user_does(steps, previous);
            look();
            steps.front()();
            if (steps.size() > 1)
                user_does({ steps.begin() + 1, steps.end() }, dialog);
        };
        px_set_timeout(take_step, 10);
    }

    step keys(const std::string& names)
    {
        return [=, this] { press("key " + names); };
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

TEST_F(Dialogs, AQuestionOutlastsItsWindow)
{
    recording_window window;
    window.show();
    user_does({ [&] {
        px_destroy_window(window);
        press("key Return");
    } });
    EXPECT_TRUE(px_show_message_ok_cancel(window, "Delete the file?", "Title", "Delete a_b"));
    EXPECT_THAT(seen, ElementsAre("Delete the file?", "Cancel", "Delete a_b"));

    user_does({ keys("Escape") });
    EXPECT_FALSE(px_show_message_ok_cancel(nullptr, "Sure?", "Title", nullptr));
    EXPECT_THAT(seen, ElementsAre("Sure?", "Cancel", "OK"));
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
    user_does({ pressing("alt+o") });
    EXPECT_TRUE(px_show_select_folder_dialog(nullptr, dir.path(), false, &paths));
    EXPECT_THAT(paths, ElementsAre(dir.path(), inner));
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

TEST_F(Dialogs, SaveAsksAboutTheFileThatItWouldReplace)
{
    const px_file_filters filters = { { "Text", { "txt" } } };
    dir.write("taken.txt", "");
    std::string path = "untouched";
    // No file's name begins like this one, or the dialog would complete it at a time of its own and take the keys.
    const char* name = "taken.txt.txt";
    user_does({ keys("Return"), keys("Escape"), keys("alt+c") });
    EXPECT_FALSE(px_show_save_dialog(nullptr, filters, dir.path(), name, "txt", &path));
    EXPECT_EQ(path, "untouched");

    const step change_proposal = [&] {
        EXPECT_THAT(seen, testing::Contains("untitled"));
        gtk_file_chooser_set_current_name(chooser(), name);
        press("key Return");
    };
    user_does({ change_proposal, keys("Return") });
    EXPECT_TRUE(px_show_save_dialog(nullptr, filters, dir.path(), "", "txt", &path));
    EXPECT_THAT(seen, testing::Contains("“taken.txt” already exists. Do you want to replace it?"));
    EXPECT_EQ(path, dir / "taken.txt");
}

TEST_F(Dialogs, WhatIsTypedAfterTheNameOfAFileReachesTheWindow)
{
    recording_window window;
    window.show();
    std::string path;
    user_does({ keys("--delay 5 ctrl+a n e w Return a b") });
    EXPECT_TRUE(px_show_save_dialog(window, {}, dir.path(), "old", "", &path));
    EXPECT_EQ(path, dir / "new");
    EXPECT_TRUE(run_until([&] { return std::ranges::count(window.log, "down b") == 1; }));
    EXPECT_THAT(window.log, testing::Contains("down a"));
}

TEST_F(Dialogs, WhatSomebodyGoesOnTypingIsNoAnswer)
{
    const auto reload = [](px_window_t* window) {
        return px_show_message_ok_cancel(window, "Has changed on disk. Reload?", "", nullptr);
    };
    const auto close = [](px_window_t* window) {
        return px_show_unsaved_changes_dialog(window, "notes.txt") != px_unsaved_changes::cancel;
    };
    const struct
    {
        bool (*ask)(px_window_t*);
        const char* typed; // the first key opens the dialog
        bool expected;
        std::vector<std::string> received;
    } cases[] = {
        { reload, "a space b Return c Escape d", false, { "a", "space", "b", "enter", "c", "d" } },
        { reload, "a Return Return alt+o d", true, { "a", "d" } }, // without a letter, these were meant as an answer
        { close, "a b space Escape d", false, { "a", "b", "space", "d" } },
        { close, "a Return d", true, { "a", "d" } },
    };
    for (auto& c : cases)
    {
        recording_window window;
        std::optional<bool> answer;
        window.on_event = [&](const px_event_t&) {
            if (!answer && std::ranges::count(window.log, "down a") == 1)
            {
                answer = false;
                answer = c.ask(window);
            }
            return true;
        };
        window.show();
        press(std::string("key --delay 0 ") + c.typed); // a pause would make an answer of the next key
        EXPECT_TRUE(run_until([&] { return std::ranges::count(window.log, "down d") == 1; }));
        EXPECT_EQ(answer, c.expected) << c.typed;
        std::vector<std::string> received;
        for (const std::string& line : window.log)
            if (line.starts_with("down "))
                received.push_back(line.substr(5));
        EXPECT_EQ(received, c.received) << c.typed;
    }
}
