#include "application/panel/log_funnel.h"

#include "base/callback_list.h"
#include "base/clock.h"
#include "base/guarded.h"
#include "base/mutex.h"
#include "px/main_queue.h"

#include <deque>
#include <utility>

namespace
{

constexpr size_t expected_start_up_lines = 64;

constexpr double longest_turn_seconds = 0.004;
// Pieces of lines. The console keeps far fewer, so what is dropped for new ones would not be seen.
constexpr size_t most_waiting = 100'000;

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
        {
            const lock_guard guard(lock);
            logged.emplace_back(header, text);
            if (logged.size() > most_waiting)
                logged.pop_front();
            if (std::exchange(is_posted, true))
                return;
        }
        post();
    }

    tagged_list<log_listener*> listeners;
    std::unique_ptr<history_log_listener> recorded_log_history;

private:
    using line = std::pair<log_header, std::string>;

    void post()
    {
        px_set_timeout([this] { main_thread_thunk(); }, 0);
    }

    // A plugin may print without end, and keys have their turn in between.
    void main_thread_thunk()
    {
        if (taken.empty())
        {
            const lock_guard guard(lock);
            taken.swap(logged);
        }
        const uint64_t start = timestamp_now();
        do
        {
            const line next = std::move(taken.front());
            taken.pop_front();
            guarded([&] {
                listeners.for_each(
                    [&](log_listener* listener) { listener->on_message_logged(next.first, next.second.c_str()); });
            });
        } while (!taken.empty() && timestamp_to_seconds(int64_t(timestamp_now() - start)) < longest_turn_seconds);

        {
            const lock_guard guard(lock);
            is_posted = !taken.empty() || !logged.empty();
            if (!is_posted)
                return;
        }
        post();
    }

    mutex lock; // for the next two
    std::deque<line> logged;
    bool is_posted = false;
    std::deque<line> taken; // the main thread's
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
