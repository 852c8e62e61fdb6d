#pragma once

#include "ui/table/tabset_control.h"

#include <map>

class overlay_control;
class pane_tabset_control;
class sheet;
class sheet_list;

// One group on the screen: its tab strip, below that the container of its sheet on display, and over that at most one
// of its overlays.
class pane_container_control final : public themed_control, private tabset_control::handler
{
public:
    // What a pane asks of its window.
    class host
    {
    public:
        virtual void close_by_index(int group, int index) = 0;
        virtual void open_file_or_folder(const_substring path, unsigned flags) = 0;
        // Null for a name that it does not know.
        virtual SP<overlay_control> create_overlay(const_substring name, int group) = 0;

    protected:
        ~host() = default;
    };

    // Both are borrowed, and may go first once no more events come.
    pane_container_control(host* owner, sheet_list* sheets, int group);
    ~pane_container_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The pane that the control lies in, or null.
    static pane_container_control* around(const control* inner);

    void show_tabset(bool show);
    tabset_control* get_tabset() const;
    // The container of the sheet on display. It has the focus itself while the group has no sheets.
    control* get_sheet_container() const { return container.get(); }

    // Brings the sheet's tab up to date.
    void on_sheet_changed(sheet* shown);

    // Each overlay is made when it is first asked for. Showing one hides any other.
    overlay_control* lookup_overlay(const_substring name);
    void show_overlay(overlay_control* overlay, const value& args);
    void hide_overlay();

    // The grid calls this, with the cell in its own coordinates. While an overlay is shown, the pane stands in front of
    // the others and takes the whole height, since the overlay may need more than the cell. All else stays in the cell.
    void place(rect cell, double whole_height);
    const rect& get_cell() const { return cell; }

    bool hit_test(point local) override;
    bool covers_siblings() override { return true; } // by its overlay
    void draw(px_render_context* context, rect area) override;
    void on_layout() override;
    void on_children_changed() override;
    void on_child_size_dirty(control*) override { mark_layout_dirty(); }
    void input_focus_gained() override;
    bool pre_handle_message(ui_message message) override;
    bool handle_event(const px_event_t* event) override;

private:
    // The cell, in the pane's own coordinates.
    rect own_area() const;
    bool is_on_overlay(point local) const;
    void overlay_came_or_went();

    void on_tab_selected(int index) override;
    void on_tab_close(int index) override;
    void on_tab_menu(point position, int index) override;
    void on_tab_air_dropped(point position, drag_data* payload) override;
    void on_new_tab() override;

    host* const owner;
    sheet_list* const sheets;
    const int group;
    rect cell;
    const SP<pane_tabset_control> strip;
    const SP<control> container;
    std::map<std::string, SP<overlay_control>> overlays;
    SP<overlay_control> shown_overlay;
    SP<control> keys_before; // who had them when it came, unless that was the pane itself
};
