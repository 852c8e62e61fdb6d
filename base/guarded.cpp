#include "base/guarded.h"

#include "base/log.h"

#include <exception>

void log_current_exception(std::source_location where)
{
    log_helper line(where.function_name(), where.file_name(), int(where.line()));
    try
    {
        throw;
    }
    catch (const std::exception& e)
    {
        line << "Unhandled exception: " << e.what();
    }
    catch (...)
    {
        line << "Unhandled exception";
    }
}
