#pragma once

#include "application/find/search_panel.h"
#include "ui/model/observable.h"

#include <optional>

class edit_window;
class file_search;
class history_list;
struct search_outcome;
struct search_spec;

// The panel that searches many files, and shows what it finds in a tab. A search goes on while it is hidden.
class find_in_files_panel final : public search_panel
{
public:
    // All are borrowed.
    find_in_files_panel(edit_window* owner, find_state* state, settings_loader* loader);
    ~find_in_files_panel() override;

    // Both begin a search, and end the one before it.
    void find();
    void replace(); // searches first, and then asks

    // Asks for folders, and adds them to the places.
    void add_directory();

    void create_commands(command_list* commands) override;
    void sheet_changed(sheet*) override {}
    void hide() override {}
    bool write_session(value_map* session) override;
    void read_session(const value_map& session) override;

private:
    std::vector<row> create_rows() override;
    void show_places_menu();

    // Nothing for a pattern that does not compile; the status bar then says why.
    std::optional<search_spec> create_search_spec() const;
    void start_search(std::function<void(search_outcome)> on_done);
    void cancel_search();

    edit_window* const owner;
    observable<std::wstring> places;
    const std::shared_ptr<history_list> location_history;
    SP<find_field> places_field;
    std::weak_ptr<file_search> search;
};
