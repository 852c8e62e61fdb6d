#include "ui/table/tabset_control.h"

#include "base/clock.h"
#include "base/numeric.h"
#include "px/event.h"
#include "px/render_context.h"
#include "ui/control/draw_controls.h"
#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/table/drag_data_source.h"
#include "ui/table/tab_widths.h"
#include "ui/widgets/key_frame_animation.h"

#include <numeric>

namespace
{

constexpr double slide_time = 0.2;
constexpr double rise_time = 0.15; // after the others have made room
constexpr double sink_time = 0.15;
constexpr int selected_z_order = -1;
constexpr double max_metric = 4096; // against the numbers of an absurd theme

property_map create_meta_class()
{
    using self = tabset_control;
    property_map map = create_property_map();
    add_property<self>(&map, "tab_width", &self::get_tab_width, &self::set_tab_width);
    add_property<self>(&map, "tab_min_width", &self::get_tab_min_width, &self::set_tab_min_width);
    add_property<self>(&map, "tab_height", &self::get_tab_height, &self::set_tab_height);
    add_property<self>(&map, "tab_overlap", &self::get_tab_overlap, &self::set_tab_overlap);
    add_property<self>(&map, "mouse_wheel_switch", &self::get_mouse_wheel_switch, &self::set_mouse_wheel_switch);
    return map;
}

// In the pixels of the finest screen. The strip is drawn too, since without a compositor all that is clear would be
// black.
drag_picture take_picture(tabset_control* strip, control* shown)
{
    const rect area = shown->local_bounds();
    const auto whole = [](double extent) { return std::clamp(std::ceil(extent), 1.0, max_metric); };
    const point size = { whole(area.width()), whole(area.height()) };
    double scale = 1;
    for (const px_screen_t& screen : px_screen_geometry())
        scale = std::max(scale, screen.scale_factor);

    const unsigned texture = px_create_texture(int(size.x * scale), int(size.y * scale), true);
    if (px_render_context* context = px_render_to_texture(texture, scale))
    {
        shown->update_layout();
        const point corner = { shown->bounds().x1, shown->bounds().y1 };
        context->translate(-corner.x, -corner.y);
        strip->draw(context, shown->bounds());
        context->translate(corner.x, corner.y);
        draw_controls(context, shown, area);
        px_destroy_render_context(context);
    }
    return { texture, size };
}

void slide_to(tab_control* tab, const rect& target, double now)
{
    const rect from = tab->bounds(), destination = destination_bounds(tab);
    if (destination.x1 != target.x1)
    {
        tab->clear_animation(position_animation::name_for(axis::vertical));
        tab->set_position({ from.x1, target.y1 });
        animate_position(tab, axis::horizontal, { { now, from.x1 }, { now + slide_time, target.x1 } });
    }
    if (destination.width() != target.width())
        animate_size(tab, axis::horizontal, { { now, from.width() }, { now + slide_time, target.width() } });
}

} // namespace

tabset_control::tabset_control(table_data_source* rows)
{
    set_source(rows);
}

tabset_control::~tabset_control()
{
    // Neither the drag nor its rows may report to a strip that is half gone.
    abandon_drag();
    if (drag_rows)
        drag_rows->leave_source();
    leave_source();
}

const meta_class* tabset_control::class_get_class()
{
    static const meta_class meta("tabset_control", create_meta_class(), themed_control::class_get_class());
    return &meta;
}

void tabset_control::set_source(table_data_source* rows)
{
    abandon_drag();
    finish_drag();
    leave_source();
    if (rows)
        rows->set_subscriber(this);
    reload_tabs();
}

void tabset_control::set_metric(double* metric, double wanted)
{
    if (std::abs(wanted) <= max_metric && std::exchange(*metric, wanted) != wanted)
        mark_layout_dirty();
}

void tabset_control::set_tab_height(double height)
{
    if (height == tab_height)
        return;
    set_metric(&tab_height, height);
    report_size_change(this);
}

tab_control* tabset_control::get_tab(int index) const
{
    return index >= 0 && index < get_num_tabs() ? tabs[index].tab.get() : nullptr;
}

int tabset_control::row_for_tab_control(const tab_control* tab) const
{
    const auto entry = std::ranges::find_if(tabs, [&](const tab_entry& e) { return e.tab == tab; });
    return tab && entry != tabs.end() ? int(entry - tabs.begin()) : -1;
}

// What the user does.

void tabset_control::select_tab(int index, unsigned flags)
{
    const SP<control> held = hold();
    const bool changes = index != selected_tab;
    if (changes)
    {
        if (tab_control* former = get_tab(selected_tab))
            former->set_selected(false, true);
        selected_tab = index >= 0 && index < get_num_tabs() ? index : -1;
        if (tab_control* selected = get_tab(selected_tab))
            selected->set_selected(true, true);
        rearrange();
        on_tab_selected(selected_tab);
    }
    if (handler_ && (changes ? !(flags & select_tab_no_notify) : flags & select_tab_always_notify))
        handler_->on_tab_selected(selected_tab);
}

void tabset_control::select_tab(tab_control* tab, unsigned flags)
{
    if (const int index = row_for_tab_control(tab); index >= 0)
        select_tab(index, flags);
}

void tabset_control::show_selection()
{
    // Only the order counts. Whoever has a place behind the tab to the left keeps it, since a change costs a walk
    // through all of them.
    int behind = selected_z_order;
    for (int i = 0; i < get_num_tabs(); ++i)
        if (tab_control* tab = get_tab(i))
        {
            tab->set_z_order(i == selected_tab ? selected_z_order : behind = std::max(behind + 1, tab->z_order()));
            tab->set_selected(i == selected_tab, false);
        }
}

void tabset_control::close_tab(tab_control* tab)
{
    if (const int index = row_for_tab_control(tab); index >= 0 && handler_)
        handler_->on_tab_close(index);
}

void tabset_control::show_menu(point p, tab_control* tab)
{
    if (const int index = row_for_tab_control(tab); index >= 0 && handler_)
        handler_->on_tab_menu(p, index);
}

bool tabset_control::handle_event(const px_event_t* event)
{
    if (themed_control::handle_event(event))
        return true;
    if (event->type == px_event_type::scroll && mouse_wheel_switch && !tabs.empty())
    {
        const int count = get_num_tabs();
        if (const int steps = truncate_to<int>(event->scroll.line_dy); steps != 0)
            select_tab((selected_tab + steps % count + 2 * count) % count, 0);
        return true;
    }
    if (event->type != px_event_type::mouse_button || event->mouse_button.button != px_button_t::left)
        return false;
    const px_button_action_t action = event->mouse_button.action;
    if (action == px_button_action_t::single_click)
        clicked_beside_tabs = true;
    else if (action == px_button_action_t::double_click && clicked_beside_tabs && has_source() && handler_)
        handler_->on_new_tab();
    return false;
}

// Changes of the source.

void tabset_control::begin_update()
{
    if (update_depth++ > 0)
        return;
    update_time = time_now_seconds();
    batch_animated = false;
}

void tabset_control::end_update()
{
    if (update_depth == 1 && tabs_dirty)
    {
        while (std::exchange(tabs_dirty, false))
            refresh_tabs();
        calculate_positions(batch_animated && is_animation_on());
    }
    --update_depth;
}

// Has the tabs slide to where they belong now.
void tabset_control::rearrange()
{
    begin_update();
    tabs_dirty = batch_animated = true;
    end_update();
}

void tabset_control::rows_inserted(int first, int count, bool animate)
{
    if (count < 1 || ignoring_source)
        return;
    begin_update();
    const bool placeholder = drag_rows && drag_rows->get_inserted_row() == first;
    tabs.insert(tabs.begin() + first, count, { .appear = animate && !placeholder, .placeholder = placeholder });
    if (placeholder)
        selected_tab = first;
    else if (selected_tab >= first)
        selected_tab += count;
    tabs_dirty = true;
    batch_animated |= animate;
    end_update();
}

void tabset_control::rows_erased(int first, int count, bool animate)
{
    if (count < 1 || ignoring_source)
        return;
    clicked_beside_tabs = false;
    begin_update();
    const std::vector<tab_entry> erased(tabs.begin() + first, tabs.begin() + first + count);
    tabs.erase(tabs.begin() + first, tabs.begin() + first + count);
    if (selected_tab >= first)
        selected_tab = selected_tab < first + count ? -1 : selected_tab - count;

    for (const tab_entry& entry : erased)
        if (entry.tab && !entry.placeholder && animate && is_animation_on() && is_in_room(entry.tab->bounds()))
            sink(entry.tab.get());
        else if (entry.tab)
            remove_child(entry.tab.get());
    tabs_dirty = true;
    batch_animated |= animate;
    end_update();
}

void tabset_control::sink(tab_control* tab)
{
    const double y = tab->bounds().y1;
    tab->clear_animation(position_animation::name_for(axis::horizontal));
    animate_position(tab, axis::vertical, { { update_time, y }, { update_time + sink_time, y + bounds().height() } });
    animate_removal(tab, update_time + sink_time);
}

void tabset_control::rows_updated(int first, int count)
{
    if (count < 1 || ignoring_source)
        return;
    begin_update();
    for (int i = first; i < first + count; ++i)
        if (const SP<tab_control> old = std::exchange(tabs[i].tab, nullptr))
            remove_child(old.get());
    tabs_dirty = true;
    end_update();
}

bool tabset_control::is_animation_on() const
{
    return animate_updates && g_animation_enabled && get_window();
}

void tabset_control::reload_tabs()
{
    begin_update();
    rows_erased(0, get_num_tabs(), false);
    rows_inserted(0, source().get_num_rows(), false);
    end_update();
}

void tabset_control::refresh_tabs()
{
    for (int i = 0; i < get_num_tabs(); ++i)
        if (!tabs[i].tab)
            update_tab(i, source().create_control(i));
    show_selection();
}

void tabset_control::update_tab(int index, SP<control> content)
{
    const SP<tab_control> tab = create_tab_control(std::move(content));
    tab_entry& entry = tabs[index];
    entry.tab = tab;
    entry.placed = false;
    edges.clear();

    double y = get_content_margin().y1;
    if (std::exchange(entry.appear, false) && is_animation_on())
    {
        const double hidden = y + bounds().height(), room_time = update_time + slide_time;
        animate_position(tab.get(), axis::vertical, { { room_time, hidden }, { room_time + rise_time, y } });
        y = hidden;
    }
    tab->set_bounds({ 0, y, 0, y + tab_height });
    add_child(tab);
    on_tab_updated(index);
}

// Layout.

control_size tabset_control::calculate_size()
{
    const point size = margin_size() + point{ 0, tab_height };
    return { .min = size, .preferred = size };
}

// Labels and themes ask for a layout without having changed anything, and that must not cut animations short.
void tabset_control::on_layout()
{
    themed_control::on_layout();
    edges.clear();
    if (update_depth > 0)
    {
        tabs_dirty = true;
        return;
    }
    scroll_to_selection();
    for (int i = 0; i < get_num_tabs(); ++i)
        if (!tabs[i].placeholder && destination_bounds(get_tab(i)) != calculate_tab_bounds(i, get_num_tabs()))
            return calculate_positions(false);
}

void tabset_control::calculate_widths(int count)
{
    const auto at_least_minimum = [this](double width) { return truncate_to<int>(std::max(width, tab_min_width)); };
    const int budget = truncate_to<int>(bounds().width() - margin_size().x + (count - 1) * tab_overlap);
    std::vector<int> widths(count, int(tab_min_width));
    if (count * std::trunc(tab_min_width) < budget) // otherwise there is nothing to share, and no use in measuring
    {
        std::vector<tab_wish> wishes;
        for (int i = 0; i < count; ++i)
        {
            tab_control* const tab = get_tab(i);
            const double preferred = tab ? tab->calculate_size().preferred.x : 0;
            const double trim = tab ? 2 * std::trunc(tab->get_max_margin_trim()) : 0;
            wishes.push_back({ at_least_minimum(preferred - trim), at_least_minimum(preferred) });
        }
        widths = calculate_tab_widths(wishes, int(tab_min_width), int(tab_width), budget);
    }
    edges.assign(1, 0);
    std::partial_sum(widths.begin(), widths.end(), std::back_inserter(edges));
}

rect tabset_control::calculate_tab_bounds(int index, int count)
{
    if (std::ssize(edges) != count + 1)
        calculate_widths(count);
    const rect margin = get_content_margin();
    const double x = margin.x1 + edges[index] - index * tab_overlap - scrolled;
    return { x, margin.y1, x + edges[index + 1] - edges[index], margin.y1 + tab_height };
}

// Part of each neighbour stays in sight, so that one can click along the strip. During a drag the tabs keep still.
void tabset_control::scroll_to_selection()
{
    const int count = get_num_tabs();
    const rect room = content_bounds();
    if (const double neighbour = std::floor(tab_min_width / 2); selected_tab >= 0 && !drag_rows)
    {
        const rect selected = calculate_tab_bounds(selected_tab, count);
        const double to_the_right = std::max(selected.x2 + neighbour - room.x2, 0.0);
        scrolled += std::min(to_the_right, selected.x1 - neighbour - room.x1);
    }
    const double hidden = count > 0 ? calculate_tab_bounds(count - 1, count).x2 + scrolled - room.x2 : 0;
    scrolled = std::clamp(scrolled, 0.0, std::max(hidden, 0.0));
}

int tabset_control::calculate_closest_tab(point p, int count)
{
    const auto distance = [&](int i) { return std::abs(std::trunc(p.x - calculate_tab_bounds(i, count).x1)); };
    int closest = std::min(count - 1, 0);
    while (closest + 1 < count && distance(closest + 1) < distance(closest))
        ++closest;
    return closest;
}

// Only a tab that somebody sees is worth a movement.
bool tabset_control::is_in_room(const rect& place) const
{
    return place.x2 > 0 && place.x1 < bounds().width();
}

void tabset_control::calculate_positions(bool animate)
{
    const double scrolled_before = scrolled;
    scroll_to_selection();
    // On a longer way the strip would be empty for a while: the tabs that come by are in sight neither before nor
    // after.
    animate = animate && std::abs(scrolled - scrolled_before) <= bounds().width();
    for (int i = 0; i < get_num_tabs(); ++i)
    {
        tab_control* const tab = get_tab(i);
        const rect target = calculate_tab_bounds(i, get_num_tabs());
        const bool was_placed = std::exchange(tabs[i].placed, true);
        if (!animate || !(is_in_room(target) || (was_placed && is_in_room(tab->bounds()))))
            jump_to(tab, target);
        else if (was_placed)
            slide_to(tab, target, update_time);
        else
            tab->set_bounds({ target.x1, tab->bounds().y1, target.x2, tab->bounds().y2 });
    }
}

// The strip as the source of a drag.

void tabset_control::initiate_drag(tab_control* tab, point p)
{
    const int index = row_for_tab_control(tab);
    if (index < 0 || drag_rows || !get_window())
        return;
    std::unique_ptr<drag_data> payload = source().drag_copy_row(index);
    if (!payload)
        return;
    const SP<control> held = hold();
    const drag_picture picture = take_picture(this, tab);
    const point grab = tab->to_local(p);

    // In one batch, so that the other tabs stay where they are while the placeholder takes this one's place.
    start_drag_rows(index);
    begin_update();
    rows_erased(index, 1, false);
    begin_drag(get_window(), picture, this, std::move(payload), p, grab);
    end_update();
}

bool tabset_control::has_dragged_item() const
{
    return drag_rows && drag_rows->get_erased_row() >= 0;
}

void tabset_control::drag_accepted()
{
    if (const int row = finish_drag(); row >= 0)
        change_source_unheard([&] { source().drag_erase_row(row); });
}

void tabset_control::drag_cancelled()
{
    const int row = finish_drag();
    if (row < 0)
        return;
    begin_update();
    rows_inserted(row, 1, false);
    selected_tab = row;
    end_update();
}

void tabset_control::drag_air_dropped(point p, drag_data* payload)
{
    if (!handler_)
        return drag_cancelled();
    const SP<control> held = hold();
    drag_accepted();
    if (handler_)
        handler_->on_tab_air_dropped(p, payload);
}

// The strip as the target of a drag.

bool tabset_control::drag_enter(point p, drag_operation* operation)
{
    SP<control> preview = real_source().preview_drag(operation->get_payload());
    if (!preview)
        return false;
    saved_selection = get_tab(selected_tab);
    select_tab(-1, 0);
    if (!drag_rows)
        start_drag_rows(-1);

    drag_rows->set_inserted_control(std::move(preview));
    drag_rows->set_inserted_row(calculate_closest_tab(to_local(p) - operation->get_grab_offset(), get_num_tabs() + 1));
    if (update_depth == 0)
        drag_update(p, operation);
    return true;
}

bool tabset_control::drag_update(point p, drag_operation* operation)
{
    if (!drag_rows || !drag_rows->has_source())
        return false;
    const point corner = to_local(p) - operation->get_grab_offset();
    const int index = calculate_closest_tab(corner, get_num_tabs());
    drag_rows->set_inserted_row(index);

    if (tab_control* placeholder = get_tab(index))
    {
        const rect place = calculate_tab_bounds(index, get_num_tabs()), room = content_bounds();
        const double x = std::max(room.x1, std::min(corner.x, room.x2 - place.width()));
        jump_to(placeholder, { x, place.y1, x + place.width(), place.y2 });
    }
    return true;
}

bool tabset_control::drag_exit(drag_operation* operation)
{
    const SP<tab_control> selected_before = std::exchange(saved_selection, nullptr);
    if (!drag_rows)
        return false;
    drag_rows->set_inserted_row(-1);
    if (operation->get_source() != this)
        finish_drag();
    select_tab(row_for_tab_control(selected_before.get()), 0);
    return true;
}

bool tabset_control::drag_accept(point, drag_operation* operation)
{
    finish_drag();
    saved_selection.reset();
    // The placeholder stays, as the tab of the new row.
    int index = drop_index();
    if (index >= 0)
        tabs[index].placeholder = false;
    else
        index = get_num_tabs();
    change_source_unheard([&] { source().drag_insert_row(index, operation->get_payload()); });
    rearrange();
    return true;
}

table_data_source& tabset_control::real_source() const
{
    return drag_rows ? drag_rows->source() : source();
}

void tabset_control::start_drag_rows(int erased_row)
{
    drag_rows = std::make_unique<drag_data_source>(&source(), erased_row);
    drag_rows->set_subscriber(this);
}

// Goes back to the real source and leaves the tabs as they are. Answers the row that was being dragged away, or -1.
int tabset_control::finish_drag()
{
    if (!drag_rows)
        return -1;
    table_data_source* const real = drag_rows->has_source() ? &drag_rows->source() : nullptr;
    drag_rows->leave_source();
    leave_source();
    if (real)
        real->set_subscriber(this);
    return std::exchange(drag_rows, nullptr)->get_erased_row();
}

int tabset_control::drop_index() const
{
    const auto entry = std::ranges::find_if(tabs, &tab_entry::placeholder);
    return entry != tabs.end() ? int(entry - tabs.begin()) : -1;
}

// For a change that the tabs show already. A source that does more or less than it was asked gets new ones.
void tabset_control::change_source_unheard(const std::function<void()>& change)
{
    const SP<control> held = hold();
    ignoring_source = true;
    change();
    ignoring_source = false;
    if (get_num_tabs() - (drop_index() >= 0) != source().get_num_rows())
        reload_tabs();
}
