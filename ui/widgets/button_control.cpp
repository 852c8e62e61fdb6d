#include "ui/widgets/button_control.h"

#include "base/string_buffer.h"
#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/input/input_automata.h"
#include "ui/widgets/drag_events.h"
#include "ui/widgets/label_control.h"
#include "ui/widgets/tool_tip.h"
#include "ui/window/window.h"

namespace
{

// From the press on a button to the release, or to Escape.
class button_drag_handler final : public drag_handler
{
public:
    explicit button_drag_handler(button_control* pressed) : button(pressed) { button->add_state(state_pressed, true); }
    ~button_drag_handler() override { button->remove_state(state_pressed, true); }

    drag_result handle_event(const px_event_t* event) override
    {
        if (event->type == px_event_type::mouse_motion)
        {
            set_state(button.get(), state_hover, is_on_button({ event->mouse_motion.x, event->mouse_motion.y }), true);
            return drag_result::handled;
        }
        if (!is_release_of(event, px_button_t::left))
            return is_escape_press(event) ? drag_result::finished : drag_result::ignored;
        if (is_on_button({ event->mouse_button.x, event->mouse_button.y }))
            button->click(event->mouse_button.modifiers);
        return drag_result::finished;
    }

private:
    bool is_on_button(point in_window) const
    {
        return button->get_window() && button->window_space_bounds().contains(in_window) &&
               button->hit_test(button->to_local(in_window));
    }

    const SP<button_control> button;
};

// Empty when nothing is bound to the command.
std::string describe_keys(window* shown, const char* command)
{
    const binding_map* map = shown && command ? shown->get_input_automata()->get_binding_map() : nullptr;
    const binding* bound = map ? map->binding_for_command(command) : nullptr;
    if (!bound)
        return {};
    string_buffer text;
    return key_sequence_description(bound->keys.data(), bound->keys.data() + bound->keys.size(), &text);
}

property_map create_meta_class()
{
    property_map map = create_property_map();
    add_property<button_control>(&map, "min_size", &button_control::get_min_size, &button_control::set_min_size);
    return map;
}

} // namespace

const meta_class* button_control::class_get_class()
{
    static const meta_class meta("button_control", create_meta_class(), themed_control::class_get_class());
    return &meta;
}

void button_control::set_text(const std::string& text)
{
    if (!first_child())
    {
        add_child(new label_control(text));
        on_child_size_dirty(first_child());
    }
    else if (first_child()->get_class() == label_control::class_get_class())
        static_cast<label_control*>(first_child())->set_text(text);
}

void button_control::set_on_click(std::function<void()> function)
{
    click_function = nullptr;
    if (function)
        click_function = [function = std::move(function)](unsigned) { function(); };
}

void button_control::click(unsigned modifiers)
{
    add_state(state_clicked, true);
    remove_state(state_clicked, true);
    // A copy, since the function may replace itself or end the button.
    if (const auto function = click_function)
        function(modifiers);
}

void button_control::calculate_bounds()
{
    const point size = calculate_size().min;
    set_bounds({ bounds().x1, bounds().y1, bounds().x1 + size.x, bounds().y1 + size.y });
}

// It grows sideways only, so that the buttons of one column are equally wide.
control_size button_control::calculate_size()
{
    const control_size content = first_child() ? first_child()->calculate_size() : control_size{};
    const point min = point{ std::max(min_size.x, content.min.x), std::max(min_size.y, content.min.y) } + margin_size();
    return { min, { control_size::unbounded, min.y }, content.preferred + margin_size() };
}

void button_control::on_layout()
{
    if (control* child = first_child())
    {
        const rect room = content_bounds();
        const point size = child->calculate_size().preferred;
        const double x = room.x1 + std::floor((room.width() - size.x) / 2);
        const double y = room.y1 + std::floor((room.height() - size.y) / 2);
        child->set_bounds({ x, y, x + size.x, y + size.y });
    }
    themed_control::on_layout();
}

void button_control::on_child_size_dirty(control*)
{
    report_size_change(this);
    mark_layout_dirty();
}

bool button_control::handle_event(const px_event_t* event)
{
    if (event->type != px_event_type::mouse_button || event->mouse_button.button != px_button_t::left)
        return false;
    if (!is_release(event) && get_window())
        get_window()->begin_drag(new button_drag_handler(this));
    return true;
}

control* button_control::get_tool_tip()
{
    const std::string keys = describe_keys(get_window(), command_name);
    if (keys.empty() || tool_tip_text.empty())
        return make_tool_tip(tool_tip_text + keys);
    return make_tool_tip(tool_tip_text + " (" + keys + ")");
}
