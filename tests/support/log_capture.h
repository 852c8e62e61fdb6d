#pragma once

#include "base/log.h"
#include "base/mutex.h"

#include <string>
#include <vector>

// Collects what any thread logs while it lives.
class log_capture : log_listener
{
public:
    log_capture() { register_log_listener(this); }
    ~log_capture() override { deregister_log_listener(this); }

    std::vector<std::string> lines() const;
    // All lines, each with a line feed.
    std::string text() const;

private:
    void on_message_logged(log_header header, const char* text) override;

    mutable mutex lock;
    std::vector<std::string> lines_;
};
