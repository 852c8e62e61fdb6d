#pragma once

#include "base/mutex.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

// One piece of work, run once by whoever takes it from its queue.
class work_item
{
public:
    virtual ~work_item() = default;
    virtual void operator()() = 0;
};

class boost_function_item : public work_item
{
public:
    explicit boost_function_item(std::function<void()> function) : function(std::move(function)) {}
    void operator()() override { function(); }

private:
    std::function<void()> function;
};

// Decides where the items of a queue run.
class work_queue_runner
{
public:
    virtual ~work_queue_runner() = default;
    // Called on the pushing thread, with no lock held.
    virtual void item_added() = 0;
};

// Work in the order in which it becomes due; first in, first out among equals. Any thread may push.
class work_queue
{
public:
    struct entry
    {
        int64_t due; // on the clock of time_now_milliseconds; 0 is at once
        std::unique_ptr<work_item> item;
    };

    // The runner, if any, must outlive every push that may still be under way.
    void set_runner(work_queue_runner* runner);

    void push(std::unique_ptr<work_item> item) { push_delayed(std::move(item), 0); }
    void push(std::function<void()> function) { push_delayed(std::move(function), 0); }
    void push_delayed(std::unique_ptr<work_item> item, int ms);
    void push_delayed(std::function<void()> function, int ms);

    // Moves what is due into the empty vector. next_due is the time of the first item that stays, or 0.
    void extract_ready_items(std::vector<entry>* out, int64_t* next_due);

private:
    mutex lock;
    work_queue_runner* runner = nullptr;
    std::vector<entry> entries; // sorted by due time
};
