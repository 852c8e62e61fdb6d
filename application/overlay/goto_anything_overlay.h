#pragma once

#include "application/overlay/filter_window.h"
#include "application/overlay/kept_sheet.h"
#include "application/overlay/overlay_control.h"

#include <optional>

class goto_anything_file_handler;
class goto_list;

// Finds a file by a few of its letters or, behind ":", "@" or "#", a line, a symbol or a word of the document on
// display. What is highlighted is shown at once, and Escape brings back what was there before.
class goto_anything_overlay final : public overlay_control, private filter_window::handler
{
public:
    static constexpr char name[] = "goto_anything";

    // All are borrowed.
    goto_anything_overlay(goto_anything_file_handler* files, sheet_list* sheets, int group, filter_window_state* state,
                          settings_loader* loader);
    ~goto_anything_overlay() override;

    void show(const value& args) override;

private:
    struct place_kind;

    void on_highlighted(int index, const_substring text) override;
    void on_selected(int index, const_substring text) override;
    void on_cancelled() override;
    void on_hidden() override;

    void begin();
    void on_text(const std::string& text);
    void switch_to(const place_kind* wanted);
    void list_again();
    std::shared_ptr<goto_list> current_list() const { return places ? places : file_list; }

    goto_anything_file_handler* const files;
    sheet_list* const sheets;
    const int group;
    filter_window_state* const state;
    settings_loader* const loader;

    // These hold while the overlay is showing.
    std::optional<kept_sheet> kept;
    std::shared_ptr<goto_list> file_list; // shared with a call of theirs, in which a plugin may hide the overlay
    std::shared_ptr<goto_list> places;    // null while files are listed
    const place_kind* kind = nullptr;     // of those places
    bool has_rows = false;                // the current list has given the window its rows
    bool previewing = false;              // the user has typed or moved
};
