#include "ui/window/window_timer.h"

#include "px/main_queue.h"
#include "ui/window/window.h"

void set_window_timeout(const window& owner, std::function<void()> function, int ms)
{
    if (!owner.px_window())
        return;
    px_set_timeout(
        [timer_token = px_window_lifetime(owner.px_window()), function = std::move(function)] {
            if (const auto alive = timer_token.lock())
                function();
        },
        ms);
}
