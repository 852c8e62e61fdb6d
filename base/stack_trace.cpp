#include "base/stack_trace.h"

#include <cstdio>
#include <cstdlib>
#include <execinfo.h>
#include <memory>
#include <ostream>

// Frames are left out by their number, so the functions that capture them are never inlined.

namespace
{

constexpr int max_frames = 64;
constexpr int own_frames = 2;

} // namespace

[[gnu::noinline]] int stack_trace(void** frames, int max)
{
    return backtrace(frames, max);
}

void format_stack_trace(void** frames, int count, const_substring prefix, string_buffer* out)
{
    if (count <= 0)
        return;
    const std::unique_ptr<char*[], void (*)(void*)> lines(backtrace_symbols(frames, count), std::free);
    for (int i = 0; lines && i < count; ++i)
    {
        if (i > 0)
            out->push_back('\n');
        out->append(prefix);
        out->append(lines[i]);
        if (const_substring(lines[i]).find("(main+"))
            break;
    }
}

[[gnu::noinline]] void stack_trace(string_buffer* out, int skip)
{
    void* frames[max_frames];
    const int count = stack_trace(frames, max_frames);
    const int first = std::min(own_frames + skip, count);
    format_stack_trace(frames + first, count - first, "\t", out);
}

void append_trace(std::ostream& out)
{
    string_buffer trace;
    stack_trace(&trace, 1);
    out << '\n' << trace;
}

void display_assert(const char* expression, const char* file, int line)
{
    string_buffer trace;
    stack_trace(&trace, 1);
    std::fflush(stdout);
    std::fprintf(stderr, "Assertion failed in %s:%d: %s\n%s\n", file, line, expression, trace.c_str());
}
