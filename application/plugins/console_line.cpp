#include "application/plugins/console_line.h"

#include "application/plugins/plugin_api.h"
#include "application/plugins/python_call.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// They would cost every start some milliseconds.
void import_console_modules()
{
    [[maybe_unused]] static const int once = PyRun_SimpleString("import _thread, signal");
}

} // namespace

void exec_string_with_context(const std::string& code, edit_window* window, const SP<TextBufferView>& view)
{
    const auto set_context = [](edit_window* window, const SP<TextBufferView>& view) {
        bp::object main = borrow(PyImport_AddModule("__main__"));
        main.attr("view") = wrap_view(view);
        main.attr("window") = wrap_window(window);
        return PyModule_GetDict(main.ptr());
    };
    enter_python([&] {
        import_console_modules();
        PyObject* const names = set_context(window, view);
        const std::string statement = code + '\n'; // without it, "for x in y: print(x)" is incomplete
        adopt(PyRun_String(statement.c_str(), Py_single_input, names, names));
    });
    enter_python([&] { set_context(nullptr, nullptr); });
}
