#include "px/dialogs.h"

#include "px/main_queue.h"
#include "tests/px/desktop/process.h"
#include "tests/px/desktop/recording_window.h"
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

void collect_texts(GtkWidget* widget, void* texts)
{
    if (!gtk_widget_get_mapped(widget))
        return;
    if (GTK_IS_LABEL(widget))
        static_cast<std::vector<std::string>*>(texts)->push_back(gtk_label_get_text(GTK_LABEL(widget)));
    else if (GTK_IS_ENTRY(widget))
        static_cast<std::vector<std::string>*>(texts)->push_back(gtk_entry_get_text(GTK_ENTRY(widget)));
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), collect_texts, texts);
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

    // Each step waits for the keys of the one before to be up, and for another dialog than that one's to get the focus.
    // It looks now and then, since a loop of its own would keep that of the earlier dialog from returning.
    void user_does(std::vector<step> steps, GtkWindow* previous = nullptr)
    {
        const auto take_step = [=, this] {
            GtkWindow* dialog = focused_dialog();
            if (is_pressing() || !dialog || dialog == previous)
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
        seen.clear();
        collect_texts(GTK_WIDGET(focused_dialog()), &seen);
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

    static size_t selected_count()
    {
        GSList* selected = gtk_file_chooser_get_filenames(chooser());
        const size_t count = g_slist_length(selected);
        g_slist_free_full(selected, g_free);
        return count;
    }

    // A folder is listed in the background; selecting is possible once that has happened.
    static void wait_until_listed(const std::string& path)
    {
        gtk_file_chooser_select_filename(chooser(), path.c_str());
        EXPECT_TRUE(run_until([&] {
            GSList* selected = gtk_file_chooser_get_filenames(chooser());
            const bool found = selected && path == static_cast<const char*>(selected->data);
            g_slist_free_full(selected, g_free);
            return found;
        }));
    }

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
        wait_until_listed(first);
        // The listing comes in batches, so the first file says nothing of the second.
        EXPECT_TRUE(run_until([&] {
            gtk_file_chooser_select_all(chooser());
            return selected_count() == 2;
        }));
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
            wait_until_listed(inner);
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
        { "txt", "a", "a.txt" },
        { "txt", "a.txt.txt", "a.txt" },
        { "txt", "a.md", "a.md" },
        { "", "Makefile", "Makefile" },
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
    user_does({ enters("taken"), keys("Escape"), keys("alt+c") });
    EXPECT_FALSE(px_show_save_dialog(nullptr, filters, dir.path(), "old", "txt", &path));
    EXPECT_EQ(path, "untouched");

    const step change_proposal = [&] {
        EXPECT_THAT(seen, testing::Contains("untitled"));
        enters("taken")();
    };
    user_does({ change_proposal, keys("Return") });
    EXPECT_TRUE(px_show_save_dialog(nullptr, filters, dir.path(), "", "txt", &path));
    EXPECT_THAT(seen, testing::Contains("“taken.txt” already exists. Do you want to replace it?"));
    EXPECT_EQ(path, dir / "taken.txt");
}
