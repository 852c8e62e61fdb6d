#include "ui/model/observable.h"

observer::~observer()
{
    while (!watched.empty())
        watched.back()->remove_observer(this);
}

void observer::watch(base_observable* subject)
{
    subject->add_observer(this);
}

void observer::notify()
{
    // A copy runs, because the function may replace itself or destroy its observer.
    if (std::function<void()> function = on_change)
        function();
}

base_observable::~base_observable()
{
    watchers.for_each([this](observer* watcher) { std::erase(watcher->watched, this); });
}

void base_observable::add_observer(observer* watcher)
{
    watchers.add(watcher, watcher);
    watcher->watched.push_back(this);
}

void base_observable::remove_observer(observer* watcher)
{
    watchers.remove(watcher);
    std::erase(watcher->watched, this);
}

std::vector<observer*> base_observable::observers() const
{
    std::vector<observer*> list;
    watchers.for_each([&](observer* watcher) { list.push_back(watcher); });
    return list;
}

// The collected observers watch the transaction, so that one that is destroyed before the commit leaves it.
void transaction::add_observers(const std::vector<observer*>& list)
{
    for (observer* watcher : list)
        if (!watchers.contains(watcher))
            add_observer(watcher);
}

void transaction::commit()
{
    watchers.for_each([this](observer* watcher) {
        remove_observer(watcher);
        watcher->notify();
    });
}
