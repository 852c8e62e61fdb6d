// For the tests of the editor window and of what lives in it. Their program is
// add_tests(... DESKTOP ... LIBRARIES editor_fixture).
//
//     class Closing : public desktop_test {};
//
//     TEST_F(Closing, AsksAboutChanges)
//     {
//         editor_fixture f;
//         f.open("a.txt", "text");
//         f.shown.type("more ");
//         f.dialogs.answers = { "cancel" };
//         f.shown.key("ctrl+w");
//         EXPECT_EQ(f.tabs(), "[a.txt*]");
//     }
#pragma once

#include "application/plugins/plugin_loader.h"
#include "application/project/workspace_list.h"
#include "application/window/edit_window.h"
#include "tests/support/scripted_dialogs.h"
#include "tests/support/text_control_fixture.h"

#include <list>

// The tabs' names, with "|" between the groups. The sheet on display stands in [], a preview last and in (), and "*"
// follows one with unsaved changes:  "a.txt [b.txt*] | c.txt [(d.txt)]"
std::string describe_tabs(const edit_window& editor);

// Waits until all its documents have been read.
void finish_reading(const edit_window& editor);

// What the title bar says.
std::string window_title(const edit_window& editor);

// An editor window without sheets that has the focus, with the shipped packages, keys and theme. Carets are solid,
// there is no automatic completion, and nothing is animated. The fixture is the list of its windows. One at a time.
class editor_fixture : public window_owner
{
public:
    struct editor_window
    {
        editor_window(editor_fixture& owner, int id, const std::string& project_file_name);

        const SP<edit_window> editor;
        control_window shown; // asks can_close without hot exit
    };

    // The packages are added to those of editing_services. There are no plugins unless the function starts them.
    using plugin_starter = std::function<std::unique_ptr<plugin_loader>(editing_services&)>;
    explicit editor_fixture(const std::vector<std::string>& shipped = {}, point size = { 800, 500 },
                            const plugin_starter& start_plugins = nullptr);
    virtual ~editor_fixture();

    // Writes the file into `files`, opens it in the first window, and waits until it has been read.
    SP<text_sheet> open(const std::string& name, const std::string& contents = "", unsigned flags = 0);

    // The tabs of the first window, and the text of its sheet on display, marked as in view_fixture.h.
    std::string tabs() const { return describe_tabs(*editor); }
    std::string marked() const;

    // Adds to the user's preferences. ' stands for ".
    void prefer(const std::string& options);

    // Another window, which takes the focus.
    editor_window& add_window(const std::string& project_file_name = "");

    window* new_window(int id, const_substring project_file_name) override;
    edit_window* find_window_for_project(const std::string& project_path) const override;
    workspace_list& workspaces() override { return recent_projects; }
    history_list& recent_folders() override { return folder_history; }
    command* find_command(const_substring name) override;
    void auto_save_required() override { auto_saves_asked_for++; }
    void auto_save_required_now() override { auto_saves_asked_for++; }
    void window_focused() override {}

    const temp_dir files; // is the virtual current directory at first
    scripted_dialogs dialogs;
    editing_services services;
    const SP<settings> preferences;
    const std::unique_ptr<plugin_loader> plugins;
    const SP<settings> session = make_sp<settings>();
    const point window_size;
    command_list application_commands;
    workspace_list recent_projects;
    history_list folder_history{ history_list::drop_duplicates };
    int auto_saves_asked_for = 0;

    std::list<editor_window> windows;
    edit_window* const editor; // the first of them
    control_window& shown;
};
