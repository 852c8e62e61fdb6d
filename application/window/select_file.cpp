#include "application/window/select_file.h"

#include "application/overlay/kept_sheet.h"
#include "application/overlay/show_filter_window.h"
#include "application/sheet/text_sheet.h"
#include "application/window/edit_window.h"
#include "ui/model/history_list.h"

namespace
{

constexpr size_t arena_block_size = 64 * 1024;

// An index counts the tabs, then the paths. These are copies: folders and history change while the list is open.
class select_file_handler final : public filter_window::handler
{
public:
    explicit select_file_handler(edit_window& owner) : owner(owner) {}

    void on_highlighted(int index, const_substring) override { select(index, TRANSIENT); }
    void on_selected(int index, const_substring) override { select(index, 0); }

    // The entry of the tab, or of its file in a folder; -1 when there is none.
    int index_of(const sheet* wanted) const
    {
        if (const auto tab = std::ranges::find(tabs, wanted, &SP<sheet>::get); tab != tabs.end())
            return int(tab - tabs.begin());
        const auto path = wanted ? std::ranges::find(paths, wanted->get_file_path()) : paths.end();
        return path == paths.end() ? -1 : int(tabs.size()) + int(path - paths.begin());
    }

    std::vector<SP<sheet>> tabs;
    std::vector<std::string> paths; // of the folders, then of the history

private:
    void select(int index, unsigned flags)
    {
        if (index < 0)
            return;
        if (size_t(index) >= tabs.size())
            owner.open_file(paths[size_t(index) - tabs.size()], FileEncoding::Undefined, -1, flags);
        else if (tabs[size_t(index)]->list == &owner.sheets())
            owner.select_sheet(tabs[size_t(index)].get());
    }

    edit_window& owner;
};

// Fills the handler, and answers the entries in its order. A tab whose file lies in a folder is listed there.
std::vector<filter_entry> list_entries(edit_window& owner, const std::vector<const catalogue::file*>& folder_files,
                                       select_file_handler* handler, memory_arena* arena)
{
    string_buffer buffer;
    for (const catalogue::file* file : folder_files)
        handler->paths.push_back(file->full_path(&buffer).str());

    std::vector<filter_entry> entries;
    for (sheet* tab : owner.get_sheets())
    {
        const std::string path = tab->get_file_path();
        if (std::ranges::find(handler->paths, path) != handler->paths.end())
            continue;
        handler->tabs.push_back(tab);
        entries.push_back(make_filter_entry(path.empty() ? tab->get_name() : path, arena, true));
    }

    build_entries_from_catalogue_files(folder_files, &entries, arena);

    for (const std::string& path : owner.file_history())
    {
        handler->paths.push_back(path);
        entries.push_back(make_filter_entry(path, arena, true));
    }
    return entries;
}

} // namespace

void run_select_file(edit_window& owner, const std::vector<const catalogue::file*>& folder_files,
                     filter_window_state* state)
{
    const SP<edit_window> keep = &owner;
    kept_sheet before(&owner.sheets(), owner.selected_group());

    select_file_handler handler(owner);
    auto arena = std::make_unique<memory_arena>(arena_block_size);
    std::vector<filter_entry> entries = list_entries(owner, folder_files, &handler, arena.get());

    owner.sheets().freeze_stack(true);
    const int chosen = show_filter_window(owner.get_window(), owner.services().loader, &handler, state,
                                          handler.index_of(before.get()), "Open File", &entries, std::move(arena));
    // While the order of use is still frozen, so that the last preview does not count as used.
    if (chosen < 0 && owner.get_window())
    {
        // Another window may have them.
        const sheet_list::keep_focus keys_stay(owner.sheets(), true);
        before.bring_back();
    }
    owner.sheets().freeze_stack(false);
}
