#include "ui/table/tab_control.h"

#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/model/command.h"
#include "ui/table/tabset_control.h"
#include "ui/widgets/drag_events.h"

namespace
{

constexpr double button_gap = 6;
constexpr double min_content_width = 12; // beside a button
// Content that does not fit reaches this far into the gap before the button, or into the margin.
constexpr double gap_overhang = 5;
constexpr double margin_overhang = 2;

constexpr double drag_threshold = 3;
constexpr uint32_t command_modifiers = px_modifier_control | px_modifier_alt | px_modifier_super;

// Waits for the pointer to move far enough for the press to be a drag.
class tab_drag_handler final : public drag_handler
{
public:
    tab_drag_handler(tab_control* tab, point start) : tab(tab), start(start) {}

    drag_result handle_event(const px_event_t* event) override
    {
        if (is_escape_press(event) || is_release_of(event, px_button_t::left))
            return drag_result::finished;
        if (event->type != px_event_type::mouse_motion)
            return drag_result::ignored;
        const point p = { event->mouse_motion.x, event->mouse_motion.y };
        if (tabset_control* tabset = tab->get_tabset(); tabset && length(p - start) > drag_threshold)
            tabset->initiate_drag(tab.get(), p);
        return drag_result::handled;
    }

private:
    const SP<tab_control> tab;
    const point start;
};

class tab_context_menu_command final : public command
{
public:
    explicit tab_context_menu_command(tab_control* tab) : tab(tab) {}

    const char* name() const override { return "context_menu"; }

    void run(const value& args) override
    {
        value event;
        int x = 0, y = 0;
        get_child(args, "event", &event);
        get_child(event, "x", &x);
        get_child(event, "y", &y);
        if (tabset_control* tabset = tab->get_tabset())
            tabset->show_menu({ double(x), double(y) }, tab);
    }

private:
    tab_control* const tab;
};

property_map create_meta_class()
{
    using self = tab_control;
    property_map map = create_property_map();
    add_property<self>(&map, "max_margin_trim", &self::get_max_margin_trim, &self::set_max_margin_trim);
    return map;
}

} // namespace

tab_control::tab_control(SP<control> shown)
    : content(shown ? std::move(shown) : new control), close_button(new button_control)
{
    // The preview of a dragged tab goes from each of its tabs to the next.
    if (control* previous = content->parent())
        previous->remove_child(content.get());
    add_child(content);

    close_button->set_theme_class_name("tab_close_button");
    // The button may outlive the tab, so it asks for its parent.
    close_button->set_on_click([button = close_button.get()] {
        if (auto* tab = static_cast<tab_control*>(button->parent()); tab && tab->get_tabset())
            tab->get_tabset()->close_tab(tab);
    });
    add_child(close_button);
}

const meta_class* tab_control::class_get_class()
{
    static const meta_class meta("tab_control", create_meta_class(), themed_control::class_get_class());
    return &meta;
}

tabset_control* tab_control::get_tabset() const
{
    return dynamic_cast<tabset_control*>(parent());
}

control_size tab_control::calculate_size()
{
    const double button_width = close_button->calculate_size().preferred.x;
    const point button_room = { button_width > 0 ? button_width + button_gap : 0, 0 };
    return { .preferred = margin_size() + content->calculate_size().preferred + button_room };
}

void tab_control::on_child_size_dirty(control*)
{
    mark_layout_dirty();
    report_size_change(this);
}

rect tab_control::trimmed_margin()
{
    rect margin = get_content_margin();
    const double missing = calculate_size().preferred.x - bounds().width();
    if (missing > 0)
    {
        const double trim = std::min(missing / 2, max_margin_trim);
        margin.x1 = std::max(margin.x1 - std::ceil(trim), 0.0);
        margin.x2 = std::max(margin.x2 - trim, 0.0);
    }
    return margin;
}

void tab_control::on_layout()
{
    themed_control::on_layout();
    close_button->calculate_bounds();
    const double button_width = close_button->bounds().width();
    const point wanted = content->calculate_size().preferred;
    const rect margin = trimmed_margin();
    const double inner_right = bounds().width() - margin.x2;

    const bool has_button = button_width > 0 && inner_right - margin.x1 >=
                                                    button_width + button_gap + std::min(wanted.x, min_content_width);
    const double button_x = has_button ? inner_right - button_width : std::ceil(bounds().width()) + 1;

    double right = has_button ? button_x - button_gap : inner_right;
    if (wanted.x > right - margin.x1)
        right += has_button ? gap_overhang : margin_overhang;

    const double height = wanted.y != 0 ? wanted.y : content->bounds().height();
    const double y = margin.y1 + std::max(0.0, std::floor((bounds().height() - margin_size().y - height) / 2));
    content->set_bounds({ margin.x1, y, std::ceil(right), y + height });
    close_button->set_position({ button_x, y });
}

bool tab_control::handle_event(const px_event_t* event)
{
    if (themed_control::handle_event(event))
        return true;
    tabset_control* const tabset = get_tabset();
    if (!tabset || event->type != px_event_type::mouse_button)
        return false;
    if (is_release_of(event, px_button_t::middle))
    {
        tabset->close_tab(this);
        return true;
    }

    const px_mouse_button_event_t& press = event->mouse_button;
    if (is_release(event) || press.button != px_button_t::left || (press.modifiers & command_modifiers))
        return false;
    tabset->select_tab(this, select_tab_always_notify);
    if (window* w = get_window())
        w->begin_drag(new tab_drag_handler(this, { press.x, press.y }));
    return true;
}

void tab_control::create_commands(command_list* commands)
{
    commands->push_back(std::make_unique<tab_context_menu_command>(this));
}
