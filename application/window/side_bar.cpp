#include "application/window/side_bar.h"

#include "application/panel/panel_parts.h"
#include "application/sheet/sheet_list.h"
#include "ui/control/function_command.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/scroll_area_control.h"

namespace
{

// Does with the keys what else the mouse does to the selected row. It may outlive the tree's handler.
class side_bar_frame final : public themed_container_control
{
public:
    side_bar_frame(SP<control> content, SP<tree_control> tree)
        : themed_container_control("sidebar_container", std::move(content)), tree(std::move(tree))
    {}

    // Enter has a binding, which is meant for texts.
    bool pre_handle_event(const px_event_t* event) override
    {
        return is_plain_enter(event) && tree->handler && tree->handler->on_event(selected_row(), event);
    }

    void create_commands(command_list* commands) override
    {
        const auto comes_from_a_key = [](const value& args) {
            return !args.is_map() || !args.as_map().contains("event");
        };
        add_command(
            commands, "context_menu", [this](const value&) { show_menu(); }, comes_from_a_key);
    }

private:
    int selected_row() const { return tree->translate_row(tree->get_selected_row()); }

    void show_menu()
    {
        tree->scroll_to_show_row(tree->get_selected_row());
        const table_row* const shown = tree->get_row_control(tree->get_selected_row());
        if (!shown || !tree->handler)
            return;
        const rect area = shown->clipped_window_space_bounds();
        const px_mouse_button_event_t press = { .x = area.x1 + tree->get_row_height(),
                                                .y = area.y2 - 1,
                                                .button = px_button_t::right,
                                                .action = px_button_action_t::single_click };
        tree->handler->on_row_clicked(selected_row(), &press);
    }

    const SP<tree_control> tree;
};

} // namespace

side_bar::side_bar(sheet_list* sheets)
    : sheets(sheets), tree_(make_sp<tree_control>(&rows_, "sidebar_tree")),
      scroll_area(make_sp<scroll_area_control>(tree_, tree_.get())), frame(make_sp<side_bar_frame>(scroll_area, tree_)),
      click_handler(&rows_, tree_.get(), sheets)
{
    tree_->handler = &click_handler;
    tree_->fit_rows_to_width = true;
    scroll_area->stick_to_bottom = false;
}

side_bar::~side_bar()
{
    tree_->handler = nullptr;
    show_file_section(false);
}

void side_bar::show_file_section(bool show)
{
    if (std::exchange(open_files_shown, show) == show)
        return;
    if (show)
    {
        click_handler.add_handler(sheets->get_row_handler(), true);
        rows_.insert_source(0, sheets, false);
        sheets->set_tree(tree_.get());
        sheets->expand_groups();
    }
    else
    {
        sheets->set_tree(nullptr);
        remove_section(sheets, sheets->get_row_handler());
    }
}

void side_bar::add_section(table_data_source* source, table_control_handler* handler)
{
    click_handler.add_handler(handler, false);
    rows_.add_source(source, true);
}

void side_bar::remove_section(table_data_source* source, table_control_handler* handler)
{
    // Rows and handlers are matched by position, so the tree must not ask while only one of the two has gone.
    table_control_handler* const own = std::exchange(tree_->handler, nullptr);
    rows_.remove_source(source, true);
    click_handler.remove_handler(handler);
    tree_->handler = own;
}

void side_bar::focus()
{
    tree_->acquire_input_focus();
    int marked = tree_->get_selected_row();
    // The row where the user was last may have made way for that of the file in front.
    if (!tree_->is_selected(marked))
    {
        const auto& selected = tree_->get_selection().spans();
        marked = selected.empty() ? 0 : selected.front().start;
        while (marked < tree_->get_num_rows() && !click_handler.can_select_row(marked))
            marked++;
        if (marked == tree_->get_num_rows())
            return;
        tree_->select_row(marked, select_flag_clear | select_flag_make_primary | select_flag_no_notify);
    }
    tree_->scroll_to_show_row(marked);
}

void side_bar::begin_update()
{
    tree_->animate_updates = false;
    tree_->begin_update();
}

void side_bar::end_update()
{
    tree_->end_update();
    tree_->animate_updates = true;
}

double side_bar::fitting_width() const
{
    return tree_->calculate_size().preferred.x + scroll_area->get_vertical_scrollbar_width() + frame->margin_size().x;
}
