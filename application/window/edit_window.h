#pragma once

#include "application/pane/pane_container_control.h"
#include "application/panel/dialog_panel_control.h"
#include "application/sheet/sheet_list.h"
#include "application/sheet/text_sheet.h"
#include "application/window/window_services.h"

class file_replacer;
class group_area;
class history_list;
class output_panel;
class panel_host;
class side_bar;
class status_bar;
class window_builds;
class window_display;
class window_folders;
class window_find;
class window_overlays;
class window_project;
struct grid_layout;

enum open_flag : unsigned
{
    // Plugins see these numbers.
    ENCODED_POSITION = 1, // the path may end in ":row" or ":row:column", which count from 1
    TRANSIENT = 4,        // as the group's preview
    FORCE_GROUP = 8,      // a file that is open in another group is cloned into this one

    // For open_file_or_folder alone.
    FOLDERS_ONLY = 0x10000,
    EXPAND_FOLDER = 0x20000,
};

// The root control of an editor window: groups of sheets, with a side bar, a bottom panel and a status bar around them.
// A group -1 is the focused one. Whatever names a group, a tab or a panel that does not exist does nothing, or answers
// null or an empty list.
class edit_window final : public control,
                          private sheet_list::handler,
                          private dialog_panel_control::handler,
                          private pane_container_control::host
{
public:
    // A handle for those who may outlive the window.
    struct reference : ref_counted
    {
        edit_window* window = nullptr;
    };

    // How much a session holds.
    enum session_data
    {
        window_only,
        open_files,
        open_files_for_auto_save,    // with all but the unsaved texts, which the auto_save_writer adds
        open_files_and_contents,     // except for very long ones, which take too much time for everyday
        open_files_and_all_contents, // for an end about which nobody can be asked
    };

    // It starts without sheets, and otherwise as "new_window_settings" of the session's layer says.
    edit_window(window_owner* windows, int id, const std::string& project_file_name, px_file_system* file_system,
                catalogue* packages, settings_loader* loader, window_plugins* plugins, SP<settings> preferences,
                SP<settings> session_settings);
    ~edit_window() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The editor window at the root of a top-level window. Null for null, and for a window of another kind.
    static edit_window* of(const window* top_level);

    // What it is made of.

    int id() const { return id_; }
    const SP<reference>& get_reference() const { return handle; }
    const window_services& services() const { return services_; }
    const std::string& project_file_name() const; // empty without a project

    sheet_list& sheets() const;
    group_area& groups() const { return *groups_; }
    panel_host& panels() const { return *panels_; }
    window_overlays& overlays() const { return *overlays_; }
    window_find& finder() const { return *finder_; }
    file_replacer& replacer() const { return *replacer_; }
    side_bar& get_side_bar() const { return *side_bar_; }
    status_bar& get_status_bar() const { return *status_bar_; }
    window_display& display() const { return *display_; } // which parts are shown; distraction-free mode

    window_folders& folders() const { return *folders_; }
    window_project& project() const { return *project_; }
    window_builds& builds() const { return *builds_; }
    const SP<settings>& project_settings() const { return project_settings_; }
    filter_state& auto_complete_state() const { return *auto_complete_state_; }
    history_list& file_history() const { return *file_history_; } // of closed files

    // Opening. The results are counted, since a plugin that hears of the sheet may close it at once.

    // The sheet that shows the file, which is selected; never null. A new one reads the file in the background.
    SP<text_sheet> open_file(const_substring path, FileEncoding encoding, int group, unsigned flags);

    // Opens the path once it is known in the background which of the two it is.
    void open_file_or_folder(const_substring path, unsigned flags) override;

    // The path may be relative, or the "<untitled 12>" of a document's id.
    text_sheet* find_open_file(const_substring path) const;

    // The empty syntax is plain text.
    SP<text_sheet> new_file(const_substring syntax);
    SP<text_sheet> new_transient_file(const_substring syntax);
    SP<sheet> clone_file();

    // A new sheet, set up for this window, but without a document and in no group.
    SP<text_sheet> create_text_sheet();

    // Sheets and groups. The lists leave previews out.

    // Whether it has no project, no folders and no tabs.
    bool is_empty() const;

    std::vector<sheet*> get_sheets() const { return sheets().get_sheets(); }
    std::vector<sheet*> get_sheets_in_group(int group) const { return sheets().get_sheets_in_group(group); }
    sheet* get_selected_sheet(bool preview_counts) const { return sheets().get_selected_sheet(preview_counts); }
    sheet* get_selected_sheet_in_group(int group, bool preview_counts) const;
    sheet* get_sheet_by_index(int index) const { return sheets().get_sheet_by_index(selected_group(), index); }
    sheet* get_sheet_for_view_control(const control* c) const { return sheets().get_sheet_for_view_control(c); }
    bool get_sheet_index(const sheet* s, int* group, int* index) const { return sheets().find_sheet(s, group, index); }

    int num_groups() const { return sheets().num_groups(); }
    int selected_group() const { return sheets().selected_group(); }
    pane_container_control* current_pane() const;

    void select_sheet(sheet* wanted) { sheets().select_sheet(wanted, -1, true, true); }
    void select_by_index(int index) { sheets().select_sheet(selected_group(), index); }
    void focus_group(int group) { sheets().focus_group(group); }

    void move_sheet_to_group(int group); // the one on display
    // All such moves in one turn of the main loop show as one change.
    void move_sheet(sheet* moved, int group, int index);

    const grid_layout& get_layout() const;
    void set_layout(const grid_layout& layout);

    // Saving and closing. All of them may run dialogs and, unless they say otherwise, stop where the user backs out.

    // While the replacer is at work, this waits for its end.
    void save_all();
    void save_all_named(); // those with a file; goes on after a failure

    void close_file(); // the one on display, also a preview
    void close();      // the same, or the window when it has no sheet at all

    void close_by_index(int group, int index) override;
    void close_others_by_index(int group, int index);
    void close_to_right_by_index(int group, int index);
    void close_by_indices(const std::vector<std::pair<int, int>>& tabs); // group and index; goes on after a refusal
    void close_all();

    // If the top-level window's handler agrees.
    void close_window();

    // Whether the window may go, after writing its workspace and asking about the changes that would be lost.
    bool can_close(bool hot_exit, session_data what);

    // To be called after a session with contents has been saved: asks only about the texts that were too long for it.
    bool can_close_oversized_sheets();

    // Tells those who wait for any of its sheets to close. Closing the window does so itself.
    void run_close_callbacks();
    // A quit calls this in place of that, since the sheets come back with the next session or workspace. Whoever waits
    // for a sheet with unsaved changes is not told, and so fails instead of going on without them.
    void run_close_callbacks_of_finished();

    // Bottom panels.

    dialog_panel_control* lookup_panel(const_substring name) const;

    // The panel "output." and the name, which is made on first use.
    output_panel* get_output_panel(const_substring name);

    // With "toggle" among the arguments, a panel that is shown and has the focus is hidden.
    void show_panel(dialog_panel_control* panel, const value& args);
    void show_panel(const_substring name, const value& args);
    void hide_panel(bool cancel);
    void hide_panel() override { hide_panel(false); }

    // Overlays, in the focused group: "goto_anything", "command_palette" and "quick_panel".

    overlay_control* lookup_overlay(const_substring name) const;
    void show_overlay(overlay_control* overlay, const value& args);

    // Sessions.

    // Adds its keys to the map.
    void write_session(value_map* out, session_data what);
    // What the map has no key for stays as it is.
    void read_session(const value_map& in);

    // Records in the session's layer what the next new window starts from.
    void update_session_settings(SP<settings> session);

    void update_title();

    // control
    void on_window_changed() override;
    void on_layout() override;
    void on_child_size_dirty(control*) override { mark_layout_dirty(); }
    void create_tracking_rects(std::vector<tracking_rect>* rects) override;
    SP<drag_handler> drag_tracking_rect(int id, const px_mouse_button_event_t* press) override;
    void input_focus_gained() override;
    void add_to_focus_chain(std::vector<SP<control>>* chain) override;
    void create_commands(command_list* commands) override;
    command* find_command(const_substring name) override;
    bool query_context(const context_match* condition) override;
    bool pre_handle_event(const px_event_t* event) override;
    bool handle_event(const px_event_t* event) override;

private:
    void add_panels();
    void apply_color_scheme_attributes();
    void adopt(text_sheet& member);
    SP<overlay_control> create_overlay(const_substring name, int group) override;

    // sheet_list::handler
    void on_sheet_changed(sheet* shown) override;
    void on_sheet_row_selected(sheet* selected) override;
    void on_pre_close(sheet* closing) override;
    void on_post_close(sheet* closed) override;
    void on_auto_save_required(sheet*) override { services_.windows->auto_save_required(); }
    void on_auto_save_required_now(sheet*) override { services_.windows->auto_save_required_now(); }
    void on_sheet_dropped(sheet* dropped) override;
    bool on_sheet_air_dropped(point on_screen, sheet* dropped) override;
    void on_tab_menu(point position, int group, int index) override;
    void on_row_menu(point position, const std::vector<std::pair<int, int>>& tabs) override;
    void on_new_sheet(int group) override;

    // Each may borrow from those above it.
    const int id_;
    const SP<reference> handle;
    const window_services services_;
    const SP<settings> project_settings_;
    const std::unique_ptr<filter_state> auto_complete_state_;
    const std::unique_ptr<history_list> file_history_;
    const std::unique_ptr<window_overlays> overlays_;
    const std::unique_ptr<window_find> finder_;
    const std::unique_ptr<group_area> groups_;
    const std::unique_ptr<side_bar> side_bar_;
    const SP<status_bar> status_bar_;
    const std::unique_ptr<window_display> display_;
    const std::unique_ptr<window_folders> folders_;
    const std::unique_ptr<window_project> project_;
    const std::unique_ptr<window_builds> builds_;
    const std::unique_ptr<panel_host> panels_;
    const std::unique_ptr<file_replacer> replacer_;
};
