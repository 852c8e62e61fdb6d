#include "zuradev/ui/control/change_marker.h"

#include "ui/control/control.h"
#include "ui/control/coordinates.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

constexpr char comparison_name[] = "changes";

// A repaint of everything may come in several bands, but one of them is the topmost.
bool includes_top_edge(const control& owner, rect area)
{
    const rect visible = to_child_space(owner.clipped_window_space_bounds(), origin_of(owner.window_space_bounds()));
    return area.y1 <= visible.y1 && area.x1 <= visible.x1 && area.x2 >= visible.x2;
}

} // namespace

// The window advances its animations after every event, and before it paints.
class change_marker::comparison final : public control_animation
{
public:
    explicit comparison(change_marker& marker) : marker(marker) {}

    const_substring get_name() const override { return comparison_name; }
    bool advance_time(double) override
    {
        marker.compare();
        return false;
    }

private:
    change_marker& marker;
};

change_marker::change_marker(control& owner, const TextBuffer& shown, std::function<Fingerprint()> take_fingerprint)
    : owner(owner), buffer(shown), take_fingerprint(std::move(take_fingerprint))
{}

void change_marker::mark_changes_dirty()
{
    if (!owner.get_window())
        on_screen.reset();
    else if (!owner.find_animation(comparison_name))
        owner.add_animation(std::make_unique<comparison>(*this));
}

void change_marker::painted(rect area)
{
    if (buffer.isReading() || buffer.editCount() != edit_count)
        on_screen.reset();
    if (!includes_top_edge(owner, area))
        return;

    // Whoever else repaints everything may have changed anything. Mostly it is a scroll, which is spared the cost of
    // a fingerprint: the next edit pays with one whole repaint.
    const bool expected = std::exchange(top_edge_marked, false);
    if (expected && !buffer.isReading() && !owner.find_animation(comparison_name))
        remember(take_fingerprint());
    else
        on_screen.reset();
}

void change_marker::compare()
{
    if (buffer.isReading())
        return;
    if (!on_screen)
    {
        owner.mark_dirty();
        top_edge_marked = true;
        return;
    }

    Fingerprint look = take_fingerprint();
    for (const rect& changed : look.changesSince(*on_screen))
    {
        owner.mark_dirty(changed);
        top_edge_marked |= includes_top_edge(owner, changed);
    }
    remember(std::move(look));
}

void change_marker::remember(Fingerprint look)
{
    on_screen = std::move(look);
    edit_count = buffer.editCount();
}
