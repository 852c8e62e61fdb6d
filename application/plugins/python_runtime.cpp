#include "application/plugins/python_runtime.h"

#include "base/file.h"
#include "base/log.h"
#include "base/process_locale.h"
#include "px/application.h"

#include <Python.h>

#include <stdexcept>
#include <thread>
#include <utility>

namespace
{

auto& g_executable_dir = *new std::string;
PyThreadState* g_main_thread_state = nullptr;
std::thread::id g_main_thread_id;

// Both under the interpreter's lock.
bool g_capture_output = false;
auto& g_output_buffer = *new std::string;

constexpr char redirect_output[] = R"(
import corvanelog
import os
import sys
class LogWriter:
    def flush(self):
        pass
    def write(self, s):
        corvanelog.log(s)
        return len(s)
sys.stdout = LogWriter()
sys.stderr = LogWriter()
# Whoever asks gets the end of the file at once, rather than waiting for the terminal that has started the editor.
sys.stdin = open(os.devnull)
# A key takes the interpreter's lock several times, and each time waits at most so long for a busy thread.
sys.setswitchinterval(0.0005)
)";

// A traceback may name a file whose name is no UTF-8, and must be shown all the same.
PyObject* log_text(PyObject*, PyObject* arguments)
{
    PyObject* text = nullptr;
    PyObject* bytes = PyArg_ParseTuple(arguments, "U", &text)
                          ? PyUnicode_AsEncodedString(text, "utf-8", "backslashreplace")
                          : nullptr;
    if (!bytes)
        return nullptr;

    const std::string utf8(PyBytes_AsString(bytes), size_t(PyBytes_Size(bytes)));
    Py_DECREF(bytes);
    log_partial_message(utf8.c_str());
    if (g_capture_output)
        g_output_buffer += utf8;
    Py_RETURN_NONE;
}

PyObject* make_log_module()
{
    static PyMethodDef functions[] = { { "log", log_text, METH_VARARGS }, {} };
    static PyModuleDef definition = { PyModuleDef_HEAD_INIT, "corvanelog", nullptr, -1, functions };
    return PyModule_Create(&definition);
}

void check(PyStatus status)
{
    if (PyStatus_Exception(status))
        Py_ExitStatusException(status);
}

// To Python, the thread that calls this is the main one.
void prepare_interpreter()
{
    PyPreConfig early;
    PyPreConfig_InitIsolatedConfig(&early);
#ifdef __SANITIZE_ADDRESS__
    // The sanitizer sees neither faults nor pointers inside Python's own pools.
    early.allocator = PYMEM_ALLOCATOR_MALLOC;
#endif
    check(Py_PreInitialize(&early));
}

void start_interpreter()
{
    PyConfig config;
    PyConfig_InitIsolatedConfig(&config);
    config.write_bytecode = 0;
    // The library is found from here; left to itself, Python would take that of the first "python3" on the path.
    PyStatus status = PyConfig_SetBytesString(&config, &config.program_name, CORVANE_PYTHON);
    if (!PyStatus_Exception(status))
        status = Py_InitializeFromConfig(&config);
    PyConfig_Clear(&config);
    check(status);
}

// While a plugin's call waits for the user, the threads of plugins run on.
void wait_without_lock(const std::function<void()>& wait)
{
    PyThreadState* const caller = PyGILState_Check() ? PyEval_SaveThread() : nullptr;
    wait();
    if (caller)
        PyEval_RestoreThread(caller);
}

void append_to_module_path(const std::string& folder)
{
    PyObject* entry = PyUnicode_DecodeFSDefault(folder.c_str());
    if (!entry || PyList_Append(PySys_GetObject("path"), entry) != 0)
        print_python_error();
    Py_XDECREF(entry);
}

} // namespace

void python_init(const char*, const char* executable_dir, const std::function<void()>& meanwhile)
{
    g_executable_dir = executable_dir;
    g_main_thread_id = std::this_thread::get_id();
    PyImport_AppendInittab("corvanelog", make_log_module);
    prepare_interpreter();
    std::thread starting([] {
        start_interpreter();
        append_to_module_path(g_executable_dir);
        PyRun_SimpleString(redirect_output);
        PyEval_SaveThread();
    });
    if (meanwhile)
        meanwhile();
    starting.join();
    init_process_locale();

    // Never released, so that the main thread keeps one state for all its calls.
    PyGILState_Ensure();
    g_main_thread_state = PyEval_SaveThread();
    g_run_nested_wait = wait_without_lock;
}

void python_shutdown()
{
    if (g_main_thread_state)
        PyEval_RestoreThread(std::exchange(g_main_thread_state, nullptr));
}

bool is_main_thread()
{
    return std::this_thread::get_id() == g_main_thread_id;
}

void check_main_thread()
{
    if (!is_main_thread())
        throw std::runtime_error("Must call on main thread, consider using corvane.set_timeout(function, timeout)");
}

python_lock::python_lock() : state(PyGILState_Ensure()) {}

python_lock::~python_lock()
{
    PyGILState_Release(PyGILState_STATE(state));
}

// PyErr_Print would leave the process for a SystemExit, with every unsaved text in it.
void print_python_error()
{
    PyObject *type = nullptr, *error = nullptr, *traceback = nullptr;
    PyErr_Fetch(&type, &error, &traceback);
    if (!type)
        return;
    PyErr_NormalizeException(&type, &error, &traceback);
    PyErr_Display(type, error, traceback);
    for (PyObject* part : { type, error, traceback })
        Py_XDECREF(part);
}

void begin_capture_output()
{
    g_capture_output = true;
}

std::string end_capture_output()
{
    g_capture_output = false;
    return std::exchange(g_output_buffer, {});
}

scope_set_current_directory::scope_set_current_directory() : saved(get_current_directory())
{
    set_current_directory(g_executable_dir.c_str());
}

scope_set_current_directory::~scope_set_current_directory()
{
    set_current_directory(saved.c_str());
}
