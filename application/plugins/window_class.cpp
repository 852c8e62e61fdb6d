#include "application/pane/grid_layout.h"
#include "application/panel/output_panel.h"
#include "application/plugins/binding.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/python_call.h"
#include "application/plugins/window_panels.h"
#include "application/sheet/text_sheet.h"
#include "application/window/window_folders.h"
#include "base/path.h"
#include "ui/control/routing.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

using window_handle = SP<edit_window::reference>;

// Makes a method of a function on an editor window. Once the window is gone, the method answers `gone`: a number, or
// else None or the empty list, by the type of its result.
template <auto function, auto... gone, class Result, class... Arguments>
constexpr auto make_method(Result (*)(edit_window&, Arguments...))
{
    return +[](const window_handle& handle, Arguments... arguments) -> Result {
        const SP<edit_window> window = handle->window;
        return window ? function(*window, arguments...) : Result(gone...);
    };
}

template <auto function, auto... gone>
constexpr auto method = make_method<function, gone...>(function);

SP<TextBufferView> view_of(const sheet* s)
{
    return s ? s->get_view() : nullptr;
}

bp::list views_of(const std::vector<sheet*>& sheets)
{
    return list_of(sheets, view_of);
}

sheet* sheet_of(const edit_window& window, const SP<TextBufferView>& view)
{
    return view->control ? window.get_sheet_for_view_control(view->control) : nullptr;
}

bool has_group(const edit_window& window, int group)
{
    return group >= 0 && group < window.num_groups();
}

int id(edit_window& window)
{
    return window.id();
}

// Opening.

SP<TextBufferView> new_file_with_syntax(edit_window& window, unsigned flags, const utf8_text& syntax)
{
    return (flags & TRANSIENT ? window.new_transient_file(syntax) : window.new_file(syntax))->get_view();
}

SP<TextBufferView> new_file_with_flags(edit_window& window, unsigned flags)
{
    return new_file_with_syntax(window, flags, {});
}

SP<TextBufferView> new_file(edit_window& window)
{
    return new_file_with_flags(window, 0);
}

SP<TextBufferView> open_file_with_flags(edit_window& window, const utf8_text& path, unsigned flags)
{
    return window.open_file(convert_from_native_path(path), FileEncoding::Undefined, -1, flags)->get_view();
}

SP<TextBufferView> open_file(edit_window& window, const utf8_text& path)
{
    return open_file_with_flags(window, path, 0);
}

SP<TextBufferView> find_open_file(edit_window& window, const utf8_text& path)
{
    return view_of(window.find_open_file(convert_from_native_path(path)));
}

// Views and groups.

SP<TextBufferView> active_view(edit_window& window)
{
    return view_of(window.get_selected_sheet(true));
}

bp::list views(edit_window& window)
{
    return views_of(window.get_sheets());
}

SP<TextBufferView> active_view_in_group(edit_window& window, int group)
{
    return has_group(window, group) ? view_of(window.get_selected_sheet_in_group(group, true)) : nullptr;
}

bp::list views_in_group(edit_window& window, int group)
{
    return has_group(window, group) ? views_of(window.get_sheets_in_group(group)) : bp::list();
}

void focus_view(edit_window& window, const SP<TextBufferView>& view)
{
    const SP<control> text = view->control;
    if (sheet* const s = sheet_of(window, view))
        window.select_sheet(s);
    else if (text && text->get_window())
        text->acquire_input_focus();
}

bp::tuple get_view_index(const window_handle& handle, const SP<TextBufferView>& view)
{
    int group = -1, index = -1;
    if (const sheet* const s = handle->window ? sheet_of(*handle->window, view) : nullptr)
        handle->window->get_sheet_index(s, &group, &index);
    return bp::make_tuple(group, index);
}

void set_view_index(edit_window& window, const SP<TextBufferView>& view, int group, int index)
{
    if (sheet* const s = sheet_of(window, view); s && has_group(window, group))
        window.move_sheet(s, group, index);
}

int num_groups(edit_window& window)
{
    return window.num_groups();
}

int active_group(edit_window& window)
{
    return window.selected_group();
}

void focus_group(edit_window& window, int group)
{
    if (has_group(window, group))
        window.focus_group(group);
}

bp::list folders(edit_window& window)
{
    bp::list paths;
    for (int index = 0; window.folders().list() && index < window.folders().list()->size(); index++)
        paths.append(convert_string(convert_to_native_path(window.folders().list()->get_mount_point(index))));
    return paths;
}

bp::object get_layout(edit_window& window)
{
    value_map layout;
    window.get_layout().write_to_value(&layout);
    return copy_value(std::move(layout));
}

// A map that is no layout leaves one group.
void set_layout(edit_window& window, const bp::object& object)
{
    const value described = make_value(object);
    if (!described.is_map())
        return;
    grid_layout layout;
    layout.read_from_value(described.as_map());
    window.set_layout(layout);
}

// Commands, panels and folders.

void run_command_with(edit_window& window, const utf8_text& name, const bp::object& arguments)
{
    const value args = make_value(arguments);
    run_command_for_plugin([&] { route_message_using_input_focus(run_command_message{ name, args }, &window); });
}

void run_command(edit_window& window, const utf8_text& name)
{
    run_command_with(window, name, {});
}

void show_quick_panel_with_flags(edit_window& window, const bp::list& items, const bp::object& on_select,
                                 unsigned flags)
{
    show_quick_panel(window, items, on_select, flags, -1);
}

void show_plain_quick_panel(edit_window& window, const bp::list& items, const bp::object& on_select)
{
    show_quick_panel_with_flags(window, items, on_select, 0);
}

SP<TextBufferView> get_output_panel(edit_window& window, const utf8_text& name)
{
    output_panel* const panel = window.get_output_panel(name);
    panel->reset();
    return panel->get_view();
}

} // namespace

bp::object wrap_window(edit_window* window)
{
    return window ? bp::object(window->get_reference()) : bp::object();
}

void define_window_class()
{
    shared_class<edit_window::reference>("Window")
        .def("id", method<id, 0>)
        .def("folders", method<folders>)
        .def("new_file", method<new_file>)
        .def("new_file", method<new_file_with_flags>)
        .def("new_file", method<new_file_with_syntax>)
        .def("open_file", method<open_file>)
        .def("open_file", method<open_file_with_flags>)
        .def("find_open_file", method<find_open_file>)
        .def("active_view", method<active_view>)
        .def("views", method<views>)
        .def("active_view_in_group", method<active_view_in_group>)
        .def("views_in_group", method<views_in_group>)
        .def("run_command", method<run_command>)
        .def("run_command", method<run_command_with>)
        .def("show_quick_panel", method<show_quick_panel>)
        .def("show_quick_panel", method<show_quick_panel_with_flags>)
        .def("show_quick_panel", method<show_plain_quick_panel>)
        .def("show_input_panel", method<show_input_panel>)
        .def("focus_view", method<focus_view>)
        .def("get_view_index", get_view_index)
        .def("set_view_index", method<set_view_index>)
        .def("num_groups", method<num_groups, 0>)
        .def("active_group", method<active_group, -1>)
        .def("focus_group", method<focus_group>)
        .def("get_output_panel", method<get_output_panel>)
        .def("get_layout", method<get_layout>)
        .def("set_layout", method<set_layout>);
}
