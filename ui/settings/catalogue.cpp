#include "ui/settings/catalogue.h"

#include "base/path.h"
#include "px/directory_watch.h"
#include "ui/settings/catalogue_rescan.h"

#include <cassert>

namespace
{

// Most folders hold a few files only.
constexpr size_t first_arena_block = 1024;
constexpr size_t arena_block = 4096;

const_substring join(const_substring folder, const_substring name, string_buffer* out)
{
    out->clear();
    out->append(folder);
    out->push_back('/');
    out->append(name);
    return out->view();
}

const catalogue::dir& root_of(const catalogue::dir& d)
{
    return d.parent ? root_of(*d.parent) : d;
}

// "/A/b" for the folder b in the root's folder A; empty for the root.
const_substring path_below_root(const catalogue::dir& d)
{
    return d.path.substr(root_of(d).path.size());
}

struct subdir_row
{
    catalogue::dir* subdir;
    uint32_t row; // the parent's is 0
};

// The subfolder that fits, which must exist. What a merge adds or removes stands at one end of what may be thousands,
// so the search goes on from both.
template <class Condition>
subdir_row find_subdir(const catalogue::dir& parent, const Condition& fits)
{
    auto next = parent.subdirs.begin(), previous = parent.subdirs.end();
    uint32_t next_row = 1, previous_row = 1 + parent.rows_below() - uint32_t(parent.files.size());
    for (;; next_row += (*next++)->rows_below() + 1)
    {
        if (fits(**next, next_row))
            return { next->get(), next_row };
        previous_row -= (*--previous)->rows_below() + 1;
        if (fits(**previous, previous_row))
            return { previous->get(), previous_row };
    }
}

} // namespace

int default_file_compare(const_substring a, const_substring b)
{
    return compare_path(a, b);
}

bool catalogue::file_compare_helper::operator()(const_substring a, const_substring b) const
{
    const int order = compare(a, b);
    return order != 0 ? order < 0 : a < b;
}

const_substring catalogue::file::full_path(string_buffer* out) const
{
    return join(parent->path, name, out);
}

const_substring catalogue::file::relative_path(string_buffer* out) const
{
    if (parent->parent)
        return join(path_below_root(*parent).substr(1), name, out);
    out->clear();
    out->append(name);
    return out->view();
}

const_substring catalogue::file::relative_path_with_root(string_buffer* out) const
{
    return relative_path_with_prefix(root_of(*parent).name(), out);
}

const_substring catalogue::file::relative_path_with_prefix(const_substring prefix, string_buffer* out) const
{
    string_buffer folder(prefix);
    folder.append(path_below_root(*parent));
    return join(folder, name, out);
}

catalogue::dir::dir(dir* parent, const_substring path) : arena(arena_block), parent(parent)
{
    arena.set_block_size(first_arena_block, arena_block);
    this->path = dupstr0(path, &arena);
}

const_substring catalogue::dir::name() const
{
    return parent ? path.substr(parent->path.size() + 1) : leaf_name(path);
}

catalogue::catalogue(px_file_system* fs, const_substring root, const include_exclude_filter& file_filter,
                     const include_exclude_filter& folder_filter, const std::vector<parsed_pattern>& binary_patterns,
                     file_compare_func compare, std::unique_ptr<catalogue_loaded_callback> on_loaded, int scan_priority)
    : fs(fs), scan_priority(scan_priority), filters{ file_filter, folder_filter, binary_patterns }, order{ compare },
      root_(std::make_unique<dir>(nullptr, root)), dirs_by_path(order)
{
    root_->admitted = true;
    dirs_by_path.emplace(root_->path, root_.get());

    watch = px_watch_dir(root_->path.data(), on_watch_event, this);
    directory_modified(root, false, std::move(on_loaded));
}

catalogue::~catalogue()
{
    px_cancel_watch(watch);
}

void catalogue::on_watch_event(const char* path, bool must_scan_subdirs, void* user)
{
    auto* self = static_cast<catalogue*>(user);
    // The watch never ends a path in "/", which the root's may do.
    const const_substring root = self->root_->path;
    self->directory_modified(trim_back(root, "/") == path ? root : path, must_scan_subdirs, nullptr);
}

void catalogue::full_path(const_substring relative, string_buffer* out) const
{
    if (('/' + relative.str() + '/').find("/../") == std::string::npos)
        join(root_->path, relative, out);
    else
        out->clear();
}

catalogue::dir* catalogue::find_exact_dir(const_substring path) const
{
    const auto found = dirs_by_path.find(path);
    return found != dirs_by_path.end() ? found->second : nullptr;
}

catalogue::dir* catalogue::find_dir(const_substring path) const
{
    if (dir* exact = find_exact_dir(path))
        return exact;
    const auto found = dirs_by_path.find(file_compare_helper::any_spelling{ path });
    return found != dirs_by_path.end() ? found->second : nullptr;
}

size_t catalogue::position_of(const dir& d, const_substring file_name) const
{
    return size_t(std::ranges::lower_bound(d.files, file_name, order, &file::name) - d.files.begin());
}

const catalogue::file* catalogue::find_file(const_substring path) const
{
    const decomposed_path parts = decompose(path);
    const dir* d = find_dir(parts.branch);
    if (!d)
        return nullptr;
    const size_t i = position_of(*d, parts.leaf);
    return i < d->files.size() && d->files[i]->name == parts.leaf ? d->files[i] : nullptr;
}

void catalogue::scan(const_substring wildcard, std::vector<const file*>* out) const
{
    const pattern_classification kind = parse_pattern(wildcard).classification;
    root_->for_each_file([&](const file* f) {
        if (wildcard_imatch(wildcard, kind, f->name))
            out->push_back(f);
    });
}

void catalogue::scan_ignore_binary(std::vector<const file*>* out) const
{
    root_->for_each_file([&](const file* f) {
        if (!(f->flags & file::binary))
            out->push_back(f);
    });
}

bool catalogue::lookup_by_index(int index, file** found_file, dir** found_dir)
{
    *found_file = nullptr;
    *found_dir = nullptr;
    if (index < 0 || uint32_t(index) > root_->rows_below())
        return false;

    dir* d = root_.get();
    uint32_t row = uint32_t(index); // counted from d's own
    while (row > 0)
    {
        const uint32_t last_row_of_subdirs = d->rows_below() - uint32_t(d->files.size());
        if (row > last_row_of_subdirs)
        {
            *found_file = d->files[row - last_row_of_subdirs - 1];
            return true;
        }
        const subdir_row found = find_subdir(*d, [row](const dir& subdir, uint32_t first) {
            return first <= row && row <= first + subdir.rows_below();
        });
        d = found.subdir;
        row -= found.row;
    }
    *found_dir = d;
    return index > 0;
}

int catalogue::index_from_dir(const dir* d) const
{
    if (!d)
        return -1;
    uint32_t index = 0;
    for (; d->parent; d = d->parent)
        index += find_subdir(*d->parent, [d](const dir& subdir, uint32_t) { return &subdir == d; }).row;
    return int(index);
}

int catalogue::index_from_file(const file* f) const
{
    const dir& d = *f->parent;
    const size_t rows_of_subdirs = d.rows_below() - d.files.size();
    return index_from_dir(&d) + 1 + int(rows_of_subdirs + position_of(d, f->name));
}

void catalogue::directory_modified(const_substring path, bool recursive,
                                   std::unique_ptr<catalogue_loaded_callback> on_loaded)
{
    if (on_loaded || queued_rescans.empty() || queued_rescans.back()->has_callback())
        queued_rescans.push_back(make_sp<catalogue_rescan_operation>(std::move(on_loaded)));

    queued_rescans.back()->add_directory(path);
    if (recursive)
        queued_rescans.back()->add_folders_below(path);

    if (!rescan_running)
        start_next_rescan();
}

void catalogue::refresh(std::unique_ptr<catalogue_loaded_callback> on_loaded)
{
    directory_modified(root_->path, true, std::move(on_loaded));
}

void catalogue::set_filter(const include_exclude_filter& file_filter, const include_exclude_filter& folder_filter,
                           const std::vector<parsed_pattern>& binary_patterns)
{
    entry_filters wanted{ file_filter, folder_filter, binary_patterns };
    if (wanted == filters)
        return;
    filters = std::move(wanted);
    refresh(nullptr);
}

void catalogue::start_next_rescan()
{
    const SP<catalogue_rescan_operation> next = std::move(queued_rescans.front());
    queued_rescans.pop_front();
    rescan_running = true;
    next->start(this);
}

void catalogue::rescan_finished()
{
    check();
    rescan_running = false;
    loaded = true;
    if (!queued_rescans.empty())
        start_next_rescan();
}

void catalogue::check() const
{
#ifndef NDEBUG
    assert(dirs_by_path.size() == root_->num_dirs + 1);
    for (const auto& [path, d] : dirs_by_path)
    {
        uint32_t num_dirs = 0;
        uint32_t num_files = uint32_t(d->files.size());
        for (const auto& subdir : d->subdirs)
        {
            assert(subdir->parent == d && find_exact_dir(subdir->path) == subdir.get());
            num_dirs += subdir->num_dirs + 1;
            num_files += subdir->num_files;
        }
        assert(d->num_dirs == num_dirs && d->num_files == num_files);
        assert(std::ranges::is_sorted(d->subdirs, order, &dir::name));
        assert(std::ranges::is_sorted(d->files, order, &file::name));
    }
    for (const auto& [identity, d] : dirs_by_identity)
        assert(d->admitted && d->identity == identity);
    for (const dir* d : dirs_seen_before)
        assert(!d->admitted && d->rows_below() == 0);
#endif
}
