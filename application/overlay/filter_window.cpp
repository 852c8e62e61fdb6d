#include "application/overlay/filter_window.h"

#include "application/overlay/filter_window_state.h"
#include "px/event.h"
#include "px/window.h"
#include "ui/control/size_change.h"
#include "ui/settings/settings.h"
#include "ui/table/table_control.h"
#include "zuradev/ui/control/text_entry.h"
#include "zuradev/ui/control/widget_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Around the field and the list, and between them.
constexpr double gap = 4;

constexpr char dark_scheme[] = "Packages/Color Scheme - Default/Rookery Night.tmTheme";

// A click gives a list the focus, but the keys belong to the field.
class filter_list final : public table_control
{
public:
    filter_list(filter_source* rows, const char* row_class, SP<control> field)
        : table_control(rows, quick_panel_class, row_class), field(std::move(field))
    {
        fit_rows_to_width = true;
        animate_updates = false;
    }

    void input_focus_gained() override { field->acquire_input_focus(); }

private:
    const SP<control> field;
};

} // namespace

filter_window::filter_window(std::unique_ptr<filter_source> rows, handler* listener, filter_window_state* state,
                             settings_loader* loader, const char* row_class, int selected)
    : listener(listener), state(state),
      field(make_sp<zuradev_widget_control>(text_control_init_data{ loader, nullptr }, false)),
      field_frame(wrap_with_text_entry(field))
{
    add_child(field_frame);
    set_source(std::move(rows), row_class);
    select_row(source->row_for_entry_index(selected));

    field->buffer()->addModifiedCallback(this, [this] {
        if (!setting_text)
            refresh();
    });
}

filter_window::~filter_window()
{
    field->buffer()->clearCallbacksByTag(this);
    list->handler = nullptr;
}

std::unique_ptr<filter_source> filter_window::set_source(std::unique_ptr<filter_source> rows, const char* row_class)
{
    if (list)
    {
        list->handler = nullptr;
        source->set_subscriber(nullptr);
        remove_child(list_area.get());
    }

    list = new filter_list(rows.get(), row_class, field);
    list->handler = this;
    list_area = new scroll_area_control(list, list.get());
    list_area->smooth_scrolling = false;
    list_area->stick_to_bottom = false;
    add_child(list_area);
    request_layout_and_report(this);
    return std::exchange(source, std::move(rows));
}

void filter_window::set_text(const_substring text)
{
    setting_text = true;
    field->set_text(text);
    setting_text = false;
    apply_text();
}

std::string filter_window::get_text() const
{
    return field->get_text();
}

void filter_window::refresh()
{
    const SP<control> keep = hold();
    apply_text();
    report_highlight();
}

void filter_window::apply_text()
{
    if (ended)
        return;

    if (on_text)
        on_text(get_text());
    else
        filter_by(get_text());
}

void filter_window::filter_by(const_substring filter)
{
    list_area->scroll_to({}, false, true);
    source->update_filter(filter);

    const bool remembers = state && !source->get_filter().empty();
    select_row(source->default_selected_row(remembers ? &state->choices : nullptr));
    request_layout_and_report(this);
}

void filter_window::select_row(int row)
{
    if (source->entry_index_for_row(row) < 0)
        return;
    list->select_row(row, select_flag_clear | select_flag_make_primary | select_flag_no_animation);
    reveal_selection = true;
}

int filter_window::selected_entry() const
{
    return source->entry_index_for_row(list->get_selected_row());
}

std::string filter_window::entry_text(int index) const
{
    return index < 0 ? std::string() : source->get_entries()[size_t(index)].text.str();
}

void filter_window::focus_field()
{
    field->acquire_input_focus();
}

void filter_window::use_dark_field()
{
    field->view->options()->values["color_scheme"] = dark_scheme;
    field->view->options()->notify_change();
}

double filter_window::height_for_whole_rows(double limit) const
{
    const double row_height = list->get_row_height(), room = limit - field_frame->calculate_size().min.y - 3 * gap;
    return row_height > 0 && room > row_height ? limit - std::fmod(room, row_height) : limit;
}

void filter_window::end()
{
    ended = true;
    listener = nullptr;
    state = nullptr;
    on_done = nullptr;
}

control_size filter_window::calculate_size()
{
    const point rows = list->calculate_size().preferred;
    const point least = { 2 * gap, field_frame->calculate_size().min.y + 2 * gap };
    return { .min = least, .preferred = least + point{ rows.x, rows.y > 0 ? rows.y + gap : 0 } };
}

void filter_window::on_layout()
{
    const double right = std::max(gap, bounds().width() - gap);
    field_frame->set_bounds({ gap, gap, right, gap + field_frame->calculate_size().min.y });

    const double top = field_frame->bounds().y2 + gap;
    list_area->set_bounds({ gap, top, right, std::max(top, bounds().height() - gap) });

    if (reveal_selection && list_area->bounds().height() > 0)
    {
        reveal_selection = false;
        list_area->update_layout();
        list->scroll_to_show_row(list->get_selected_row());
    }
}

void filter_window::on_child_size_dirty(control*)
{
    request_layout_and_report(this);
}

bool filter_window::pre_handle_event(const px_event_t* event)
{
    if (event->type != px_event_type::key || !event->key.pressed)
        return false;

    switch (event->key.key)
    {
    case px_key_enter:
    case px_key_keypad_enter: choose(std::max(list->get_selected_row(), 0)); return true;
    case px_key_escape: finish(-1); return true;
    }

    if (event->key.modifiers != 0 || !move_selection(event->key.key))
        return false;
    report_highlight();
    return true;
}

bool filter_window::move_selection(uint32_t key)
{
    if (key == px_key_up || key == px_key_down)
        list->move_by_lines(key == px_key_down);
    else if (key == px_key_pageup || key == px_key_pagedown)
        list->move_by_pages(key == px_key_pagedown);
    else
        return false;
    return true;
}

bool filter_window::on_row_clicked(int row, const px_mouse_button_event_t* event)
{
    if (event->button != px_button_t::left || event->action != px_button_action_t::released)
        return false;
    px_drop_further_clicks();
    choose(row);
    return true;
}

void filter_window::report_highlight()
{
    if (const int index = selected_entry(); listener)
        listener->on_highlighted(index, entry_text(index));
}

void filter_window::choose(int row)
{
    const int index = source->entry_index_for_row(row);
    if (index < 0)
        return;
    if (state)
        state->choices.record(source->get_filter(), entry_text(index));
    finish(index);
}

void filter_window::finish(int index)
{
    const SP<control> keep = hold();
    handler* const told = listener;
    const std::function<void(int)> done = on_done;
    end();

    if (told && index >= 0)
        told->on_selected(index, entry_text(index));
    else if (told)
        told->on_cancelled();
    if (done)
        done(index);
}
