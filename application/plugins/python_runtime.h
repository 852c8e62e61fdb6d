// The life of the embedded interpreter, and where its output goes. Starting and stopping belong to the main thread.
#pragma once

#include <functional>
#include <string>

// Starts the interpreter, once, and leaves its lock free. The modules in the executable's folder can be imported, and
// all that Python prints goes to the log. Built-in modules must have been added before. Meanwhile the caller can do
// something that has nothing to do with Python or the locale.
void python_init(const char* executable_file, const char* executable_dir, const std::function<void()>& meanwhile = {});

// Takes the lock for good, so that no thread of a plugin runs on. The interpreter is never finalised.
void python_shutdown();

// The main thread is the one that has started the interpreter. On any other the second throws std::runtime_error, which
// a plugin sees as a RuntimeError.
bool is_main_thread();
void check_main_thread();

// Holds the interpreter's lock, on any thread, also inside another such scope.
class python_lock
{
public:
    python_lock();
    python_lock(const python_lock&) = delete;
    python_lock& operator=(const python_lock&) = delete;
    ~python_lock();

private:
    int state;
};

// Prints the pending error, if there is one, and clears it. A SystemExit is printed too: it does not end the editor.
void print_python_error();

// What Python prints between these two calls is also collected, and the second answers it. Both need the lock.
void begin_capture_output();
std::string end_capture_output();

// Makes the executable's folder the working directory until the end of the scope.
class scope_set_current_directory
{
public:
    scope_set_current_directory();
    scope_set_current_directory(const scope_set_current_directory&) = delete;
    scope_set_current_directory& operator=(const scope_set_current_directory&) = delete;
    ~scope_set_current_directory();

private:
    std::string saved;
};
