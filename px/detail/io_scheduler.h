// Blocking work on a few threads, the most urgent first. A result goes to the callback thread and then to the main
// thread; a worker with too many results under way pauses, so a busy main thread slows the disk work down.
#pragma once

#include "base/ref_counted.h"
#include "base/thread_queue_runner.h"

#include <array>
#include <deque>

class io_scheduler;
class io_worker;

class io_request : public ref_counted
{
public:
    // Does one step on a worker's thread and gives the worker exactly one result. True when no step is left.
    virtual bool run(io_worker* worker) = 0;
};

// What one step has produced. It holds a reference to its request, so that the last result takes the request with it,
// on the main thread.
class result_helper
{
public:
    virtual ~result_helper() = default;
    virtual void run_async() = 0;
    virtual void run_main() = 0;

    class async_work_item;
    class main_work_item;
};

// One thread of a scheduler. It is counted, because its results may still wait for the main thread when that has gone.
class io_worker : public ref_counted
{
public:
    io_worker(io_scheduler* scheduler, work_queue* main_queue, work_queue* callback_queue, int window);

    // io_request::run calls this with the result of its step, which is delivered once the step has returned.
    void post_result(std::unique_ptr<result_helper> result);

private:
    friend class io_scheduler;
    friend class result_helper::async_work_item;
    friend class result_helper::main_work_item;

    void thread_proc();
    void serve(SP<io_request> request);
    // Waits until another result may be produced. False when the worker is to stop.
    bool block_on_callbacks_window();
    void callback_finished();
    bool has_outstanding_results();
    void stop();

    io_scheduler* const scheduler;
    work_queue* const main_queue;
    work_queue* const callback_queue;
    const int window;
    std::unique_ptr<result_helper> produced; // by the step that is running

    mutex lock; // for the next two
    int outstanding = 0;
    bool stopping = false;
    condition_variable wake;
    thread worker_thread;
};

class io_scheduler
{
public:
    static constexpr int priority_count = 8;

    // Each worker has at most window results that the main thread has not yet been given.
    io_scheduler(work_queue* main_queue, int worker_count, int window);
    // Requests that are still waiting never run.
    ~io_scheduler();

    // Any thread may call this. Priority 0 is served first. The caller keeps no reference, or the request may end on
    // its thread.
    void submit_request(SP<io_request> request, int priority);

    // Whether all that was submitted has been delivered. Main thread only.
    bool is_idle();

private:
    friend class io_worker;
    using request_list = std::deque<SP<io_request>>;

    // Waits for a request. Null when the scheduler is stopping.
    SP<io_request> extract_next_request();

    mutex lock; // for the next three, and never held together with a worker's
    std::array<request_list, priority_count> waiting;
    size_t idle_workers = 0;
    bool stopping = false;
    condition_variable wake;

    work_queue callback_queue;
    thread_queue_runner callback_runner{ &callback_queue };
    std::vector<SP<io_worker>> workers;
};
