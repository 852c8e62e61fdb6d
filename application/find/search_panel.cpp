#include "application/find/search_panel.h"

#include "application/find/find_field.h"
#include "application/find/find_state.h"
#include "application/panel/panel_parts.h"
#include "application/sheet/sheet.h"
#include "ui/theme/states.h"
#include "ui/widgets/grid_container.h"
#include "ui/widgets/icon_buttons.h"
#include "ui/widgets/label_control.h"
#include "zuradev/ui/control/text_entry.h"

namespace
{

enum column
{
    options_column,
    caption_column,
    field_column,
    first_button_column,
};

constexpr double least_field_width = 160;

// As high as a field of one line, whatever the size of the font.
class row_button : public button_control
{
public:
    // Borrowed, and used as long as both have the same parent.
    explicit row_button(text_line_control* field) : field(field) {}

    control_size calculate_size() override
    {
        control_size size = button_control::calculate_size();
        size.min.y = size.max.y = std::max(size.min.y, field->height_of_one_line());
        return size;
    }

private:
    text_line_control* const field;
};

// With the focus it looks as it does under the pointer.
class key_button final : public row_button
{
public:
    using row_button::row_button;

    // A narrow panel leaves it out.
    bool want_input_focus() override { return bounds().width() > 0; }
    void input_focus_gained() override { add_state(state_hover, true); }
    void input_focus_lost() override { remove_state(state_hover, true); }

    bool pre_handle_event(const px_event_t* event) override
    {
        const bool is_press = is_plain_enter(event) || (event->type == px_event_type::key && event->key.pressed &&
                                                        event->key.key == px_key_space);
        if (is_press)
            click(0);
        return is_press;
    }
};

} // namespace

search_panel::search_panel(find_state* state, settings_loader* loader, unsigned options)
    : state(state), loader(loader), options(options)
{
    set_theme_class_name("search_panel");
}

search_panel::~search_panel() = default;

SP<find_field> search_panel::create_find_field() const
{
    return new find_field(&state->find_string, state->find_history, loader);
}

SP<find_field> search_panel::create_replace_field() const
{
    return new find_field(&state->replace_string, state->replace_history, loader);
}

SP<control> search_panel::create_option_buttons() const
{
    const struct
    {
        option_group group;
        const char* icon;
        observable<bool>& option;
        const char* tool_tip;
        const char* command;
    } all[] = {
        { matching_options, "icon_regex", state->regex, "Regular expression", "toggle_regex" },
        { matching_options, "icon_case", state->case_sensitive, "Case sensitive", "toggle_case_sensitive" },
        { matching_options, "icon_whole_word", state->whole_word, "Whole word", "toggle_whole_word" },
        { document_options, "icon_reverse", state->reverse, "Reverse", "toggle_reverse" },
        { document_options, "icon_wrap", state->wrap, "Wrap", "toggle_wrap" },
        { document_options, "icon_in_selection", state->in_selection, "In selection", "toggle_in_selection" },
        { document_options, "icon_highlight", state->highlight, "Highlight matches", "toggle_highlight" },
        { replacing_options, "icon_preserve_case", state->preserve_case, "Preserve case", "toggle_preserve_case" },
    };
    const auto buttons = make_sp<icon_button_panel>();
    for (const auto& each : all)
        if (options & each.group)
            buttons->add_toggle_button(each.icon, &each.option, each.tool_tip, each.command);
    return buttons;
}

void search_panel::add_row(grid_container& grid, int index) const
{
    const row& added = rows[size_t(index)];
    grid.row_weights[size_t(index)] = 1;
    grid.add_managed_child(new label_control(added.caption), index, caption_column, align_right);
    const SP<text_line_control> field = wrap_with_text_entry(added.field);
    grid.add_managed_child(field, index, field_column);
    int next_column = first_button_column;
    for (const button& wanted : added.buttons)
    {
        const SP<row_button> made = wanted.takes_keys ? new key_button(field.get()) : new row_button(field.get());
        made->set_text(wanted.caption);
        made->command_name = wanted.command;
        made->set_on_click(wanted.run);
        grid.add_managed_child(made, index, next_column++);
    }
}

void search_panel::create_controls()
{
    if (!rows.empty())
        return;
    rows = create_rows();
    size_t most_buttons = 0;
    for (const row& each : rows)
        most_buttons = std::max(most_buttons, each.buttons.size());
    const auto grid = make_sp<grid_container>(int(rows.size()), first_button_column + int(most_buttons));
    grid->column_weights[field_column] = 1;
    grid->least_weighted_width = least_field_width;
    grid->add_managed_child(create_option_buttons(), 0, options_column);
    for (int index = 0; index < std::ssize(rows); ++index)
        add_row(*grid, index);
    add_child(make_panel_frame(grid));
}

void search_panel::show(sheet* shown, const value& args)
{
    create_controls();
    // Whoever goes from panel to panel keeps what they look for.
    const bool comes_from_text = shown && shown->get_view_control()->has_input_focus();
    if (comes_from_text && state->take_selected_text(shown->get_view()))
        rows.front().field->start_editing();
    else
        show_again(args);
}

bool search_panel::show_again(const value&)
{
    state->take_shared_find_string();
    rows.front().field->start_editing();
    return true;
}

std::vector<search_panel::row>::const_iterator search_panel::focused_row() const
{
    return std::ranges::find_if(rows, [](const row& each) { return each.field->has_input_focus(); });
}

bool search_panel::pre_handle_event(const px_event_t* event)
{
    if (const auto focused = focused_row(); is_plain_enter(event) && focused != rows.end())
    {
        focused->on_enter();
        return true;
    }
    if (event->type != px_event_type::key || event->key.key != px_key_tab)
        return false;
    // A field never takes a tab, also where it is the only one. What is typed next replaces what it holds.
    dialog_panel_control::pre_handle_event(event);
    if (const auto reached = focused_row(); event->key.pressed && reached != rows.end())
        reached->field->start_editing();
    return true;
}

void search_panel::close()
{
    if (handler)
        handler->hide_panel();
}
