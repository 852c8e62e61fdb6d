#include "ui/widgets/drag_operation.h"

#include "px/render_context.h"
#include "ui/control/routing.h"
#include "ui/widgets/drag_events.h"

namespace
{

constexpr uint32_t image_window_flags =
    px_window_secondary | px_window_popup | px_window_borderless | px_window_transparent;

// Shows a texture, and owns a reference to it: its window closes a moment after the drag has ended.
class image_control : public control
{
public:
    explicit image_control(unsigned texture) : texture(texture) {}
    ~image_control() override { px_release_texture(texture); }

    void draw(px_render_context* context, rect) override
    {
        context->draw_rect(local_bounds(), fill_mode(texture, fill_mode::repeat_type::stretch));
    }

private:
    const unsigned texture;
};

point position_in(window* w, point screen)
{
    return screen - px_window_position(w->px_window());
}

} // namespace

void drag_source::abandon_drag()
{
    if (operation)
        operation->release_source();
}

drag_operation::drag_operation(window* source_window, drag_picture picture, drag_source* source,
                               std::unique_ptr<drag_data> payload, point p, point grab)
    : source_window(source_window), source(source), payload(std::move(payload)), grab_offset(grab)
{
    source->abandon_drag();
    source->operation = this;

    image_window = window::create(picture.size.x, picture.size.y, "", image_window_flags,
                                  new image_control(picture.texture), nullptr);
    if (image_window)
        image_window->set_handler(this);
    show_image(to_screen(p), false);
}

drag_operation::~drag_operation()
{
    cancel();
    if (!image_window)
        return;
    px_hide_window(image_window->px_window());
    image_window->set_handler(nullptr);
    image_window->close();
}

drag_result drag_operation::handle_event(const px_event_t* event)
{

    if (is_escape_press(event) || !source || !source->has_dragged_item())
    {
        cancel();
        return drag_result::finished;
    }
    if (event->type == px_event_type::mouse_motion)
    {
        move_to(to_screen({ event->mouse_motion.x, event->mouse_motion.y }));
        return drag_result::handled;
    }
    if (is_release_of(event, px_button_t::left))
    {
        drop(to_screen({ event->mouse_button.x, event->mouse_button.y }));
        return drag_result::finished;
    }
    return drag_result::ignored;
}

window* drag_operation::find_window(point screen) const
{
    const std::vector<window*> windows = window::get_windows();
    for (auto w = windows.rbegin(); w != windows.rend(); ++w)
    {
        if (*w == image_window || !(*w)->px_window())
            continue;
        if (px_is_window_on_current_desktop_space((*w)->px_window()) &&
            px_window_outer_frame((*w)->px_window()).contains(screen))
            return *w;
    }
    return nullptr;
}

point drag_operation::to_screen(point p) const
{
    px_window_t* const native = source_window->px_window();
    return native ? px_window_position(native) + p : p;
}

void drag_operation::move_to(point screen)
{
    window* const under = find_window(screen);
    const point position = under ? position_in(under, screen) : point();
    if (!update_target(under, position))
        leave_target();
    // Leaving a target may have closed the window.
    if (!target && under && under == find_window(screen))
        target =
            route_message_using_position(drag_enter_message{ position, this }, under->get_root_control(), position);
    show_image(screen, !target);
}

bool drag_operation::update_target(window* under, point position)
{
    return target && under && target->get_window() == under && target->window_space_bounds().contains(position) &&
           target->hit_test(target->to_local(position)) &&
           target->handle_message(drag_update_message{ position, this });
}

void drag_operation::leave_target()
{
    if (const SP<control> left = std::exchange(target, nullptr))
        left->handle_message(drag_exit_message{ {}, this });
}

void drag_operation::drop(point screen)
{
    window* const under = find_window(screen);
    const point position = under ? position_in(under, screen) : point();
    if (!under && !target)
        return release_source()->drag_air_dropped(screen - grab_offset, payload.get());

    // The source gives its item away first, so the target must still be there to take it.
    if (!update_target(under, position) || !source)
        return cancel();
    const SP<control> taker = std::exchange(target, nullptr);
    release_source()->drag_accepted();
    taker->handle_message(drag_accept_message{ position, this });
}

void drag_operation::cancel()
{
    leave_target();
    if (drag_source* const told = release_source())
        told->drag_cancelled();
}

drag_source* drag_operation::release_source()
{
    if (source)
        source->operation = nullptr;
    return std::exchange(source, nullptr);
}

void drag_operation::show_image(point screen, bool show)
{
    if (!image_window)
        return;
    px_window_t* const native = image_window->px_window();
    px_set_window_position(native, screen - grab_offset, false);
    if (std::exchange(image_shown, show) == show)
        return;
    if (show)
        px_show_window_without_focus(native);
    else
        px_hide_window(native);
}

void begin_drag(window* w, drag_picture picture, drag_source* source, std::unique_ptr<drag_data> payload, point p,
                point grab)
{
    const auto operation = make_sp<drag_operation>(w, picture, source, std::move(payload), p, grab);
    w->begin_drag(operation);
    const px_event_t motion = { .type = px_event_type::mouse_motion, .mouse_motion = { .x = p.x, .y = p.y } };
    operation->handle_event(&motion);
}
