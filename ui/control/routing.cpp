#include "ui/control/routing.h"

#include "ui/control/coordinates.h"

#include <ranges>

namespace
{

// A control on a message's route, and where it stood when the message set out.
struct station
{
    explicit station(SP<control> c)
        : target(std::move(c)), had_parent(target->parent()), had_window(target->get_window())
    {}

    bool has_left() const { return (had_parent && !target->parent()) || (had_window && !target->get_window()); }

    SP<control> target;
    bool had_parent;
    bool had_window;
};

using route = std::vector<station>;
using pass = bool (message_handler::*)(ui_message);

template <class Stations>
SP<control> offer(ui_message message, const Stations& stations, pass handler)
{
    for (const station& s : stations)
        if (!s.has_left() && (s.target.get()->*handler)(message))
            return s.target;
    return {};
}

// The innermost control first.
route focus_route(control* root)
{
    std::vector<SP<control>> chain;
    if (root)
        root->add_to_focus_chain(&chain);
    return route(chain.rbegin(), chain.rend());
}

// The position is in the parent's coordinates.
bool is_hit(control& child, point position)
{
    return child.bounds().contains(position) && child.hit_test(position - origin_of(child.bounds()));
}

void collect_hits(control* top, point position, std::vector<SP<control>>* out)
{
    out->push_back(top);
    const size_t without_children = out->size();
    for (const SP<control>& child : top->children() | std::views::reverse)
        if (is_hit(*child, position))
        {
            if (child->covers_siblings())
                out->resize(without_children);
            collect_hits(child.get(), position - origin_of(child->bounds()), out);
        }
}

} // namespace

SP<control> route_message_using_input_focus(ui_message message, control* root)
{
    const route stations = focus_route(root);
    const SP<control> taker = offer(message, stations, &message_handler::pre_handle_message);
    return taker ? taker : offer(message, stations, &message_handler::handle_message);
}

SP<control> pre_route_message_using_input_focus(ui_message message, control* root)
{
    return offer(message, focus_route(root), &message_handler::pre_handle_message);
}

SP<control> post_route_message_using_input_focus(ui_message message, control* root)
{
    return offer(message, focus_route(root), &message_handler::handle_message);
}

SP<control> route_message_using_position(ui_message message, control* root, point position)
{
    std::vector<SP<control>> hits;
    find_controls_at_position_including_siblings(root, position, &hits);
    const route stations(hits.begin(), hits.end());
    const SP<control> taker = offer(message, stations, &message_handler::pre_handle_message);
    return taker ? taker : offer(message, stations | std::views::reverse, &message_handler::handle_message);
}

void find_controls_at_position(control* root, point position, std::vector<SP<control>>* out)
{
    if (root)
        root->update_layout();
    for (control* c = root; c;)
    {
        out->push_back(c);
        const auto hit =
            std::ranges::find_if(c->children(), [&](const auto& child) { return is_hit(*child, position); });
        if (hit == c->children().end())
            return;
        c = hit->get();
        position = position - origin_of(c->bounds());
    }
}

void find_controls_at_position_including_siblings(control* root, point position, std::vector<SP<control>>* out)
{
    if (!root)
        return;
    root->update_layout();
    collect_hits(root, position, out);
}
