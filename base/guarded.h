#pragma once

#include <source_location>
#include <type_traits>

// Logs the exception that is being handled.
void log_current_exception(std::source_location where);

// Calls the function where no exception may get through: below a C library, at the top of a thread, in mid-update.
// One that is thrown is logged, and the answer is then false, 0 or null.
template <class Function>
auto guarded(Function&& function, std::source_location where = std::source_location::current()) noexcept
{
    try
    {
        return function();
    }
    catch (...)
    {
        log_current_exception(where);
        return std::invoke_result_t<Function>();
    }
}
