#include "px/detail/io_scheduler.h"

#include "base/guarded.h"

#include <algorithm>
#include <cassert>

class result_helper::main_work_item : public work_item
{
public:
    main_work_item(SP<io_worker> worker, std::unique_ptr<result_helper> result)
        : worker(std::move(worker)), result(std::move(result))
    {}

    void operator()() override
    {
        guarded([&] { result->run_main(); });
        worker->callback_finished();
    }

private:
    SP<io_worker> worker;
    std::unique_ptr<result_helper> result;
};

class result_helper::async_work_item : public work_item
{
public:
    async_work_item(SP<io_worker> worker, std::unique_ptr<result_helper> result)
        : worker(std::move(worker)), result(std::move(result))
    {}

    void operator()() override
    {
        guarded([&] { result->run_async(); });
        worker->main_queue->push(std::make_unique<main_work_item>(worker, std::move(result)));
    }

private:
    SP<io_worker> worker;
    std::unique_ptr<result_helper> result;
};

io_worker::io_worker(io_scheduler* scheduler, work_queue* main_queue, work_queue* callback_queue, int window)
    : scheduler(scheduler), main_queue(main_queue), callback_queue(callback_queue), window(window)
{
    worker_thread.run([this] { thread_proc(); });
}

void io_worker::post_result(std::unique_ptr<result_helper> result)
{
    assert(!produced);
    produced = std::move(result);
}

void io_worker::thread_proc()
{
    while (block_on_callbacks_window())
    {
        SP<io_request> request = scheduler->extract_next_request();
        if (!request)
            return;
        serve(std::move(request));
    }
}

void io_worker::serve(SP<io_request> request)
{
    do
    {
        {
            lock_guard guard(lock);
            ++outstanding;
        }
        // Let go before the last result sets out: a callback must not be destroyed on this thread.
        if (request->run(this))
            request.reset();
        assert(produced);
        callback_queue->push(std::make_unique<result_helper::async_work_item>(this, std::move(produced)));
    } while (request && block_on_callbacks_window());
}

bool io_worker::block_on_callbacks_window()
{
    lock_guard guard(lock);
    while (!stopping && outstanding >= window)
        wake.wait(guard);
    return !stopping;
}

void io_worker::callback_finished()
{
    {
        lock_guard guard(lock);
        if (outstanding-- != window)
            return;
    }
    wake.notify_one();
}

bool io_worker::has_outstanding_results()
{
    lock_guard guard(lock);
    return outstanding != 0;
}

void io_worker::stop()
{
    {
        lock_guard guard(lock);
        stopping = true;
    }
    wake.notify_one();
    worker_thread.join();
}

io_scheduler::io_scheduler(work_queue* main_queue, int worker_count, int window)
{
    workers.reserve(size_t(worker_count));
    for (int i = 0; i < worker_count; ++i)
        workers.push_back(make_sp<io_worker>(this, main_queue, &callback_queue, window));
}

io_scheduler::~io_scheduler()
{
    {
        lock_guard guard(lock);
        stopping = true;
    }
    wake.notify_all();
    for (const auto& worker : workers)
        worker->stop();
    callback_runner.shutdown();
}

void io_scheduler::submit_request(SP<io_request> request, int priority)
{
    assert(priority >= 0 && priority < priority_count);
    {
        lock_guard guard(lock);
        waiting[size_t(priority)].push_back(std::move(request));
    }
    wake.notify_one();
}

bool io_scheduler::is_idle()
{
    {
        lock_guard guard(lock);
        if (idle_workers != workers.size() || !std::ranges::all_of(waiting, &request_list::empty))
            return false;
    }
    // Only this thread lowers the counts, so none of them was higher a moment ago.
    return std::ranges::none_of(workers, [](const auto& worker) { return worker->has_outstanding_results(); });
}

SP<io_request> io_scheduler::extract_next_request()
{
    lock_guard guard(lock);
    while (!stopping)
    {
        if (const auto list = std::ranges::find(waiting, false, &request_list::empty); list != waiting.end())
        {
            SP<io_request> request = std::move(list->front());
            list->pop_front();
            return request;
        }
        ++idle_workers;
        wake.wait(guard);
        --idle_workers;
    }
    return nullptr;
}
