#include "application/window/find_in_files_panel.h"

#include "application/find/file_search.h"
#include "application/find/find_field.h"
#include "application/find/find_state.h"
#include "application/window/edit_window.h"
#include "application/window/file_replacer.h"
#include "application/window/open_places.h"
#include "application/window/results_tab.h"
#include "application/window/tab_menus.h"
#include "base/unicode.h"
#include "px/dialogs.h"
#include "ui/model/command.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/virtual_directory.h"
#include "ui/window/menu_file.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/buffer_options.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"
#include "zuradev/ui/text/token/text_search.h"

namespace
{

void apply_preferences(const settings& preferences, search_spec* spec)
{
    using patterns = std::vector<parsed_pattern>;
    spec->scope.excluded_folders = setting_or<patterns>(preferences, "folder_exclude_patterns");
    for (const char* key : { "file_exclude_patterns", "binary_file_patterns" })
        std::ranges::copy(setting_or<patterns>(preferences, key), std::back_inserter(spec->scope.excluded_files));

    BufferOptions options;
    options.apply(preferences);
    if (options.fallbackEncoding != FileEncoding::Undefined)
        spec->fallback_encoding = options.fallbackEncoding;
}

// Replacing asks first, so that a key may start it.
class replace_in_files_command final : public command
{
public:
    static constexpr char command_name[] = "replace_in_files";

    explicit replace_in_files_command(find_in_files_panel* panel) : panel(panel) {}
    const char* name() const override { return command_name; }
    void run(const value&) override { panel->replace(); }

private:
    find_in_files_panel* const panel;
};

std::string to_utf8(const std::wstring& text)
{
    return convert_wstring_to_utf8_replacing(text.data(), text.size());
}

} // namespace

find_in_files_panel::find_in_files_panel(edit_window* owner, find_state* state, settings_loader* loader)
    : search_panel(state, loader, matching_options | replacing_options), owner(owner),
      location_history(std::make_shared<history_list>(history_list::keep_text | history_list::allow_empty))
{}

find_in_files_panel::~find_in_files_panel()
{
    cancel_search();
}

std::vector<search_panel::row> find_in_files_panel::create_rows()
{
    places_field = new find_field(&places, location_history, loader);
    places_field->hint_text = L"Open files and folders";
    const auto run_find = [this] { find(); };
    return {
        { "Find:", create_find_field(), { { "Find", nullptr, run_find } }, run_find },
        { "Where:",
          places_field,
          { { "Add Folder", nullptr, [this] { add_directory(); } },
            { "...", nullptr, [this] { show_places_menu(); } } },
          run_find },
        { "Replace:",
          create_replace_field(),
          { { "Replace", replace_in_files_command::command_name, [this] { replace(); }, true } },
          run_find },
    };
}

void find_in_files_panel::create_commands(command_list* commands)
{
    commands->push_back(std::make_unique<replace_in_files_command>(this));
}

// The places.

void find_in_files_panel::add_directory()
{
    const SP<control> keep = hold();
    std::vector<std::string> folders;
    if (!px_show_select_folder_dialog(get_px_window(), get_virtual_current_directory(), true, &folders) ||
        !get_window())
        return;
    places_field->acquire_input_focus();
    for (const std::string& folder : folders)
        insertSnippet(places_field->view, 0, L"${PARAM1}, ", std::vector{ fromUtf8(folder) });
}

void find_in_files_panel::show_places_menu()
{
    places_field->acquire_input_focus();
    value items;
    if (!load_value_for_menu("Find in Files.corvane-menu", owner->services().packages, &items))
        return;
    const rect field = places_field->clipped_window_space_bounds();
    show_popup_menu(get_px_window(), { field.x2, field.y2 }, items);
}

bool find_in_files_panel::write_session(value_map* session)
{
    set_child(*session, "location_history", *location_history);
    return search_panel::write_session(session);
}

void find_in_files_panel::read_session(const value_map& session)
{
    search_panel::read_session(session);
    get_child(session, "location_history", location_history.get());
}

// Searching.

void find_in_files_panel::find()
{
    start_search(nullptr);
}

void find_in_files_panel::replace()
{
    state->commit_replace_string();
    start_search([window = owner->get_reference(),
                  change = replacement{ state->find_string.get(), state->replace_string.get(), state->flags() }](
                     const search_outcome& found) {
        if (window->window)
            window->window->replacer().start(found, change);
    });
}

std::optional<search_spec> find_in_files_panel::create_search_spec() const
try
{
    search_spec spec{ state->find_string.get(),
                      std::make_unique<file_pattern>(state->find_string.get(), state->flags()) };
    spec.scope.places = search_places::parse(to_utf8(places.get()), get_virtual_current_directory());
    apply_preferences(*owner->services().preferences, &spec);
    add_open_places(*owner, &spec);
    return spec;
}
catch (const RegexError& error)
{
    NotificationManager::instance()->statusMessage(error.what());
    return std::nullopt;
}

void find_in_files_panel::start_search(std::function<void(search_outcome)> on_done)
{
    if (state->find_string.get().empty() || !owner->replacer().may_be_stopped() || !owner->get_window())
        return;
    state->commit_find_string();
    location_history->commit_entry(to_utf8(places.get()));
    std::optional<search_spec> spec = create_search_spec();
    if (!spec)
        return;

    cancel_search();
    const SP<text_sheet> tab = show_empty_results_tab(*owner);
    const auto on_text = [tab](std::wstring_view text) { append_results(*tab, text); };
    search = file_search::start(std::move(*spec), { on_text, std::move(on_done) });
    if (search.expired())
        NotificationManager::instance()->statusMessage("Unable to start the search");
    tab->add_on_close([started = search] {
        if (const std::shared_ptr<file_search> running = started.lock())
            running->cancel();
    });
}

void find_in_files_panel::cancel_search()
{
    if (const std::shared_ptr<file_search> running = search.lock())
        running->cancel();
}
