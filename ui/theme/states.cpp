#include "ui/theme/states.h"

#include "ui/control/control.h"

namespace
{

constexpr uint64_t file_states = state_file_dark | state_file_medium_dark | state_file_medium | state_file_light;

uint64_t file_state(float brightness)
{
    if (brightness < 0.1f)
        return state_file_dark;
    if (brightness < 0.3f)
        return state_file_medium_dark;
    return brightness < 0.6f ? state_file_medium : state_file_light;
}

} // namespace

void set_state(control* c, uint64_t bits, bool on, bool animate)
{
    if (on)
        c->add_state(bits, animate);
    else
        c->remove_state(bits, animate);
}

void update_color_attributes(control* c, fcolor shade)
{
    c->set_state_flags((c->state_flags() & ~file_states) | file_state(rgb_to_hsv(shade).b), false);
}
