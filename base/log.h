// The log: every line goes to the listeners and, with --debug, to standard output. Any thread may log.
#pragma once

#include <sstream>

extern bool g_print_debug_output;

// Collects one line and logs it, with the place where it was made:  log_helper() << "Unable to read " << path;
class log_helper
{
public:
    explicit log_helper(const char* function = __builtin_FUNCTION(), const char* file = __builtin_FILE(),
                        int line = __builtin_LINE());
    ~log_helper();

    template <class T>
    log_helper& operator<<(const T& part)
    {
        text << part;
        return *this;
    }

private:
    std::ostringstream text;
    const char* function;
    const char* file;
    int line;
};

void log_message(const char* function, const char* file, int line, const char* text);
// Text without a place and without a line feed, which the next text continues.
void log_partial_message(const char* text);
// Formatted text without a place, cut to 4095 bytes.
[[gnu::format(printf, 1, 2)]] void dprintf(const char* format, ...);

struct log_header
{
    const char* function;
    const char* file;
    int line;
    bool partial;
};

class log_listener
{
public:
    virtual ~log_listener() = default;
    // Called on the thread that logs, with no lock held.
    virtual void on_message_logged(log_header header, const char* text) = 0;
};

// A line that another thread is delivering may still reach a listener just after it has deregistered.
void register_log_listener(log_listener* listener);
void deregister_log_listener(log_listener* listener);
