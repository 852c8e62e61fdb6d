#pragma once

#include "application/sheet/sheet_rows.h"
#include "ui/table/group_table_data_source.h"
#include "ui/table/tabset_control.h"

// The sheets of one pane. It keeps the pane's container, its strip and its rows in the side bar in step with them. The
// focus and the events are left to the list.
class sheet_group
{
public:
    sheet_group(sheet_list& list, int number, SP<control> container);
    ~sheet_group();

    void set_strip(tabset_control* next);
    tabset_control* get_strip() const { return strip.get(); }
    // The heading, and the tabs below it.
    group_table_data_source& get_side_bar_rows() { return headed_rows; }

    int size() const { return int(tabs.size()); }
    // These two answer null and -1 for what is no tab.
    sheet* tab_at(int index) const { return index >= 0 && index < size() ? tabs[index].get() : nullptr; }
    int index_of(const sheet* tab) const;
    std::vector<sheet*> get_tabs() const;
    const std::vector<sheet*>& get_order_of_use() const { return order_of_use; }
    sheet* get_preview() const { return preview.get(); }
    bool contains(const sheet* s) const { return s && (preview == s || index_of(s) >= 0); }
    // The sheet on display. While a preview is being read, that may be the previous one, which is no member any more.
    sheet* get_shown() const { return shown.get(); }

    // The sheet may be the preview, or on display already.
    void insert_tab(SP<sheet> added, int index);
    void move_tab(int from, int to);
    void set_preview(SP<sheet> next);
    // Puts a member on display, or nothing for null. Removes any other preview.
    void show(SP<sheet> next);
    void mark_used(sheet* tab);
    // Removes the member. If it was on display, the last used tab or the left neighbour takes its place.
    void take_out(const SP<sheet>& member, bool show_last_used);
    // Removes all sheets, and answers those that were tabs.
    std::vector<SP<sheet>> take_all();

    sheet_list& list;
    const int number;
    const SP<control> container;
    bool preview_keeps_focus = false; // whether a sheet_list::keep_focus said so when it was asked for

private:
    void watch(sheet* member);
    void let_go(const SP<sheet>& former);
    void report_insertion(int index, bool animate);
    void report_erasure(int index, int count, bool animate);
    void select_shown_tab();

    std::vector<SP<sheet>> tabs;
    std::vector<sheet*> order_of_use;
    SP<sheet> preview;
    SP<sheet> shown;
    std::map<const sheet*, observer> watchers; // of all three

    SP<tabset_control> strip;
    tab_rows strip_rows{ *this };
    sheet_rows side_bar_rows{ *this };
    group_table_data_source headed_rows{ &side_bar_rows };
};
