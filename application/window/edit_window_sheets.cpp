#include "application/pane/group_area.h"
#include "application/sheet/disk_check.h"
#include "application/sheet/text_sheet.h"
#include "application/window/edit_window.h"
#include "application/window/sheet_paths.h"
#include "application/window/window_display.h"
#include "application/window/window_folders.h"
#include "px/file_system.h"
#include "ui/window/window.h"

namespace
{

constexpr int stat_priority = 0;

// From the top of a dragged tab to the text below it.
constexpr double dragged_tab_height = 28;

class open_file_or_folder_callback final : public stat_file_callback
{
public:
    open_file_or_folder_callback(SP<edit_window::reference> target, unsigned flags)
        : target(std::move(target)), flags(flags)
    {}

    void async_stat_file(const_substring, bool, const file_info&) override {}

    void main_stat_file(const_substring path, bool found, const file_info& info) override
    {
        const SP<edit_window> w = target->window;
        if (w && found && info.is_directory())
            w->folders().add_folder(path, flags & EXPAND_FOLDER);
        else if (w && !(flags & FOLDERS_ONLY))
            w->open_file(path, FileEncoding::Undefined, -1, flags);
    }

private:
    const SP<edit_window::reference> target;
    const unsigned flags;
};

SP<text_sheet> make_untitled(edit_window& w, const_substring syntax)
{
    SP<text_sheet> made = w.create_text_sheet();
    made->new_file(syntax.empty() ? plain_text_syntax : syntax);
    return made;
}

void show_in_group(sheet_list& sheets, const SP<sheet>& added, int group, unsigned flags)
{
    if (flags & TRANSIENT)
        sheets.add_transient_sheet_to_group(added, group);
    else
        sheets.add_sheet_to_group(added, group, true, -1);
}

} // namespace

SP<text_sheet> edit_window::create_text_sheet()
{
    const window_services& lent = services();
    auto made = make_sp<text_sheet>(lent.file_system, lent.packages, lent.loader);
    adopt(*made);
    return made;
}

void edit_window::adopt(text_sheet& member)
{
    member.set_window_state(&auto_complete_state(), project_settings(), display().mode_settings());
    member.show_minimap(display().current_settings().show_minimap);
}

SP<text_sheet> edit_window::open_file(const_substring path, FileEncoding encoding, int group, unsigned flags)
{
    if (group < 0 || group >= num_groups())
        group = selected_group();
    const path_with_position place =
        flags & ENCODED_POSITION ? split_encoded_position(path) : path_with_position{ path };
    const std::string name = normalise_sheet_path(place.path);

    SP<text_sheet> shown = as_text_sheet(find_view_by_file_name(sheets(), name, group));
    if (!shown)
    {
        shown = create_text_sheet();
        shown->open_file(name, encoding);
        show_in_group(sheets(), shown, group, flags);
    }
    else if ((flags & FORCE_GROUP) && sheets().group_index_for_sheet(shown.get()) != group)
    {
        shown = as_text_sheet(shown->clone().get());
        show_in_group(sheets(), shown, group, flags);
    }
    else
    {
        select_sheet(shown.get());
        if (!(flags & TRANSIENT))
            sheets().promote_transient_sheet(shown.get());
    }

    // Whoever opens it means the file as it is now.
    shown->disk().catch_up();
    if (place.row >= 0)
        shown->set_row_col(place.row, place.column);
    return shown;
}

void edit_window::open_file_or_folder(const_substring path, unsigned flags)
{
    services().file_system->stat_file(path, std::make_unique<open_file_or_folder_callback>(get_reference(), flags),
                                      stat_priority);
}

text_sheet* edit_window::find_open_file(const_substring path) const
{
    return as_text_sheet(find_view_by_file_name(sheets(), normalise_sheet_path(path), -1));
}

SP<text_sheet> edit_window::new_file(const_substring syntax)
{
    SP<text_sheet> made = make_untitled(*this, syntax);
    sheets().add_sheet_to_group(made, selected_group(), true, -1);
    return made;
}

SP<text_sheet> edit_window::new_transient_file(const_substring syntax)
{
    SP<text_sheet> made = make_untitled(*this, syntax);
    sheets().add_transient_sheet_to_group(made, selected_group());
    return made;
}

SP<sheet> edit_window::clone_file()
{
    const SP<sheet> original = get_selected_sheet(false);
    if (!original)
        return nullptr;
    SP<sheet> clone = original->clone();
    sheets().add_sheet_to_group(clone, selected_group(), true, -1);
    return clone;
}

void edit_window::on_new_sheet(int group)
{
    focus_group(group);
    const SP<text_sheet> made = make_untitled(*this, "");
    sheets().add_sheet_to_group(made, group, true, int(get_sheets_in_group(group).size()));
}

void edit_window::move_sheet_to_group(int group)
{
    const SP<sheet> moved = get_selected_sheet(true);
    if (!moved || group < 0 || group >= num_groups() || group == selected_group())
        return;
    sheets().remove_sheet(moved, remove_sheet_show_last_used);
    sheets().add_sheet_to_group(moved, group, true, -1);
}

void edit_window::move_sheet(sheet* moved, int group, int index)
{
    groups().move_sheet(moved, group, index);
}

void edit_window::on_sheet_dropped(sheet* dropped)
{
    adopt(*as_text_sheet(dropped));
}

bool edit_window::on_sheet_air_dropped(point on_screen, sheet* dropped)
{
    window* const made = services().windows->new_window(0, "");
    edit_window* const target = of(made);
    if (!target)
        return false;
    target->on_sheet_dropped(dropped);
    target->sheets().add_sheet_to_group(dropped, 0, true, -1);

    // The tab comes to lie where it was let go.
    target->update_layout();
    const rect text = dropped->get_view_control()->clipped_window_space_bounds();
    px_set_window_position(made->px_window(), on_screen - point{ text.x1, text.y1 - dragged_tab_height }, false);
    px_show_window(made->px_window());
    return true;
}
