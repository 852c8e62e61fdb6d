#pragma once

#include "base/thread.h"
#include "base/work_queue.h"

// Runs the items of a queue, one at a time, on a thread of its own.
class thread_queue_runner : public work_queue_runner
{
public:
    explicit thread_queue_runner(work_queue* queue);
    ~thread_queue_runner() override;

    void item_added() override;

    // Runs what is due at this moment and ends the thread. Later items stay in the queue.
    void shutdown();

private:
    void run();
    // False once the runner has been told to stop.
    bool wait_for_work(int64_t next_due);

    work_queue* queue;
    thread worker;
    mutex lock;
    condition_variable wake;
    bool running = true;
    bool signalled = true;
};
