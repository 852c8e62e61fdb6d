#include "application/shell/auto_saver.h"

#include "base/clock.h"

#include <utility>

auto_saver::auto_saver(std::function<void()> save, int delay_ms)
    : save(std::move(save)), delay_ms(delay_ms), last_auto_save_time(time_now_milliseconds())
{}

void auto_saver::auto_save_required()
{
    if (!suspended && !std::exchange(auto_save_pending, true))
        post_auto_save(delay_ms);
}

void auto_saver::auto_save_required_now()
{
    if (suspended)
        return;
    auto_save_pending = true;
    last_auto_save_time = 0;
    post_auto_save(0);
}

void auto_saver::post_auto_save(int ms)
{
    next_save.start([this] { auto_save(); }, ms);
}

void auto_saver::auto_save()
{
    if (suspended)
        return;

    // A little less than the delay, so that a timer that was posted right after a save is never too early.
    const int least_spacing_ms = delay_ms - delay_ms / 30;
    const int64_t now = time_now_milliseconds();
    if (now <= last_auto_save_time + least_spacing_ms)
        return post_auto_save(delay_ms);
    last_auto_save_time = now;
    auto_save_pending = false;
    save();
}
