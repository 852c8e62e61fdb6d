#include "ui/widgets/scroll_bars.h"

#include "base/clock.h"
#include "ui/control/meta_class.h"
#include "ui/widgets/show_control.h"

namespace
{

constexpr int in_front = -1;
// From the end of the edge at which they start.
constexpr double overlay_inset = 1;

class scroll_corner_control final : public themed_control
{
public:
    const meta_class* get_class() const override
    {
        static const meta_class meta("scroll_corner_control", {}, themed_control::class_get_class());
        return &meta;
    }
};

} // namespace

class scroll_bars::opacity_animation final : public control_animation
{
public:
    static constexpr char name[] = "opacity";

    explicit opacity_animation(scroll_bars* bars) : bars(bars) {}

    const_substring get_name() const override { return name; }
    bool advance_time(double now) override { return bars->update_scroll_bar_opacity(now); }

private:
    scroll_bars* const bars;
};

// A drag may keep a bar for longer than its window lasts.
scroll_bars::~scroll_bars()
{
    set_window(nullptr);
}

point scroll_bars::thickness()
{
    if (!corner)
    {
        vertical_bar = new scroll_bar_control(source, scroll_bar_orientation::vertical);
        horizontal_bar = new scroll_bar_control(source, scroll_bar_orientation::horizontal);
        corner = new scroll_corner_control;
        vertical_bar->set_z_order(in_front);
        horizontal_bar->set_z_order(in_front);
        update_scroll_bar_opacity(time_now_seconds());
    }
    // Their size is the theme's, which they get with the window. One that is taken out loses both.
    set_window(area->get_window());
    return { vertical_bar->calculate_size().min.x, horizontal_bar->calculate_size().min.y };
}

double scroll_bars::vertical_width() const
{
    return vertical_bar && vertical_bar->parent() ? vertical_bar->bounds().width() : 0;
}

void scroll_bars::show(choice wanted)
{
    if (!corner && !wanted.any())
        return;
    const point end{ area->bounds().width(), area->bounds().height() };
    const point inner = end - thickness();
    const double start = overlay ? overlay_inset : 0;
    if (wanted.vertical)
        vertical_bar->set_bounds({ inner.x, start, end.x, wanted.horizontal ? inner.y : end.y });
    if (wanted.horizontal)
        horizontal_bar->set_bounds({ start, inner.y, wanted.vertical ? inner.x : end.x, end.y });
    corner->set_bounds({ inner.x, inner.y, end.x, end.y });

    show_control(area, vertical_bar.get(), wanted.vertical);
    show_control(area, horizontal_bar.get(), wanted.horizontal);
    show_control(area, corner.get(), wanted.vertical && wanted.horizontal && !overlay);
}

void scroll_bars::set_window(window* to)
{
    if (!corner)
        return;
    vertical_bar->set_window(to);
    horizontal_bar->set_window(to);
}

void scroll_bars::set_background(color tint, bool is_light)
{
    if (!corner)
        return;
    corner->set_tint(tint);
    for (scroll_bar_control* bar : { vertical_bar.get(), horizontal_bar.get() })
        for (themed_control* part : std::array<themed_control*, 2>{ bar, bar->puck() })
        {
            part->set_tint(tint);
            set_state(part, state_dark, !is_light, false);
        }
}

void scroll_bars::set_overlay(bool on)
{
    overlay = on;
    if (overlay)
        restart_fade();
    else
        set_opacities(1, 1, 1);
}

void scroll_bars::flash()
{
    if (!overlay)
        return;
    fade.flash(time_now_seconds());
    restart_fade();
}

void scroll_bars::on_mouse_motion()
{
    fade.prolong(time_now_seconds());
}

void scroll_bars::enter_exit_scroll_action(bool began)
{
    if (!overlay)
        return;
    fade.set_gesture(began, time_now_seconds());
    restart_fade();
}

void scroll_bars::enter_exit_bar(const control* bar, bool entered)
{
    last_bar_vertical = vertical_bar.get() == bar;
    fade.count_pointer(entered, time_now_seconds());
    restart_fade();
}

void scroll_bars::restart_fade()
{
    if (update_scroll_bar_opacity(time_now_seconds()) && !area->find_animation(opacity_animation::name))
        area->add_animation(std::make_unique<opacity_animation>(this));
}

bool scroll_bars::update_scroll_bar_opacity(double now)
{
    if (!overlay)
        return false;
    const float opacity = fade.advance(now);
    const float track = fade.shows_track() ? opacity : 0;
    set_opacities(opacity, last_bar_vertical ? track : 0, last_bar_vertical ? 0 : track);
    return fade.is_running();
}

void scroll_bars::set_opacities(float pucks, float vertical_track, float horizontal_track)
{
    if (!corner)
        return;
    vertical_bar->puck()->set_opacity(pucks);
    horizontal_bar->puck()->set_opacity(pucks);
    vertical_bar->set_opacity(vertical_track);
    horizontal_bar->set_opacity(horizontal_track);
}
