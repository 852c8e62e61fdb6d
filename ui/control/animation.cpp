#include "ui/control/animation.h"

namespace
{

template <class List>
auto find_named(List& running, const_substring name)
{
    return std::ranges::find_if(running, [&](const auto& animation) { return animation->get_name() == name; });
}

} // namespace

void animation_list::add(std::unique_ptr<control_animation> animation)
{
    if (const auto old = find_named(running, animation->get_name()); old != running.end())
        *old = std::move(animation);
    else
        running.insert(running.begin(), std::move(animation));
}

void animation_list::clear(const_substring name)
{
    const auto found = find_named(running, name);
    if (found == running.end())
        return;
    // Its destructor may come back to the list, which must be whole by then.
    const std::shared_ptr<control_animation> cleared = std::move(*found);
    running.erase(found);
}

control_animation* animation_list::find(const_substring name) const
{
    const auto found = find_named(running, name);
    return found == running.end() ? nullptr : found->get();
}

void animation_list::tick(double now)
{
    for (const auto& animation : std::vector(running))
        if (std::ranges::count(running, animation) && !animation->advance_time(now))
            std::erase(running, animation);
}
