#include "application/window/side_bar.h"

#include "application/sheet/sheet_list.h"
#include "ui/table/tree_control.h"
#include "ui/theme/themed_container_control.h"
#include "ui/widgets/scroll_area_control.h"

side_bar::side_bar(sheet_list* sheets, control* layout_control)
    : sheets(sheets), tree_(make_sp<tree_control>(&rows_, "sidebar_tree")),
      scroll_area(make_sp<scroll_area_control>(tree_, tree_.get())),
      frame(make_sp<themed_container_control>("sidebar_container", scroll_area)),
      click_handler(&rows_, tree_.get(), layout_control)
{
    tree_->handler = &click_handler;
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
    return tree_->calculate_size().preferred.x + scroll_area->get_vertical_scrollbar_width() + 1;
}
