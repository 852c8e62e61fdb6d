#include "application/pane/group_area.h"
#include "application/project/project_file.h"
#include "application/window/document_session.h"
#include "application/window/edit_window.h"
#include "application/window/panel_host.h"
#include "application/window/side_bar.h"
#include "application/window/window_builds.h"
#include "application/window/window_display.h"
#include "application/window/window_find.h"
#include "application/window/window_folders.h"
#include "application/window/window_overlays.h"
#include "application/window/window_project.h"
#include "px/window.h"
#include "ui/model/history_list.h"
#include "ui/settings/value_conversion.h"
#include "ui/table/filter_state.h"

void edit_window::write_session(value_map* out, session_data what)
{
    value_map layout;
    get_layout().write_to_value(&layout);
    set_child(*out, "layout", layout);
    set_child(*out, "side_bar_width", get_side_bar().width);
    display().write_session(out);

    if (what != window_only)
    {
        write_documents(*this, what, out);
        if (folders().list() && project_file_name().empty())
            folders().list()->write_to_value(&(*out)["folders"], "");
        project().write_session(out);
    }

    overlays().write_session(out);
    set_child(*out, "auto_complete", auto_complete_state());
    set_child(*out, "file_history", file_history());
    set_child(*out, "find_state", finder().state);
    panels().write_session(out);
    builds().write_session(out);
}

void edit_window::read_session(const value_map& in)
{
    const value_map* layout_entry = nullptr;
    if (grid_layout layout; get_child(in, "layout", &layout_entry) && layout.read_from_value(*layout_entry))
        set_layout(layout);
    get_child(in, "side_bar_width", &get_side_bar().width);
    display().read_session(in);

    get_side_bar().begin_update();
    groups().begin_update();
    read_documents(*this, in);
    groups().end_update();
    // Those of a project come from its file alone.
    if (const value* entries = find_folders(in); entries && project_file_name().empty())
        folders().read_folders(*entries, "");
    project().read_session(in);
    get_side_bar().end_update();

    overlays().read_session(in);
    get_child(in, "auto_complete", &auto_complete_state());
    get_child(in, "file_history", &file_history());
    get_child(in, "find_state", &finder().state);
    panels().read_session(in);
    builds().read_session(in);

    display().maybe_show_side_bar();
    mark_layout_dirty();
}

void edit_window::update_session_settings(SP<settings> session)
{
    value_map state;
    write_session(&state, window_only);
    if (!project_file_name().empty())
        state.erase("build_system");
    session->values["new_window_settings"] = std::move(state);
    if (px_window_t* native = get_px_window())
    {
        const point size = px_window_normal_size(native);
        session->values["new_window_width"] = size.x;
        session->values["new_window_height"] = size.y;
    }
}
