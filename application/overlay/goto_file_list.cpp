#include "application/overlay/filter_window.h"
#include "application/overlay/goto_anything_file_handler.h"
#include "application/overlay/goto_list.h"

namespace
{

constexpr size_t arena_block_size = 256 * 1024;

// The files are listed once, when they are first wanted: coming back from another list must be as quick as any key.
class file_list final : public goto_list
{
public:
    explicit file_list(goto_anything_file_handler* handler) : handler(handler) {}

    std::unique_ptr<filter_source> make_rows(const_substring) override
    {
        if (std::exchange(listed, true))
            return std::move(rows_set_aside);

        handler->extract_files(&files, &texts);
        auto arena = std::make_unique<memory_arena>(arena_block_size);
        std::vector<filter_entry> entries;
        entries.reserve(files.size());
        for (const auto& file : files)
            entries.push_back(make_filter_entry(file.display, arena.get(), true));
        return std::make_unique<filter_source>(entries, std::move(arena), quick_panel_class);
    }

    void leave(std::unique_ptr<filter_source> rows) override { rows_set_aside = std::move(rows); }

    void highlight(int index) override
    {
        if (index >= 0)
            select(files[size_t(index)], true);
    }

    void choose(int index) override { select(files[size_t(index)], false); }

private:
    // A tab may have been closed since it was listed.
    void select(const goto_anything_file_handler::file_entry& file, bool preview)
    {
        if (file.open_sheet && file.open_sheet->list)
            handler->select_file(file.open_sheet.get());
        else if (!file.path.empty())
            handler->select_file(file.path, preview);
    }

    goto_anything_file_handler* const handler;
    bool listed = false;
    memory_arena texts{ arena_block_size };
    std::vector<goto_anything_file_handler::file_entry> files;
    std::unique_ptr<filter_source> rows_set_aside;
};

} // namespace

std::unique_ptr<goto_list> make_file_list(goto_anything_file_handler* handler)
{
    return std::make_unique<file_list>(handler);
}
