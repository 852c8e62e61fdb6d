#include "tests/support/log_capture.h"

std::vector<std::string> log_capture::lines() const
{
    lock_guard guard(lock);
    return lines_;
}

std::string log_capture::text() const
{
    std::string all;
    for (const std::string& line : lines())
        all += line + "\n";
    return all;
}

void log_capture::on_message_logged(log_header, const char* text)
{
    lock_guard guard(lock);
    lines_.push_back(text);
}
