#include "application/find/patient_search.h"

#include "base/long_work.h"
#include "px/main_queue.h"
#include "px/window.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr std::chrono::milliseconds slice(10);
// Of searching alone. What is not found by then is not being waited for.
constexpr std::chrono::minutes patience(5);

} // namespace

struct patient_search::search
{
    search(const SP<TextBufferView>& view, SearchSteps steps, listener told)
        : buffer(view->buffer()), edit_count(buffer->editCount()), steps(std::move(steps)), told(std::move(told)),
          looking(this->steps.look)
    {
        if (view->control && view->control->get_px_window())
            window = px_window_lifetime(view->control->get_px_window());
    }

    const SP<TextBuffer> buffer;
    const uint32_t edit_count;
    const SearchSteps steps;
    const listener told;
    std::chrono::milliseconds time_left = patience;
    std::weak_ptr<px_window_t> window;
    sliced_work looking;
};

patient_search::patient_search() = default;

patient_search::~patient_search() = default;

void patient_search::start(const SP<TextBufferView>& view, SearchSteps steps, std::chrono::milliseconds at_once,
                           listener told)
{
    running = std::make_shared<search>(view, std::move(steps), std::move(told));
    go_on_later();
    hurry(at_once);
}

void patient_search::hurry(std::chrono::milliseconds most)
{
    const std::shared_ptr<search> current = running;
    if (!current)
        return;
    // Plugins hear of the outcome, and may close the window to which the listener belongs.
    const auto keep = current->window.lock();
    if (current->edit_count != current->buffer->editCount())
        return give_up("The search has been stopped");
    if (current->looking.go_on(most))
    {
        // First, since what follows may begin another search.
        stop();
        current->told(current->steps.finish());
    }
    else if ((current->time_left -= most) < most)
        give_up("The search takes too long, and has been given up");
}

void patient_search::give_up(const char* message)
{
    stop();
    if (NotificationManager::alive())
        NotificationManager::instance()->statusMessage(message);
}

void patient_search::go_on_later()
{
    px_set_timeout(
        [this, timed = std::weak_ptr(running)] {
            if (timed.expired())
                return;
            hurry(slice);
            if (!timed.expired())
                go_on_later();
        },
        0);
}
