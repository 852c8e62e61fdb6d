// How the editor calls Python. All of it belongs to the main thread, and takes the interpreter's lock itself.
#pragma once

#include "application/plugins/python_object.h"
#include "base/ref_counted.h"

#include <functional>

// The one way into a plugin's code. Whatever that does, the editor goes on: its error is printed, the edits that it
// leaves open are ended, and when it and the editor call each other without end, the call is refused.
void enter_python(const std::function<void()>& body);

// True while a call of enter_python has not returned, as under a plugin's dialog.
bool is_python_running();

// A function of the module "corvane_plugin"; for use inside enter_python.
bp::object support_function(const char* name);

// Holds an object for the editor. It is made under the lock, and may be let go anywhere.
class PythonRef final : public ref_counted
{
public:
    explicit PythonRef(const bp::object& object) : object(bp::incref(object.ptr())) {}
    PythonRef(const PythonRef&) = delete;
    PythonRef& operator=(const PythonRef&) = delete;
    ~PythonRef() override;

    bp::object get() const { return borrow(object); }

private:
    PyObject* const object;
};

// Call the object, and drop the result.
void callpy0(SP<PythonRef> callable);
void callpy1int(SP<PythonRef> callable, int argument);
void callpy1str(SP<PythonRef> callable, const std::wstring& argument);
// Calls the object, and deletes the handle.
void callpy(bp::object* callable);

// Calls the function on a later turn of the main loop.
void defer_call1int(std::function<void(int)> function, int argument);

// Both tell "corvane_plugin" that the editor keeps a plugin waiting: the first is called before a dialog, and the
// second runs a command and tells it if that was slow.
void notify_blocking_api_call();
void run_command_for_plugin(const std::function<void()>& run);
