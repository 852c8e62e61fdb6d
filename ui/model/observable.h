// Values that tell their observers when they change. Either side may be destroyed first, even during a notification.
#pragma once

#include "base/callback_list.h"

class base_observable;

// Runs a function whenever something that it watches has changed.
class observer
{
public:
    observer() = default;
    explicit observer(std::function<void()> on_change) : on_change(std::move(on_change)) {}
    observer(const observer&) = delete;
    observer& operator=(const observer&) = delete;
    ~observer();

    void set_on_change(std::function<void()> function) { on_change = std::move(function); }
    void clear_on_change() { on_change = nullptr; }

    // A subject that is watched twice notifies twice.
    void watch(base_observable* subject);
    void notify();

private:
    friend class base_observable;

    std::function<void()> on_change;
    std::vector<base_observable*> watched;
};

// The observers of one thing, in the order in which they were added.
class base_observable
{
public:
    void add_observer(observer* watcher);
    // Removes the observer, however often it was added.
    void remove_observer(observer* watcher);
    std::vector<observer*> observers() const;

protected:
    base_observable() = default;
    ~base_observable();

    tagged_list<observer*> watchers;
};

// Collects the observers of several changes and notifies each once, at the end of its scope at the latest.
class transaction : base_observable
{
public:
    ~transaction() { commit(); }

    void add_observers(const std::vector<observer*>& list);
    void commit();
};

// A value that is observed. Setting it to what it is tells nobody.
template <class T>
class observable : public base_observable
{
public:
    explicit observable(T initial = T()) : current(std::move(initial)) {}

    const T& get() const { return current; }

    void set(T next)
    {
        if (store(std::move(next)))
            watchers.for_each([](observer* watcher) { watcher->notify(); });
    }
    // Leaves the notification to the transaction.
    void set(T next, transaction& changes)
    {
        if (store(std::move(next)))
            changes.add_observers(observers());
    }

private:
    bool store(T&& next)
    {
        if (next == current)
            return false;
        current = std::move(next);
        return true;
    }

    T current;
};
