#pragma once

#include "ui/control/control.h"
#include "ui/table/filter_source.h"
#include "ui/table/table_control_handler.h"

#include <functional>

struct filter_window_state;
class scroll_area_control;
class settings_loader;
class table_control;
class zuradev_widget_control;

// The name to give a list's source: the theme classes of the list and of its labels begin with it.
constexpr char quick_panel_class[] = "quick_panel";
// The theme classes of rows with several lines, and with one.
constexpr char tall_row_class[] = "quick_panel_row";
constexpr char compact_row_class[] = "mini_quick_panel_row";

// A field of one line above a list that narrows as the user types. It is the inside of every overlay and chooser, and
// serves for one choice.
class filter_window final : public control, private table_control_handler
{
public:
    // The functions get an entry's index in the source, and its text.
    class handler
    {
    public:
        virtual ~handler() = default;

        // Called after typing and moving; the index is -1 when nothing matches.
        virtual void on_highlighted(int /*index*/, const_substring /*text*/) {}
        virtual void on_selected(int /*index*/, const_substring /*text*/) {}
        virtual void on_cancelled() {}
    };

    // Listener and state are borrowed, and may be null. The entry `selected` is preselected; with -1 none is.
    filter_window(std::unique_ptr<filter_source> source, handler* listener, filter_window_state* state,
                  settings_loader* loader, const char* row_class, int selected);
    ~filter_window() override;

    // Makes the list anew, and hands back the source that it had.
    std::unique_ptr<filter_source> set_source(std::unique_ptr<filter_source> rows, const char* row_class);
    const filter_source& get_source() const { return *source; }

    // Filters as if the text were typed, but does not call on_highlighted.
    void set_text(const_substring text);
    std::string get_text() const;

    // Shows the entries that fit, and selects the likeliest.
    void filter_by(const_substring filter);

    // Filters again, as if the text in the field had just been typed.
    void refresh();

    // The index of the entry in the selected row, or -1.
    int selected_entry() const;

    void focus_field();

    // Makes the field dark, whatever the colour scheme is. For a filter_window in a window of its own.
    void use_dark_field();

    // The greatest height up to the limit at which the list ends with a whole row.
    double height_for_whole_rows(double limit) const;

    // Ends the choice, as picking an entry and Escape do: from now on nothing is called or recorded.
    void end();

    // Called after the listener, with the index that was chosen, or -1 for Escape. It may remove the window.
    std::function<void(int)> on_done;

    // When set, it is called with every text in the field, and has to call filter_by itself.
    std::function<void(const std::string& text)> on_text;

    // control
    control_size calculate_size() override;
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
    bool pre_handle_event(const px_event_t* event) override;

private:
    bool on_row_clicked(int row, const px_mouse_button_event_t* event) override;

    void apply_text();
    void select_row(int row);
    bool move_selection(uint32_t key);
    void report_highlight();
    void choose(int row);
    void finish(int index);
    std::string entry_text(int index) const;

    handler* listener;
    filter_window_state* state;
    bool ended = false;
    bool setting_text = false;
    bool reveal_selection = false; // at the next layout, when the list has its new height

    std::unique_ptr<filter_source> source;
    const SP<zuradev_widget_control> field;
    const SP<control> field_frame;
    SP<table_control> list;
    SP<scroll_area_control> list_area;
};
