#include "application/plugins/view_class.h"

#include "application/plugins/edit.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/plugin_loader.h"
#include "application/plugins/python_call.h"
#include "application/window/edit_window.h"
#include "ui/model/command.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

uint32_t textBufferViewId(const view_handle& view)
{
    return view->objectId;
}

uint32_t textBufferId(const view_handle& view)
{
    return view->buffer()->objectId;
}

// The control of a tab that is not on display stands in no window, but belongs to one all the same.
bp::object windowHelper(const view_handle& view)
{
    if (!view->control)
        return {};
    for (edit_window* const candidate : g_plugin_loader->open_windows())
        if (candidate->get_window() == view->control->get_window() ||
            candidate->get_sheet_for_view_control(view->control))
            return wrap_window(candidate);
    return {};
}

SP<settings> getViewOptions(const view_handle& view)
{
    return view->options();
}

SP<Edit> beginEditHelper3(const view_handle& view, const utf8_text& command, const bp::object& args)
{
    return make_sp<Edit>(view->buffer(), make_command_string(command, make_value(args)));
}

SP<Edit> beginEditHelper2(const view_handle& view, const utf8_text& command)
{
    return beginEditHelper3(view, command, {});
}

SP<Edit> beginEditHelper(const view_handle& view)
{
    return beginEditHelper2(view, {});
}

void endEditHelper(const view_handle&, const SP<Edit>& edit)
{
    edit->finish();
}

// Two levels above the text of a sheet is the scroll area with the sheet's commands, such as "save".
void runViewCommandHelper2(const view_handle& view, const utf8_text& name, const bp::object& arguments)
{
    const SP<control> text = view->control;
    if (!text)
        return;
    const value args = make_value(arguments);
    const SP<control> frame = text->parent() ? text->parent()->parent() : nullptr;
    command* found = text->find_command(name);
    if (!found && frame)
        found = frame->find_command(name);
    run_command_for_plugin([&] {
        if (found && found->is_enabled(args))
            found->run(args);
    });
}

void runViewCommandHelper(const view_handle& view, const utf8_text& name)
{
    runViewCommandHelper2(view, name, {});
}

bp::tuple command_history_helper(const view_handle& view, int index, bool modifying_only)
{
    const CommandHistoryEntry entry = view->buffer()->commandHistory(index, modifying_only);
    if (entry.count == 0)
        return bp::make_tuple(bp::object(), bp::object(), 0);
    // A step may have no label, or one from a plugin that is no command.
    const_substring name;
    value args;
    if (!parse_command(entry.command, &name, &args))
        return bp::make_tuple(convert_string(entry.command), bp::object(), entry.count);
    return bp::make_tuple(convert_string(name), copy_value(args), entry.count);
}

bp::tuple command_history_helper2(const view_handle& view, int index)
{
    return command_history_helper(view, index, false);
}

} // namespace

bp::object wrap_view(const SP<TextBufferView>& view)
{
    return bp::object(view);
}

void define_view_class()
{
    shared_class<Edit>("Edit");
    view_class methods("View");
    methods.def("id", textBufferViewId)
        .def("buffer_id", textBufferId)
        .def("window", windowHelper)
        .def("settings", getViewOptions)
        .def("begin_edit", beginEditHelper)
        .def("begin_edit", beginEditHelper2)
        .def("begin_edit", beginEditHelper3)
        .def("end_edit", endEditHelper)
        .def("run_command", runViewCommandHelper)
        .def("run_command", runViewCommandHelper2)
        .def("command_history", command_history_helper)
        .def("command_history", command_history_helper2);
    define_view_document(methods);
    define_view_queries(methods);
    define_view_display(methods);
}
