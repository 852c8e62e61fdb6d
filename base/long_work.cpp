#include "base/long_work.h"

#include "base/thread.h"

#include <semaphore>
#include <stdexcept>

using std::chrono::steady_clock;

void long_work::look()
{
    steps_until_look = steps_between_looks;
    if (watcher)
        watcher->steps_taken();
}

time_limit::time_limit(std::chrono::milliseconds most)
    : end(steady_clock::now() + most), is_outermost(!long_work::watcher)
{
    if (is_outermost)
        long_work::watcher = this;
}

time_limit::~time_limit()
{
    if (is_outermost)
        long_work::watcher = nullptr;
}

void time_limit::steps_taken()
{
    if (steady_clock::now() > end)
        throw std::runtime_error("It takes too long");
}

class sliced_work::course : step_watcher
{
public:
    explicit course(std::function<void()> function)
        : function(std::move(function)), has_thread(runner.run([this] { run(); }) == 0)
    {}

    ~course()
    {
        is_cancelled = true;
        may_run.release();
        runner.join();
    }

    bool go_on(std::chrono::milliseconds slice)
    {
        if (is_done)
            return true;
        if (!has_thread) // then there are no slices
        {
            is_done = true;
            function();
            return true;
        }
        slice_end = steady_clock::now() + slice;
        may_run.release();
        has_paused.acquire();
        if (failure)
            std::rethrow_exception(std::exchange(failure, nullptr));
        return is_done;
    }

private:
    void run()
    {
        may_run.acquire();
        long_work::watcher = this;
        try
        {
            if (!is_cancelled)
                function();
        }
        catch (...)
        {
            failure = std::current_exception();
        }
        is_done = true;
        has_paused.release();
    }

    void steps_taken() override
    {
        if (!is_cancelled && steady_clock::now() >= slice_end)
        {
            has_paused.release();
            may_run.acquire();
            ++long_work::pauses;
        }
        if (is_cancelled)
            throw std::runtime_error("The work has been cancelled");
    }

    const std::function<void()> function;
    std::binary_semaphore may_run{ 0 }, has_paused{ 0 };

    // Each of these is touched only by the one of the two threads that runs.
    steady_clock::time_point slice_end;
    bool is_done = false;
    bool is_cancelled = false;
    std::exception_ptr failure;

    thread runner;
    const bool has_thread;
};

sliced_work::sliced_work(std::function<void()> work) : work(std::make_unique<course>(std::move(work))) {}

sliced_work::~sliced_work() = default;

bool sliced_work::go_on(std::chrono::milliseconds slice)
{
    return work->go_on(slice);
}
