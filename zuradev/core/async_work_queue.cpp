#include "zuradev/core/async_work_queue.h"

#include "px/main_queue.h"

void AsyncWorkQueue::pushCallback(std::function<void()> callback)
{
    px_set_timeout(std::move(callback), 0);
}
