#include "px/main_queue.h"

#include "base/clock.h"
#include "base/work_queue.h"
#include "px/gtk/run_loop.h"

#include <glib.h>

#include <atomic>
#include <deque>
#include <optional>
#include <utility>

window_hooks g_window_hooks;

namespace
{
// GTK paints at this priority. The windows hand it their dirty areas just before.
constexpr int frame_priority = G_PRIORITY_HIGH_IDLE + 20;
constexpr int pre_sleep_priority = G_PRIORITY_HIGH_IDLE + 15;
constexpr int64_t frame_ms = 16;

class px_callback_work_item : public work_item
{
public:
    px_callback_work_item(void (*function)(void*), void* argument) : function(function), argument(argument) {}
    void operator()() override { function(argument); }

private:
    void (*function)(void*);
    void* argument;
};

// Runs a function in the loop, also in one that is nested within the function, for as long as it is set. That is a flag
// of its own, since every change of a source's ready time costs system calls and a further turn of the loop.
class loop_trigger
{
public:
    loop_trigger(int priority, std::function<void()> function) : function(std::move(function))
    {
        static GSourceFuncs functions = {
            .prepare = [](GSource* source, int*) -> gboolean { return owner_of(source)->is_set; },
            .check = [](GSource* source) -> gboolean { return owner_of(source)->is_set; },
            .dispatch = dispatch,
        };
        source = g_source_new(&functions, sizeof(owned_source));
        owner_of(source) = this;
        g_source_set_can_recurse(source, true);
        set_priority(priority);
        g_source_attach(source, nullptr);
    }
    loop_trigger(const loop_trigger&) = delete;
    ~loop_trigger()
    {
        g_source_destroy(source);
        g_source_unref(source);
    }

    // From any thread. The one that runs the loop needs no waking: it looks at the flag before it sleeps.
    void set()
    {
        if (!is_set.exchange(true) && !g_main_context_is_owner(nullptr))
            g_main_context_wakeup(nullptr);
    }
    void reset() { is_set = false; }

    // Has the function run from then on as well. The time is on the clock of time_now_milliseconds; 0 is never.
    void set_alarm(int64_t due)
    {
        if (std::exchange(alarm, due) == due)
            return;
        const int64_t wait_ms = std::max<int64_t>(due - time_now_milliseconds(), 0);
        g_source_set_ready_time(source, due == 0 ? -1 : g_get_monotonic_time() + wait_ms * 1000);
    }

    void set_priority(int priority)
    {
        if (priority != g_source_get_priority(source))
            g_source_set_priority(source, priority);
    }

private:
    struct owned_source : GSource
    {
        loop_trigger* owner;
    };

    static loop_trigger*& owner_of(GSource* source) { return static_cast<owned_source*>(source)->owner; }

    static gboolean dispatch(GSource* source, GSourceFunc, void*)
    {
        guarded(owner_of(source)->function);
        return G_SOURCE_CONTINUE;
    }

    std::function<void()> function;
    GSource* source;
    std::atomic<bool> is_set = false;
    int64_t alarm = 0;
};

// Taken from the queue and not yet run. Nested loops share them.
auto& g_work_queue_items = *new std::deque<std::unique_ptr<work_item>>;

// Runs the items of a queue in the main loop, and the windows' hooks between them.
class glib_work_queue_runner : public work_queue_runner
{
public:
    explicit glib_work_queue_runner(work_queue* queue) : queue(queue)
    {
        queue->set_runner(this);
        work.set();
    }

    void item_added() override { work.set(); }

    void request_pre_sleep()
    {
        if (!pre_sleep_requested_at)
            pre_sleep_requested_at = time_now_milliseconds();
        pre_sleep.set();
    }

    bool run_overdue_pre_sleep()
    {
        if (!is_frame_overdue() || work_hold::active())
            return false;
        pre_sleep_observer();
        return true;
    }

    // Takes up what a hold has put off.
    void resume()
    {
        work.set();
        request_pre_sleep();
    }

private:
    // An item may run a nested loop, which comes here again and goes on with the same items.
    void run_items()
    {
        if (work_hold::active())
        {
            work.reset();
            return;
        }
        work.set_priority(G_PRIORITY_DEFAULT);
        if (g_work_queue_items.empty())
            take_ready_items();
        if (g_work_queue_items.empty())
            return;

        do
        {
            std::unique_ptr<work_item> item = std::move(g_work_queue_items.front());
            g_work_queue_items.pop_front();
            guarded([&] { (*item)(); });
            item.reset();
            _px_post_timeout();
        } while (!g_work_queue_items.empty() && !work_hold::active() && !is_frame_overdue());

        if (!g_work_queue_items.empty())
            work.set();
        make_way_for_overdue_frame();
    }

    void take_ready_items()
    {
        // Before the queue is read, so that no push goes unnoticed.
        work.reset();
        std::vector<work_queue::entry> ready;
        int64_t next_due = 0;
        queue->extract_ready_items(&ready, &next_due);
        for (auto& entry : ready)
            g_work_queue_items.push_back(std::move(entry.item));

        // Both before the first item runs, for the sake of a loop within it.
        timer.set_alarm(next_due);
        if (g_work_queue_items.size() > 1)
            work.set();
    }

    void _px_post_timeout()
    {
        if (g_window_hooks.pre_paint)
            guarded(g_window_hooks.pre_paint);
        request_pre_sleep();
    }

    // Work goes before painting, so a long batch, or items that post one another, would let the windows show nothing.
    void make_way_for_overdue_frame()
    {
        if (is_frame_overdue())
            work.set_priority(frame_priority);
    }

    bool is_frame_overdue() const
    {
        return pre_sleep_requested_at && time_now_milliseconds() - *pre_sleep_requested_at >= frame_ms;
    }

    void on_timer()
    {
        timer.set_alarm(0);
        work.set();
    }

    void pre_sleep_observer()
    {
        pre_sleep.reset();
        pre_sleep_requested_at.reset();
        if (g_window_hooks.pre_sleep && !work_hold::active())
            g_window_hooks.pre_sleep();
    }

    work_queue* queue;
    std::optional<int64_t> pre_sleep_requested_at;
    loop_trigger timer{ G_PRIORITY_DEFAULT, [this] { on_timer(); } };
    loop_trigger work{ G_PRIORITY_DEFAULT, [this] { run_items(); } };
    loop_trigger pre_sleep{ pre_sleep_priority, [this] { pre_sleep_observer(); } };
};

// Never destroyed, like the queue: other threads may post until the process ends.
glib_work_queue_runner& main_runner()
{
    static auto* const g_work_queue_runner = new glib_work_queue_runner(px_get_work_queue());
    return *g_work_queue_runner;
}

int g_holds = 0;
} // namespace

work_queue* px_get_work_queue()
{
    static auto* const g_work_queue = new work_queue;
    return g_work_queue;
}

void px_set_timeout(std::function<void()> function, int ms)
{
    px_get_work_queue()->push_delayed(std::move(function), ms);
}

void px_set_timeout(void (*function)(void*), void* argument, int ms)
{
    px_get_work_queue()->push_delayed(std::make_unique<px_callback_work_item>(function, argument), ms);
}

void start_main_queue()
{
    main_runner();
}

void request_pre_sleep()
{
    main_runner().request_pre_sleep();
}

bool run_overdue_pre_sleep()
{
    return main_runner().run_overdue_pre_sleep();
}

work_hold::work_hold()
{
    ++g_holds;
}

work_hold::~work_hold()
{
    if (--g_holds == 0)
        main_runner().resume();
}

bool work_hold::active()
{
    return g_holds != 0;
}
