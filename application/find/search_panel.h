#pragma once

#include "application/panel/dialog_panel_control.h"

#include <functional>

class find_field;
class find_state;
class grid_container;
class settings_loader;

// What the find panels have in common: the buttons of their options, and beside them rows of a caption, a field and
// buttons. All of that is made when the panel is first needed, so that a window opens sooner.
//
// Key bindings ask for any of them by the condition "control" with the operand "search_panel".
class search_panel : public dialog_panel_control
{
public:
    ~search_panel() override;

    // Gives the first field the focus.
    void show(sheet* shown, const value& args) override;
    bool will_handle_show_again(const value&) override { return true; }
    bool show_again(const value& args) override;

    bool pre_handle_event(const px_event_t* event) override;

protected:
    // Each field has one line, however long its text is.
    double natural_height() override { return calculate_size().min.y; }

    enum option_group : unsigned
    {
        matching_options = 1,
        document_options = 2,
        replacing_options = 4,
    };

    struct button
    {
        const char* caption;
        const char* command; // whose key the tool tip names; may be null
        std::function<void()> run;
        bool takes_keys = false; // Tab reaches it, and Enter presses it
    };

    struct row
    {
        const char* caption;
        SP<find_field> field;
        std::vector<button> buttons;
        std::function<void()> on_enter;
    };

    // State and loader are borrowed. The options are bits of option_group.
    search_panel(find_state* state, settings_loader* loader, unsigned options);

    virtual std::vector<row> create_rows() = 0;

    SP<find_field> create_find_field() const;
    SP<find_field> create_replace_field() const;
    void close();

    find_state* const state;
    settings_loader* const loader;

private:
    void create_controls();
    SP<control> create_option_buttons() const;
    void add_row(grid_container& grid, int index) const;
    std::vector<row>::const_iterator focused_row() const;

    const unsigned options;
    std::vector<row> rows;
};
