#pragma once

#include "base/callback_list.h"
#include "px/geometry.h"

class control;

// The numbers that a scroll bar shows and changes.
class scroll_data_source
{
public:
    class subscriber
    {
    public:
        virtual void on_scroll_data_updated() = 0;
        // The source is going, and may not be asked anything any more.
        virtual void on_scroll_source_destroyed() {}

    protected:
        ~subscriber() = default;
    };

    // Subscribers are borrowed; one that ends before its source removes itself.
    void add_subscriber(subscriber* added) { subscribers.add(added, added); }
    void remove_subscriber(subscriber* removed) { subscribers.remove(removed); }

    virtual void set_scroll_position(point position, bool animate) = 0;
    // Where the content is now or, unless `current`, where it is heading.
    virtual point get_position(bool current) = 0;
    // The size of the content.
    virtual point get_range() = 0;
    virtual point get_view_size() = 0;
    virtual point get_step_size() = 0;

    virtual void mouse_enter_exit_scroll_bar(control* /*bar*/, bool /*entered*/) {}

protected:
    ~scroll_data_source()
    {
        subscribers.for_each([](subscriber* s) { s->on_scroll_source_destroyed(); });
    }

    void notify_subscribers() const
    {
        subscribers.for_each([](subscriber* s) { s->on_scroll_data_updated(); });
    }

private:
    tagged_list<subscriber*> subscribers;
};

// A source that holds its numbers itself, for what scrolls without a scroll area.
class base_scroll_data_source : public scroll_data_source
{
public:
    // Tells the subscribers, if anything differs.
    void update_scroll_data(point position, point target_position, point range, point view_size)
    {
        const scroll_data next{ position, target_position, range, view_size };
        if (next == data)
            return;
        data = next;
        notify_subscribers();
    }

    point get_position(bool current) override { return current ? data.position : data.target_position; }
    point get_range() override { return data.range; }
    point get_view_size() override { return data.view_size; }

protected:
    ~base_scroll_data_source() = default;

private:
    struct scroll_data
    {
        bool operator==(const scroll_data&) const = default;

        point position, target_position, range, view_size;
    };

    scroll_data data;
};
