#include "ui/table/catalogue_data_source.h"

#include "base/path.h"
#include "ui/widgets/label_control.h"

namespace
{

// A file or a folder, or neither for a row outside the tree.
struct entry
{
    entry(catalogue& cat, int row) { cat.lookup_by_index(row, &file, &dir); }

    const catalogue::dir* parent() const { return file ? file->parent : dir ? dir->parent : nullptr; }

    catalogue::file* file;
    catalogue::dir* dir;
};

} // namespace

catalogue_data_source::catalogue_data_source(SP<catalogue> shown) : cat(std::move(shown))
{
    cat->add_change_listener(this);
}

catalogue_data_source::~catalogue_data_source()
{
    cat->remove_change_listener(this);
}

const_substring catalogue_data_source::get_row_name(int row)
{
    const entry e(*cat, row);
    return e.file ? e.file->name : e.dir ? leaf_name(e.dir->path) : const_substring();
}

int catalogue_data_source::get_num_rows()
{
    return cat->get_total_num_dirs() + cat->get_total_num_files();
}

SP<control> catalogue_data_source::create_control(int row)
{
    auto label = make_sp<label_control>(get_row_name(row).str());
    label->calculate_bounds();
    return label;
}

int catalogue_data_source::get_row_indentation_level(int row)
{
    int level = 0;
    for (const catalogue::dir* d = entry(*cat, row).parent(); d; d = d->parent)
        ++level;
    return level;
}

int catalogue_data_source::get_row_num_children(int row)
{
    const entry e(*cat, row);
    return e.dir ? int(e.dir->rows_below()) : 0;
}

int catalogue_data_source::get_row_parent(int row)
{
    return cat->index_from_dir(entry(*cat, row).parent());
}

bool catalogue_data_source::is_expandable(int row)
{
    return entry(*cat, row).dir != nullptr;
}

void catalogue_data_source::on_file_modified(const catalogue::file* f)
{
    report_rows_updated(cat->index_from_file(f), 1);
}

void catalogue_data_source::on_file_created(const catalogue::file* f)
{
    report_rows_inserted(cat->index_from_file(f), 1, cat->is_loaded());
}

void catalogue_data_source::on_file_deleted(const catalogue::file* f)
{
    report_rows_erased(cat->index_from_file(f), 1, true);
}

void catalogue_data_source::on_dir_created(const catalogue::dir* d)
{
    report_rows_inserted(cat->index_from_dir(d), 1 + int(d->rows_below()), cat->is_loaded());
}

void catalogue_data_source::on_dir_deleted(const catalogue::dir* d)
{
    report_rows_erased(cat->index_from_dir(d), 1 + int(d->rows_below()), true);
}
