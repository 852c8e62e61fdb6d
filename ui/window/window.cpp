#include "ui/window/window.h"

#include "base/log.h"
#include "base/numeric.h"
#include "ui/control/draw_controls.h"
#include "ui/control/routing.h"
#include "ui/window/animation_timer.h"
#include "ui/window/key_dispatch.h"
#include "ui/window/mouse_dispatch.h"
#include "ui/window/system_drop.h"
#include "ui/window/window_timer.h"

bool g_log_commands = false;
bool g_log_input = false;

namespace
{

// Never destroyed, like the platform's windows that are still open at the end.
auto& g_all_windows = *new std::vector<window*>;

// A window is deleted as soon as it has closed and nobody is calling it. The platform holds it during its own calls;
// the other operations that run the code of controls lock the lifetime.
class window_impl final : public window
{
public:
    window_impl(SP<control> root, const theme* look) : root(std::move(root)), look(look) {}
    ~window_impl() override;
    void attach(px_window_t* created);

    bool handle_event(px_event_t* event) override;
    void paint(px_render_context* context, rect area, const rect* dirty, int count) override;
    void pre_paint() override;
    void pre_sleep() override;
    bool can_close() override;
    px_cursor_t calculate_cursor(point position) override { return mouse.calculate_cursor(position); }
    px_input_client* get_input_client() override;

    unsigned drag_enter(point position, px_shared_data* data, unsigned operations) override
    {
        return drag_motion(position, data, operations);
    }
    unsigned drag_motion(point position, px_shared_data* data, unsigned operations) override
    {
        return drop.motion(root.get(), position, data, operations);
    }
    void drag_exit(px_shared_data* data) override { drop.exit(data); }
    bool drag_accept(point position, px_shared_data* data, unsigned operations) override
    {
        return drop.accept(position, data, operations);
    }

    void set_handler(window_handler* to) override { handler = to; }
    void close() override;
    px_window_t* px_window() const override { return native; }
    control* get_root_control() const override { return root.get(); }

    void set_theme(const theme* to) override;
    const theme* get_theme() const override { return look; }

    void mark_dirty() override;
    void mark_dirty(rect area) override;
    void call_before_paint(control* waiting) override;

    input_automata* get_input_automata() override { return &keys.automata; }
    const input_automata* get_input_automata() const override { return &keys.automata; }
    pointer_automata* get_pointer_automata() override { return &mouse.automata; }
    void clear_input_state() override;

    void begin_drag(SP<drag_handler> drag) override;
    void end_drag() override;
    bool is_dragging() const override { return bool(mouse.drag()); }

    void add_animating_control(control* animating) override { timer.add(animating); }
    void remove_animating_control(control* animating) override { timer.remove(animating); }
    bool is_animating() const override { return timer.has_controls(); }

private:
    bool dispatch(const px_event_t& event);
    void on_closed(void (window_handler::*news)(window*));
    void on_focus_gained();
    void tell_focused_path(void (control::*news)());
    void fit_root();
    void update_layout();

    px_window_t* native = nullptr;
    std::weak_ptr<px_window_t> lifetime;
    window_handler* handler = nullptr;
    bool closing = false;
    const SP<control> root;
    const theme* look;
    std::map<control*, SP<control>> waiting_for_paint; // thousands of closed ones may be among them

    key_dispatch keys{ *this };
    mouse_dispatch mouse{ *this };
    system_drop drop;
    animation_timer timer{ *this, [this] { return mouse.drag(); } };
};

window_impl::~window_impl()
{
    native = nullptr;
    std::erase(g_all_windows, this);
    mouse.end_drag();
    if (root && root->get_window() == this)
        root->set_window(nullptr);
}

void window_impl::attach(px_window_t* created)
{
    native = created;
    lifetime = px_window_lifetime(created);
    g_all_windows.push_back(this);
    if (!root)
        return;
    root->set_window(this);
    fit_root();
}

bool window_impl::handle_event(px_event_t* event)
{
    if (!native)
        return false;
    const auto keep = lifetime.lock();
    if (mouse.offer_to_drag(*event))
        return true;
    if (event->type == px_event_type::window_close)
    {
        on_closed(event->window_close.destroyed ? &window_handler::on_destroyed : &window_handler::on_close);
        return true;
    }
    if (event->type != px_event_type::mouse_motion && event->type != px_event_type::mouse_left)
        mouse.invalidate_tracking_rects();
    return root && native && dispatch(*event);
}

bool window_impl::dispatch(const px_event_t& event)
{
    using enum px_event_type;
    switch (event.type)
    {
    case key:
    case character: return keys.handle_key(event);
    case px_event_type::command: return keys.handle_command(event.command);

    case mouse_button: return mouse.handle_button(event);
    case scroll: return mouse.handle_scroll(event);
    case mouse_motion: mouse.handle_motion(event); return true;
    case mouse_left: mouse.handle_leave(); return true;
    case file_dropped:
        return bool(route_message_using_position(event_message{ &event }, root.get(),
                                                 { event.file_dropped.x, event.file_dropped.y }));

    case resize: fit_root(); return true;
    case focus_gained: on_focus_gained(); return true;
    case focus_lost:
        mouse.hide_tool_tip();
        tell_focused_path(&control::input_focus_lost);
        return true;

    case get_selection:
    case set_selection:
    case full_screen_enter:
    case full_screen_exit: return bool(route_message_using_input_focus(event_message{ &event }, root.get()));

    case drag_cancelled:
    case window_close: break;
    }
    return false;
}

void window_impl::on_closed(void (window_handler::*news)(window*))
{
    // A document that another window shows too must not be left in the middle of a prediction.
    clear_input_state();
    mouse.hide_tool_tip();
    if (handler)
        (handler->*news)(this);
    native = nullptr;
    std::erase(g_all_windows, this);
    // Nobody tells a closed window of the next theme, and a caller may keep it for as long as a dialog is open.
    look = nullptr;
}

void window_impl::on_focus_gained()
{
    std::erase(g_all_windows, this);
    g_all_windows.push_back(this);
    clear_input_state();
    tell_focused_path(&control::input_focus_gained);
}

void window_impl::tell_focused_path(void (control::*news)())
{
    for (SP<control> c = root; c; c = c->focused_child())
        (c.get()->*news)();
}

void window_impl::fit_root()
{
    if (!native)
        return;
    const point size = px_window_size(native);
    root->set_bounds({ 0, 0, size.x, size.y });
}

void window_impl::update_layout()
{
    if (root)
        root->update_layout();
}

void window_impl::paint(px_render_context* context, rect area, const rect* dirty, int count)
{
    if (root)
        draw_controls(context, root.get(), area, {}, dirty, count);
}

void window_impl::pre_paint()
{
    timer.tick_animations();
    update_layout();
}

void window_impl::pre_sleep()
{
    update_layout();
    mouse.layout_updated();
    for (const auto& [waiting, held] : std::exchange(waiting_for_paint, {}))
        if (waiting->get_window() == this)
            waiting->before_paint();
}

bool window_impl::can_close()
{
    const auto keep = lifetime.lock();
    clear_input_state();
    return !handler || handler->can_close(this);
}

px_input_client* window_impl::get_input_client()
{
    // What is typed on is for a window that stays.
    if (closing)
        return nullptr;
    const auto keep = lifetime.lock();
    get_input_client_message query;
    // The first pass may move the focus.
    if (!pre_route_message_using_input_focus(query, root.get()))
        post_route_message_using_input_focus(query, root.get());
    return query.client;
}

void window_impl::close()
{
    if (std::exchange(closing, true))
        return;
    const auto destroy = [this] {
        if (native)
            px_destroy_window(native);
    };
    set_window_timeout(*this, destroy, 0);
}

void window_impl::set_theme(const theme* to)
{
    if (std::exchange(look, to) == to)
        return;
    const auto keep = lifetime.lock();
    mouse.theme_changed();
    if (root)
        root->recurse_theme_changed();
}

void window_impl::mark_dirty()
{
    if (root)
        mark_dirty(root->bounds());
}

void window_impl::mark_dirty(rect area)
{
    if (native && !area.empty())
        px_mark_rect_dirty(native, truncate_to<int>(std::floor(area.x1)), truncate_to<int>(std::floor(area.y1)),
                           truncate_to<int>(std::ceil(area.x2)), truncate_to<int>(std::ceil(area.y2)));
}

void window_impl::call_before_paint(control* waiting)
{
    waiting_for_paint.try_emplace(waiting, waiting);
}

void window_impl::clear_input_state()
{
    const auto keep = lifetime.lock();
    keys.clear_input_state();
}

void window_impl::begin_drag(SP<drag_handler> drag)
{
    const auto keep = lifetime.lock();
    mouse.begin_drag(std::move(drag));
    timer.setup_animation();
}

void window_impl::end_drag()
{
    const auto keep = lifetime.lock();
    mouse.end_drag();
}

} // namespace

window* window::create(window* parent, double width, double height, const char* title, uint32_t flags, SP<control> root,
                       const theme* look)
{
    auto created = std::make_unique<window_impl>(std::move(root), look);
    px_window_t* native =
        px_create_window(created.get(), parent ? parent->px_window() : nullptr, width, height, title, flags);
    if (!native)
    {
        log_helper() << "px_create_window failed";
        return nullptr;
    }
    window_impl* owned_by_native = created.release();
    owned_by_native->attach(native);
    return owned_by_native;
}

window* window::create(double width, double height, const char* title, uint32_t flags, SP<control> root,
                       const theme* look)
{
    return create(nullptr, width, height, title, flags, std::move(root), look);
}

std::vector<window*> window::get_windows()
{
    return g_all_windows;
}
