#include "application/plugins/window_panels.h"

#include "application/overlay/quick_panel_overlay.h"
#include "application/overlay/quick_panel_source.h"
#include "application/panel/input_panel.h"
#include "application/plugins/python_call.h"
#include "base/log.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr size_t row_arena_block_size = 65536;

struct quick_panel_rows
{
    // From a copy of the items, which no other code can change meanwhile.
    explicit quick_panel_rows(const bp::tuple& items) : count(size_t(bp::len(items)))
    {
        for (size_t row = 0; row < count; ++row)
        {
            const bp::object item = items[row];
            add(PyList_Check(item.ptr()) ? bp::tuple(item) : bp::make_tuple(item));
        }
    }

    void add(const bp::tuple& lines)
    {
        const size_t row = entries.size();
        const size_t num_lines = size_t(bp::len(lines));
        entries.push_back(make_filter_entry(num_lines ? utf8_of(lines[0]) : "", arena.get(), true));
        for (size_t line = 1; line < num_lines; ++line)
        {
            if (further_lines.size() < line)
                further_lines.emplace_back(count);
            further_lines[line - 1][row] = dupstr(utf8_of(lines[line]), arena.get());
        }
    }

    const size_t count;
    std::unique_ptr<memory_arena> arena = std::make_unique<memory_arena>(row_arena_block_size);
    std::vector<filter_entry> entries;
    quick_panel_source::line_table further_lines;
};

// Empty for a callback that is false.
template <class... Arguments>
std::function<void(Arguments...)> bind_callback(void (*call)(SP<PythonRef>, Arguments...), const bp::object& callback)
{
    if (!callback)
        return nullptr;
    return std::bind_front(call, make_sp<PythonRef>(callback));
}

} // namespace

void show_quick_panel(edit_window& window, const bp::list& items, const bp::object& on_select, unsigned flags,
                      int selected_index)
{
    quick_panel_rows rows{ bp::tuple(items) };
    if (rows.count == 0)
    {
        if (on_select)
            on_select(-1);
        return;
    }

    // The choice is made inside the panel's handling of a key or a click, where no other panel could be shown.
    std::function<void(int)> on_done = bind_callback(callpy1int, on_select);
    if (on_done)
        on_done = std::bind_front(defer_call1int, on_done);

    auto* const panel = static_cast<quick_panel_overlay*>(window.lookup_overlay(quick_panel_overlay::name));
    if (!panel || panel->parent())
    {
        log_helper() << "Quick panel unavailable";
        return;
    }

    const bool single_line = rows.further_lines.empty();
    const bool monospace = flags & MONOSPACE_FONT;
    auto source = std::make_unique<quick_panel_source>(rows.entries, std::move(rows.arena), quick_panel_overlay::name,
                                                       std::move(rows.further_lines), monospace);
    panel->init(nullptr, std::move(source), nullptr, window.services().loader, selected_index, single_line, monospace,
                std::move(on_done));
    window.show_overlay(panel, {});
}

SP<TextBufferView> show_input_panel(edit_window& window, const wide_text& caption, const wide_text& initial_text,
                                    const bp::object& on_done, const bp::object& on_change, const bp::object& on_cancel)
{
    auto done = bind_callback(callpy1str, on_done);
    auto change = bind_callback(callpy1str, on_change);
    auto cancel = bind_callback(callpy0, on_cancel);
    auto* const panel = static_cast<input_panel*>(window.lookup_panel("input"));
    if (!panel)
        return nullptr;
    SP<TextBufferView> view =
        panel->setup(caption, initial_text, std::move(done), std::move(change), std::move(cancel));
    window.show_panel(panel, {});
    return view;
}
