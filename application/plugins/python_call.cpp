#include "application/plugins/python_call.h"

#include "application/plugins/edit.h"
#include "application/plugins/python_runtime.h"
#include "base/clock.h"
#include "px/main_queue.h"

namespace
{

constexpr int max_call_depth = 64;
constexpr double slow_command_seconds = 0.01;

int g_call_depth = 0;

// From the call that went too deep until the outermost one has control again. Were only that one call refused, a
// plugin that comes back to itself twice in each call would still take for ever.
bool g_unwinding = false;

// One call into Python.
class call_scope
{
public:
    call_scope() { ++g_call_depth; }
    ~call_scope()
    {
        Edit::finish_all_since(first_edit);
        if (--g_call_depth <= 1)
            g_unwinding = false;
    }

private:
    const python_lock lock;
    const uint64_t first_edit = Edit::next_serial();
};

} // namespace

void enter_python(const std::function<void()>& body)
{
    if (g_unwinding)
        return;
    const call_scope scope;
    try
    {
        if (g_call_depth > max_call_depth)
        {
            g_unwinding = true;
            raise_error(PyExc_RecursionError, "Events and commands of plugins are nested too deeply");
        }
        body();
    }
    catch (const bp::error_already_set&)
    {
        print_python_error();
    }
}

bool is_python_running()
{
    return g_call_depth > 0;
}

bp::object support_function(const char* name)
{
    // Every key comes here, and an import is slow even for a module that is loaded.
    static constexpr char module_name[] = "corvane_plugin";
    PyObject* const loaded = PyDict_GetItemString(PyImport_GetModuleDict(), module_name);
    return (loaded ? borrow(loaded) : adopt(PyImport_ImportModule(module_name))).attr(name);
}

PythonRef::~PythonRef()
{
    const python_lock lock;
    Py_DECREF(object);
}

void callpy0(SP<PythonRef> callable)
{
    enter_python([&] { callable->get()(); });
}

void callpy1int(SP<PythonRef> callable, int argument)
{
    enter_python([&] { callable->get()(argument); });
}

void callpy1str(SP<PythonRef> callable, const std::wstring& argument)
{
    enter_python([&] { callable->get()(argument); });
}

void callpy(bp::object* callable)
{
    const python_lock lock;
    const std::unique_ptr<bp::object> owned(callable);
    enter_python([&] { (*owned)(); });
}

void defer_call1int(std::function<void(int)> function, int argument)
{
    px_set_timeout([function = std::move(function), argument] { function(argument); }, 0);
}

void notify_blocking_api_call()
{
    enter_python([] { support_function("on_blocking_api_call")(); });
}

void run_command_for_plugin(const std::function<void()>& run)
{
    const uint64_t start = timestamp_now();
    run();
    if (timestamp_to_seconds(int64_t(timestamp_now() - start)) > slow_command_seconds)
        notify_blocking_api_call();
}
