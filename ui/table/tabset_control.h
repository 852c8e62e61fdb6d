#pragma once

#include "ui/table/tab_control.h"
#include "ui/table/table_data_source.h"
#include "ui/widgets/drag_operation.h"

class drag_data_source;

enum select_tab_flag : unsigned
{
    select_tab_no_notify = 0x10,
    select_tab_always_notify = 0x20, // also when the tab is selected already
};

// A strip with a tab for each row of a source. Tabs share its width, and when they are too many it shows those around
// the selected one. They can be dragged within it, to another strip, or out into the open. During a drag its indexes
// leave out the dragged tab and count the one that stands in for it.
class tabset_control : public themed_control, public table_data_source::subscriber, private drag_source
{
public:
    // It may change the rows from within a call, and delete the source or the strip.
    class handler
    {
    public:
        virtual ~handler() = default;

        // The index is -1 when no tab is selected.
        virtual void on_tab_selected(int index) = 0;
        // The user wants to close the tab. It stays until its row goes.
        virtual void on_tab_close(int index) = 0;
        virtual void on_tab_menu(point position, int index) = 0;
        // The source has been asked to erase the row. The point is the tab's top left corner on the screen.
        virtual void on_tab_air_dropped(point position, drag_data* payload) = 0;
        virtual void on_new_tab() = 0;
    };

    // The source is borrowed, and may be null.
    explicit tabset_control(table_data_source* source);
    ~tabset_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Replaces all tabs.
    void set_source(table_data_source* source);
    // Borrowed; may be null.
    void set_handler(handler* h) { handler_ = h; }
    bool animate_updates = true;

    int get_num_tabs() const { return int(tabs.size()); }
    // The tab at an index, or null, and the index of a tab, or -1. A new row gets its tab when the batch ends.
    tab_control* get_tab(int index) const;
    int row_for_tab_control(const tab_control* tab) const;

    // An index that has no tab selects none.
    void select_tab(int index, unsigned flags);
    void select_tab(tab_control* tab, unsigned flags);
    int get_selected_tab() const { return selected_tab; }

    // What the user does to a tab. p is in window coordinates.
    void close_tab(tab_control* tab);
    void show_menu(point p, tab_control* tab);
    void initiate_drag(tab_control* tab, point p);

    // Where a tab stands among `count` tabs, and which of these starts nearest to the point, or -1 when there are none.
    rect calculate_tab_bounds(int index, int count);
    int calculate_closest_tab(point p, int count);

    // What the theme sets.
    void set_tab_width(double width) { set_metric(&tab_width, width); }
    double get_tab_width() const { return tab_width; }
    void set_tab_min_width(double width) { set_metric(&tab_min_width, width); }
    double get_tab_min_width() const { return tab_min_width; }
    void set_tab_height(double height);
    double get_tab_height() const { return tab_height; }
    void set_tab_overlap(double overlap) { set_metric(&tab_overlap, overlap); }
    double get_tab_overlap() const { return tab_overlap; }
    void set_mouse_wheel_switch(bool on) { mouse_wheel_switch = on; }
    bool get_mouse_wheel_switch() const { return mouse_wheel_switch; }

    // For the source, and for an owner that makes many changes at once.
    void begin_update() override;
    void end_update() override;
    void rows_inserted(int first, int count, bool animate) override;
    void rows_erased(int first, int count, bool animate) override;
    void rows_updated(int first, int count) override;

    // The tabs' height and the margin.
    control_size calculate_size() override;
    void on_child_size_dirty(control*) override { mark_layout_dirty(); }
    void on_layout() override;
    bool handle_event(const px_event_t* event) override;
    bool drag_enter(point p, drag_operation* operation) override;
    bool drag_update(point p, drag_operation* operation) override;
    bool drag_exit(drag_operation* operation) override;
    bool drag_accept(point p, drag_operation* operation) override;

protected:
    virtual SP<tab_control> create_tab_control(SP<control> content) { return new tab_control(std::move(content)); }
    virtual void on_tab_selected(int /*index*/) {}
    // Called when a tab has been made.
    virtual void on_tab_updated(int /*index*/) {}

private:
    struct tab_entry
    {
        SP<tab_control> tab;
        bool appear = false;      // it is to come in with an animation
        bool placed = false;      // it has a place to slide away from
        bool placeholder = false; // it shows the preview of a drag
    };

    void set_metric(double* metric, double wanted);
    bool is_animation_on() const;
    void sink(tab_control* tab);
    void reload_tabs();
    void refresh_tabs();
    void update_tab(int index, SP<control> content);
    void show_selection();
    void rearrange();
    void calculate_widths(int count);
    void scroll_to_selection();
    bool is_in_room(const rect& place) const;
    void calculate_positions(bool animate);

    void drag_accepted() override;
    void drag_cancelled() override;
    void drag_air_dropped(point p, drag_data* payload) override;
    bool has_dragged_item() const override;
    table_data_source& real_source() const;
    void start_drag_rows(int erased_row);
    int finish_drag();
    int drop_index() const;
    void change_source_unheard(const std::function<void()>& change);

    handler* handler_ = nullptr;
    std::vector<tab_entry> tabs;
    int selected_tab = -1;
    std::vector<int> edges; // from 0 on, the sums of the widths; calculated again when there is not one more than tabs
    double scrolled = 0;    // how far the tabs stand to the left, when there is no room for all

    int update_depth = 0;
    double update_time = 0;
    bool tabs_dirty = false;
    bool batch_animated = false;

    std::unique_ptr<drag_data_source> drag_rows; // between the strip and its source, during a drag from or over it
    SP<tab_control> saved_selection;             // while a drag is over the strip
    bool ignoring_source = false;

    // By a single click, if no tab has gone since. A double click that has closed the last tab ends there too.
    bool clicked_beside_tabs = false;

    double tab_width = 180;
    double tab_min_width = 40;
    double tab_height = 28;
    double tab_overlap = 10;
    bool mouse_wheel_switch = false;
};
