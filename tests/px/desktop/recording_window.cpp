#include "tests/px/desktop/recording_window.h"

#include "px/gtk/native_window.h"

#include <gdk/gdkx.h>

#include <sstream>

namespace
{

std::string modifier_names(uint32_t modifiers)
{
    return std::string(modifiers & px_modifier_shift ? "shift+" : "") +
           (modifiers & px_modifier_control ? "ctrl+" : "") + (modifiers & px_modifier_alt ? "alt+" : "") +
           (modifiers & px_modifier_super ? "super+" : "");
}

std::string log_line(const px_event_t& event)
{
    std::ostringstream line;
    char buffer[8];
    if (event.type == px_event_type::key && !event.key.pressed && event.key.key == 0)
        line << "modifiers " << modifier_names(event.key.modifiers);
    else if (event.type == px_event_type::key)
        line << (event.key.pressed ? "down " : "up ") << modifier_names(event.key.modifiers)
             << key_name(event.key.key, buffer);
    else if (event.type == px_event_type::character)
        line << "character " << key_name(event.character.code_point, buffer);
    else if (event.type == px_event_type::command)
        line << "command " << event.command;
    else if (event.type == px_event_type::file_dropped)
        line << "file " << event.file_dropped.path << " at " << int(event.file_dropped.x) << ','
             << int(event.file_dropped.y);
    return line.str();
}

void require(bool condition, const char* what)
{
    if (!condition)
        throw std::runtime_error(what);
}

vector2i device_position(const recording_window& window, point position)
{
    const rect frame = window.frame();
    const int scale = gtk_widget_get_scale_factor(window.get()->view);
    return { int((frame.x1 + position.x) * scale), int((frame.y1 + position.y) * scale) };
}

} // namespace

class recording_window::handler final : public px_window_event_handler
{
public:
    explicit handler(recording_window* owner) : owner(*owner) {}
    ~handler() override { owner.window = nullptr; }

    bool handle_event(px_event_t* event) override
    {
        EXPECT_EQ(event->window, owner.window);
        owner.events.push_back(*event);
        if (std::string line = log_line(*event); !line.empty())
            owner.log.push_back(std::move(line));
        return owner.on_event && owner.on_event(*event);
    }

    void pre_paint() override { owner.pre_paints++; }
    void pre_sleep() override { owner.pre_sleeps++; }
    void paint(px_render_context* context, rect area, const rect* rects, int count) override
    {
        owner.frames.emplace_back(rects, rects + count);
        context->draw_rect(area, paper);
        if (owner.on_paint)
            owner.on_paint(*context);
    }

    bool can_close() override { return !owner.on_can_close || owner.on_can_close(); }
    px_cursor_t calculate_cursor(point) override { return owner.cursor; }
    px_input_client* get_input_client() override { return owner.input_client; }

    unsigned drag_enter(point at, px_shared_data* data, unsigned actions) override
    {
        return drag("enter", at, data, actions);
    }
    unsigned drag_motion(point at, px_shared_data* data, unsigned actions) override
    {
        return drag("motion", at, data, actions);
    }
    void drag_exit(px_shared_data* data) override { drag("exit", {}, data, 0); }
    bool drag_accept(point at, px_shared_data* data, unsigned actions) override
    {
        return drag("accept", at, data, actions) != 0;
    }

private:
    unsigned drag(std::string_view step, point at, px_shared_data* data, unsigned actions)
    {
        return owner.on_drag ? owner.on_drag(step, at, data, actions) : 0;
    }

    recording_window& owner;
};

recording_window::recording_window(point size, uint32_t flags, px_window_t* parent)
    : flags(flags), window(px_create_window(new handler(this), parent, size.x, size.y, "Recording", flags))
{}

recording_window::~recording_window()
{
    // What the callbacks refer to may have gone already.
    on_event = nullptr;
    input_client = nullptr;
    if (window)
        px_destroy_window(window);
}

void recording_window::show()
{
    frames.clear();
    px_show_window(window);
    px_mark_rect_dirty(window, 0, 0, 1, 1); // a texture that has been shown before needs no painting
    require(run_until([&] { return !frames.empty() && ((flags & px_window_popup) || px_has_input_focus(window)); }),
            "the window did not appear");
    settle();
    forget();
}

std::string recording_window::id() const
{
    return std::to_string(gdk_x11_window_get_xid(gtk_widget_get_window(GTK_WIDGET(window->toplevel))));
}

std::string recording_window::move_to(int x, int y) const
{
    const vector2i at = device_position(*this, { double(x), double(y) });
    return " mousemove " + std::to_string(at.x) + ' ' + std::to_string(at.y) + ' ';
}

rect recording_window::frame() const
{
    GdkWindow* view = gtk_widget_get_window(window->view);
    int x = 0, y = 0;
    gdk_window_get_origin(view, &x, &y);
    return { double(x), double(y), double(x + gdk_window_get_width(view)), double(y + gdk_window_get_height(view)) };
}

screen_picture recording_window::picture() const
{
    const vector2i first = device_position(*this, {}),
                   last = device_position(*this, { frame().width(), frame().height() });
    return screen_picture({ first.x, first.y, last.x, last.y });
}

testing::AssertionResult recording_window::shows(point position, color expected) const
{
    color seen;
    const auto matches = [&] {
        const vector2i at = device_position(*this, position);
        seen = screen_picture({ at.x, at.y, at.x + 1, at.y + 1 }).at(0, 0);
        return seen == expected;
    };
    if (run_until(matches))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "at " << position << " is " << seen << ", not " << expected;
}

std::vector<px_event_t> recording_window::events_of(px_event_type type) const
{
    std::vector<px_event_t> found;
    std::ranges::copy_if(events, std::back_inserter(found), [=](const px_event_t& e) { return e.type == type; });
    return found;
}

bool recording_window::wait_for(px_event_type type, size_t count) const
{
    return run_until([&] { return events_of(type).size() >= count; });
}

void recording_window::forget()
{
    events.clear();
    log.clear();
    frames.clear();
}
