#pragma once

#include "application/sheet/sheet.h"
#include "application/sheet/sheet_names.h"
#include "px/geometry.h"
#include "ui/table/concat_table_data_source.h"

class open_files_section;
class sheet_group;
class table_control_handler;
class tabset_control;
class tree_control;

enum remove_sheet_flag : unsigned
{
    remove_sheet_show_last_used = 1, // in its place; otherwise its left neighbour
    remove_sheet_close = 2,          // with on_pre_close and on_post_close
};

// The sheets of one window, in groups. A group has tabs, at most one preview (a "transient" sheet, which has no tab),
// and one sheet on display. The list is also the row source of the side bar's open files.
class sheet_list final : public concat_table_data_source
{
public:
    class handler
    {
    public:
        virtual ~handler() = default;

        // The focused group shows another sheet, or none; or that one's name, path or saved state has changed.
        virtual void on_sheet_changed(sheet* shown) = 0;
        virtual void on_sheet_row_selected(sheet* selected) = 0;
        virtual void on_pre_close(sheet* closing) = 0;
        virtual void on_post_close(sheet* closed) = 0;
        virtual void on_auto_save_required(sheet* changed) = 0;
        virtual void on_auto_save_required_now(sheet* closed) = 0;
        // A tab has come from another window.
        virtual void on_sheet_dropped(sheet* dropped) = 0;
        // A tab was let go outside all windows, and has left this list. False puts it back.
        virtual bool on_sheet_air_dropped(point on_screen, sheet* dropped) = 0;
        virtual void on_tab_menu(point position, int group, int index) = 0;
        // The selected rows, as group and index.
        virtual void on_row_menu(point position, const std::vector<std::pair<int, int>>& tabs) = 0;
        virtual void on_new_sheet(int group) = 0;
    };

    // The control that holds the panes; it and they outlive the list.
    explicit sheet_list(control* layout_control);
    ~sheet_list() override;

    // Borrowed. It is set before the first sheet comes.
    class handler* handler = nullptr;

    // Groups.

    // One group for each container. The tabs of those that go join the last that remains.
    void setup_groups(const std::vector<control*>& containers);
    void set_group_tabset_control(int group, tabset_control* strip);
    int num_groups() const { return int(groups.size()); }
    // The group that has, or last had, the focus.
    int selected_group() const;
    // Shows the group's front sheet, and gives it the focus. A group without sheets gets the focus itself. This and the
    // next two accept a group that does not exist.
    void focus_group(int group);
    tabset_control* get_group_tabset(int group) const;
    std::vector<sheet*> get_sheets_in_group(int group) const;

    // Questions. What does not exist is null, empty or -1.

    // The number of tabs; and those tabs, group by group.
    int size() const;
    std::vector<sheet*> get_sheets() const;
    std::vector<sheet*> get_transient_sheets() const;
    sheet* get_transient_sheet_in_group(int group) const;
    // The last used first.
    std::vector<sheet*> get_sheets_in_group_by_mru(int group) const;
    sheet* get_sheet_by_index(int group, int index) const;
    sheet* get_selected_sheet(bool preview_counts) const;
    sheet* get_selected_sheet_in_group(int group, bool preview_counts) const;
    // What the user asked for last: the sheet on display, or the preview that takes its place once it has been read.
    sheet* get_front_sheet_in_group(int group) const;
    sheet* get_sheet_for_view_control(const control* view_control) const;
    // The index of a preview is -1. False leaves both as they are.
    bool find_sheet(const sheet* wanted, int* group, int* index) const;
    int group_index_for_sheet(const sheet* wanted) const;
    // Whether a tab other than this sheet shows its document.
    bool has_other_tab(const sheet& member) const;
    const sheet_names& names() const { return names_; }

    // Changes. A group that does not exist stands for the focused one.

    // With the index -1 the sheet becomes the last tab or, with select, the one behind the current tab. A group that
    // shows nothing shows it even without select.
    void add_sheet_to_group(SP<sheet> added, int group, bool select, int index);
    // The sheet takes the place of the previous preview. It is shown and focused when it has been read, or when
    // somebody types for it.
    void add_transient_sheet_to_group(SP<sheet> added, int group);
    void promote_transient_sheet(sheet* preview);

    // Shows and focuses the sheet; update_stack puts it first in the order of use. A sheet that is in no group becomes
    // the preview of the given one.
    void select_sheet(sheet* wanted, int group, bool select, bool update_stack);
    void select_sheet(int group, int index);
    // While it is frozen, selecting a sheet does not change the order of use. The calls are counted.
    void freeze_stack(bool freeze);

    // A sheet that is selected takes the keys. While one of these lives with `keep` set, it leaves them to whoever has
    // them, such as a side bar that is being walked through; and so does a preview that has been read only later.
    class keep_focus
    {
    public:
        keep_focus(sheet_list& list, bool keep) : list(list), outer(std::exchange(list.keys_stay, keep)) {}
        ~keep_focus() { list.keys_stay = outer; }
        keep_focus(const keep_focus&) = delete;
        keep_focus& operator=(const keep_focus&) = delete;

    private:
        sheet_list& list;
        const bool outer;
    };

    // Tabs that move, come and go between begin_move_sheets and end_move_sheets do so in one change on the screen. A
    // move that names no tab or no group does nothing.
    void begin_move_sheets();
    void move_sheet(int from_group, int from_index, int to_group, int to_index, bool select);
    void end_move_sheets();

    // Neither asks about unsaved changes. remove_all_sheets calls on_pre_close for each, but not on_post_close.
    void remove_sheet(SP<sheet> removed, unsigned flags);
    void remove_all_sheets();

    // Calls on_sheet_changed if that is due. A pane that has gained the focus calls this.
    void report_selected_sheet();

    // The side bar.

    // The tree is borrowed, and null while it does not show these rows, which are its first.
    void set_tree(tree_control* tree);
    // The handler gets the row numbers of this source.
    table_control_handler* get_row_handler();
    void expand_groups();

private:
    friend class sheet_group;

    sheet_group* find_group(int index) const;
    sheet_group& group_or_selected(int index) const;
    sheet_group* group_of(const sheet* member) const;

    void select_in(sheet_group& group, sheet* wanted, bool update_stack);
    void show_preview_when_read(sheet_group& group);
    void promote(sheet_group& group, sheet* preview);
    void give_focus(sheet* shown);
    void leave_if_empty(int group);
    void select_row_of(sheet* selected);
    void on_member_changed(sheet_group& group, sheet* member);
    void did_write_file(const value& details) const;
    void report_change(sheet* cause);

    // What the handler was last told.
    struct report
    {
        bool operator==(const report&) const = default;

        uint32_t view_id = 0;
        std::string name;
        std::string disambiguator;
        std::string path;
        bool dirty = false;
    };

    control* const layout_control;
    sheet_names names_;
    std::vector<std::unique_ptr<sheet_group>> groups;
    const std::unique_ptr<open_files_section> open_files;
    report last_report;
    int freeze_count = 0;
    bool keys_stay = false;
    std::vector<SP<tabset_control>> strips_in_batch;
};
