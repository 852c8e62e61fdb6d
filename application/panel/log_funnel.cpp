#include "application/panel/log_funnel.h"

#include "base/callback_list.h"
#include "px/main_queue.h"

namespace
{

constexpr size_t expected_start_up_lines = 64;

class history_log_listener final : public log_listener
{
public:
    history_log_listener() { entries.reserve(expected_start_up_lines); }

    void on_message_logged(log_header header, const char* text) override { entries.emplace_back(header, text); }

    std::vector<std::pair<log_header, std::string>> entries;
};

class funnel_log_listener final : public log_listener
{
public:
    funnel_log_listener() { register_log_listener(this); }

    void on_message_logged(log_header header, const char* text) override
    {
        px_set_timeout([this, header, line = std::string(text)] { main_thread_thunk(header, line.c_str()); }, 0);
    }

    tagged_list<log_listener*> listeners;
    std::unique_ptr<history_log_listener> recorded_log_history;

private:
    void main_thread_thunk(log_header header, const char* text) const
    {
        listeners.for_each([&](log_listener* listener) { listener->on_message_logged(header, text); });
    }
};

// Never destroyed: other threads may log until the process has ended.
funnel_log_listener& log_funnel()
{
    static funnel_log_listener& funnel = *new funnel_log_listener;
    return funnel;
}

} // namespace

void start_recording_log_history()
{
    auto recorder = std::make_unique<history_log_listener>();
    add_funnel_listener(recorder.get());
    log_funnel().recorded_log_history = std::move(recorder);
}

void add_funnel_listener(log_listener* listener)
{
    log_funnel().listeners.add(listener, listener);
    if (const auto recorder = std::move(log_funnel().recorded_log_history))
    {
        remove_funnel_listener(recorder.get());
        for (const auto& [header, text] : recorder->entries)
            listener->on_message_logged(header, text.c_str());
    }
}

void remove_funnel_listener(log_listener* listener)
{
    log_funnel().listeners.remove(listener);
}
