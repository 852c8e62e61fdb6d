#include "application/find/search_places.h"

#include "base/directory_scan.h"
#include "base/path.h"
#include "zuradev/core/string_util.h"

#include <unordered_set>

namespace
{

constexpr size_t arena_block_size = 64 * 1024;

void add_term(search_places& places, const_substring term, const std::string& base)
{
    if (term == "<open files>")
        places.open_files = true;
    else if (term == "<open folders>")
        places.open_folders = true;
    else if (term.front() == '-')
        places.patterns.exclude.push_back(parse_pattern(trim_back(trim(term.substr(1), " "), "/")));
    else if (term.find('*') || term.find('?'))
        places.patterns.include.push_back(parse_pattern(term));
    else
        places.paths.push_back(make_full_path(base, convert_from_native_path(term)));
}

bool fits(const std::vector<parsed_pattern>& patterns, const_substring path)
{
    return !patterns.empty() && wildcard_imatch(patterns, leaf_name(path), branch_path(path));
}

class file_lister
{
public:
    file_lister(const search_scope& scope, const std::atomic<bool>& cancelled) : scope(scope), cancelled(cancelled) {}

    std::vector<std::string> list()
    {
        for (const std::string& name : scope.open_names)
            add(name);
        for (const std::string& path : scope.places.paths)
            if (directory_exists(path.c_str()))
                add_folder(path);
            else if (file_exists(path.c_str()))
                add(path);
        return std::move(names);
    }

private:
    void add_folder(const std::string& path)
    {
        const auto may_enter = [](const file_info* folder, void* context) {
            const auto& self = *static_cast<file_lister*>(context);
            return !self.cancelled && !fits(self.scope.excluded_folders, folder->name) &&
                   !fits(self.scope.places.patterns.exclude, folder->name);
        };
        std::vector<file_info> entries;
        scan_dir(path, "", true, may_enter, this, &entries, &arena);
        for (const file_info& entry : entries)
            if (!entry.is_directory() && !fits(scope.excluded_files, entry.name))
                add(entry.name);
    }

    // The name must last as long as the lister.
    void add(const_substring name)
    {
        const std::vector<parsed_pattern>& wanted = scope.places.patterns.include;
        if ((wanted.empty() || fits(wanted, name)) && !is_left_out(name) && seen.insert(name.view()).second)
            names.push_back(name.str());
    }

    // A pattern leaves out a folder with all that is in it, unless that is the one searched or lies above it.
    bool is_left_out(const_substring path) const
    {
        const std::vector<parsed_pattern>& unwanted = scope.places.patterns.exclude;
        if (unwanted.empty())
            return false;
        while (!fits(unwanted, path))
        {
            path = branch_path(path);
            if (path.empty() || is_searched_folder(path))
                return false;
        }
        return true;
    }

    bool is_searched_folder(const_substring path) const
    {
        const auto is_it = [&](const std::string& folder) { return path == folder; };
        return std::ranges::any_of(scope.open_folders, is_it) || std::ranges::any_of(scope.places.paths, is_it);
    }

    const search_scope& scope;
    const std::atomic<bool>& cancelled;
    memory_arena arena{ arena_block_size };
    std::unordered_set<std::string_view> seen;
    std::vector<std::string> names;
};

} // namespace

search_places search_places::parse(const_substring text, const std::string& base)
{
    std::vector<const_substring> terms;
    zevur::split(text, ",\n", terms);
    search_places places;
    for (const const_substring term : terms)
        if (const const_substring trimmed = trim(term, " \t"); !trimmed.empty())
            add_term(places, trimmed, base);

    // A lone "-" would leave out everything.
    std::erase_if(places.patterns.exclude, [](const parsed_pattern& pattern) { return pattern.text.empty(); });
    if (!places.open_files && !places.open_folders && places.paths.empty())
        places.open_files = places.open_folders = true;
    return places;
}

std::vector<std::string> search_scope::list_files(const std::atomic<bool>& cancelled) const
{
    return file_lister(*this, cancelled).list();
}
