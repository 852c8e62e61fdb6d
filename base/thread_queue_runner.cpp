#include "base/thread_queue_runner.h"

#include "base/clock.h"

thread_queue_runner::thread_queue_runner(work_queue* queue) : queue(queue)
{
    queue->set_runner(this);
    worker.run([this] { run(); });
}

thread_queue_runner::~thread_queue_runner()
{
    shutdown();
    queue->set_runner(nullptr);
}

void thread_queue_runner::item_added()
{
    {
        lock_guard guard(lock);
        signalled = true;
    }
    wake.notify_one();
}

void thread_queue_runner::shutdown()
{
    {
        lock_guard guard(lock);
        running = false;
    }
    thread_queue_runner::item_added();
    worker.join();
}

void thread_queue_runner::run()
{
    int64_t next_due = 0;
    for (bool go_on = true; go_on;)
    {
        go_on = wait_for_work(next_due);

        std::vector<work_queue::entry> ready;
        queue->extract_ready_items(&ready, &next_due);
        for (work_queue::entry& entry : ready)
        {
            (*entry.item)();
            entry.item.reset();
        }
    }
}

bool thread_queue_runner::wait_for_work(int64_t next_due)
{
    lock_guard guard(lock);
    while (!signalled)
    {
        if (next_due == 0)
            wake.wait(guard);
        else if (const int64_t left = next_due - time_now_milliseconds(); left > 0)
            wake.timed_wait(guard, int(left));
        else
            break;
    }
    signalled = false;
    return running;
}
