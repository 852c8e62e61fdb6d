#include "base/work_queue.h"

#include "base/clock.h"

#include <algorithm>
#include <utility>

void work_queue::set_runner(work_queue_runner* new_runner)
{
    lock_guard guard(lock);
    runner = new_runner;
}

void work_queue::push_delayed(std::function<void()> function, int ms)
{
    push_delayed(std::make_unique<boost_function_item>(std::move(function)), ms);
}

void work_queue::push_delayed(std::unique_ptr<work_item> item, int ms)
{
    const int64_t due = ms == 0 ? 0 : time_now_milliseconds() + ms;
    work_queue_runner* to_wake = nullptr;
    {
        lock_guard guard(lock);
        entries.insert(std::ranges::upper_bound(entries, due, {}, &entry::due), { due, std::move(item) });
        to_wake = runner;
    }
    if (to_wake)
        to_wake->item_added();
}

void work_queue::extract_ready_items(std::vector<entry>* out, int64_t* next_due)
{
    lock_guard guard(lock);
    if (entries.empty() || entries.back().due == 0)
    {
        *out = std::exchange(entries, {});
        *next_due = 0;
        return;
    }

    const auto not_ready = std::ranges::upper_bound(entries, time_now_milliseconds(), {}, &entry::due);
    out->assign(std::move_iterator(entries.begin()), std::move_iterator(not_ready));
    entries.erase(entries.begin(), not_ready);
    *next_due = entries.empty() ? 0 : entries.front().due;
}
