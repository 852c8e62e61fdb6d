#include "application/project/folder_rows.h"

#include "application/project/folder_list.h"
#include "base/path.h"
#include "ui/widgets/label_control.h"

namespace
{

// "/" has no last component.
std::string own_name(const_substring path)
{
    return (leaf_name(path).empty() ? path : leaf_name(path)).str();
}

} // namespace

folder_catalogue_data_source::folder_catalogue_data_source(const SP<catalogue>& cat, const std::string& display_name,
                                                           const folder_list& owner)
    : catalogue_data_source(cat), title_(display_name.empty() ? own_name(cat->root()->path) : display_name),
      owner(owner)
{}

SP<control> folder_catalogue_data_source::create_control(int row)
{
    const auto label = make_sp<fading_label_control>(row == 0 ? title_ : get_row_name(row).str());
    label->set_theme_class_name("sidebar_label");
    label->calculate_bounds();
    return label;
}

void folder_catalogue_data_source::end_changes()
{
    catalogue_data_source::end_changes();
    if (owner.on_files_changed)
        owner.on_files_changed();
}

void folder_catalogue_data_source::on_dir_created(const catalogue::dir* d)
{
    catalogue_data_source::on_dir_created(d);
    if (owner.on_dir_found)
        owner.on_dir_found(*d, row_of(d));
}

void folder_catalogue_data_source::on_dir_deleted(const catalogue::dir* d)
{
    if (owner.on_dir_gone)
        owner.on_dir_gone(*d, row_of(d));
    catalogue_data_source::on_dir_deleted(d);
}

int folder_catalogue_data_source::row_of(const catalogue::dir* d) const
{
    return owner.data_source->calc_source_row_offset(this) + cat->index_from_dir(d);
}

int folder_list_data_source::folder_with_top_row(int row)
{
    int index = 0, local = 0;
    return lookup_source_index(row, &index, &local) && local == 0 ? index : -1;
}

bool folder_list_data_source::move_row(int from, int to, int parent)
{
    const int from_index = folder_with_top_row(from), to_index = folder_with_top_row(to);
    if (parent != -1 || from_index < 0 || to_index < 0)
        return false;

    auto& folders = owner->folders;
    folder_list::folder moved = std::move(folders[size_t(from_index)]);
    table_data_source* const source = moved.source.get();
    folders.erase(folders.begin() + from_index);
    folders.insert(folders.begin() + to_index, std::move(moved));

    report_begin_update();
    remove_source(source, false);
    insert_source(to_index, source, false);
    report_end_update();

    owner->report_change();
    return true;
}
