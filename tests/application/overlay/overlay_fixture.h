// An editor window, and what its overlays show.
#pragma once

#include "application/overlay/filter_window.h"
#include "application/overlay/overlay_control.h"
#include "application/sheet/text_sheet.h"
#include "px/main_queue.h"
#include "tests/support/editor_fixture.h"
#include "ui/table/table_control.h"

// The first control of that class at or below the root, or null.
template <class Control>
Control* find_control(control* root)
{
    if (auto* found = dynamic_cast<Control*>(root))
        return found;
    for (const SP<control>& child : root->children())
        if (auto* found = find_control<Control>(child.get()))
            return found;
    return nullptr;
}

// The texts of the rows, with the selected one in [].
inline std::vector<std::string> rows_of(const filter_window& chooser)
{
    std::vector<std::string> rows;
    const filter_source& source = chooser.get_source();
    for (int row = 0, index; (index = source.entry_index_for_row(row)) >= 0; ++row)
    {
        const std::string text = source.get_entries()[size_t(index)].text.str();
        rows.push_back(index == chooser.selected_entry() ? '[' + text + ']' : text);
    }
    return rows;
}

class overlay_fixture : public editor_fixture
{
public:
    using editor_fixture::editor_fixture;

    // The one that is showing, or null.
    overlay_control* overlay() const { return find_control<overlay_control>(editor); }

    // Without the folder of the files.
    std::vector<std::string> rows() const
    {
        if (!overlay())
            throw std::runtime_error("no overlay is showing");
        std::vector<std::string> texts = rows_of(*overlay()->get_filter_window());
        for (std::string& text : texts)
            if (const size_t at = text.find(files.path() + '/'); at != std::string::npos)
                text.erase(at, files.path().size() + 1);
        return texts;
    }

    void keys(std::initializer_list<const char*> names)
    {
        for (const char* name : names)
            shown.key(name);
    }

    // Runs a command that opens a modal chooser, and the steps while that is open. They end it.
    void choose(const char* command, std::function<void(window& dialog, filter_window& chooser)> steps)
    {
        px_set_timeout(
            [&] {
                window* const dialog = window::get_windows().back();
                if (!run_until([&] { return px_has_input_focus(dialog->px_window()); }))
                    ADD_FAILURE() << "the chooser has no focus";
                steps(*dialog, *find_control<filter_window>(dialog->get_root_control()));
            },
            0);
        shown.run(command);
        ASSERT_TRUE(run_until([&] { return editor->has_input_focus(); }));
        finish_reading(*editor);
    }

    static void press(window& dialog, uint32_t key)
    {
        px_event_t event{ .type = px_event_type::key, .window = dialog.px_window(), .key = { true, key } };
        dialog.handle_event(&event);
    }

    bool text_has_focus() const { return editor->get_selected_sheet(true)->get_view_control()->has_input_focus(); }
};
