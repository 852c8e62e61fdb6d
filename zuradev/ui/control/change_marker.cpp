#include "zuradev/ui/control/change_marker.h"

#include "ui/window/window.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

change_marker::change_marker(control& owner, const TextBuffer& shown, std::function<Fingerprint()> take_fingerprint)
    : owner(owner), buffer(shown), take_fingerprint(std::move(take_fingerprint))
{}

void change_marker::mark_changes_dirty()
{
    comparison_due = true;
    if (owner.get_window())
        owner.get_window()->call_before_paint(&owner);
}

void change_marker::compare()
{
    if (buffer.isReading())
        return;
    Fingerprint look = take_fingerprint();
    for (const rect& changed : on_screen ? look.changesSince(*on_screen) : std::vector{ look.area })
        owner.mark_dirty(changed);
    on_screen = std::move(look);
    edit_count = buffer.editCount();
    comparison_due = false;
}

// Some rows now show what the last comparison has not seen, as within an action that is still open.
void change_marker::painted()
{
    if (comparison_due || buffer.isReading() || buffer.editCount() != edit_count)
        on_screen.reset();
}
