#include "zuradev/ui/text/scope/completion_loader.h"

#include "base/log.h"
#include "ui/filter/filter_util.h"
#include "ui/settings/parsed_file.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/scope/scope_selector.h"

namespace
{

constexpr char completion_files[] = "*.corvane-completions";

value contents_of(parsed_file file)
{
    if (file.failure)
    {
        file.failure->operation = "parse file";
        log_helper() << "Error loading completion: " << file.failure->format();
    }
    return std::move(file.contents);
}

} // namespace

struct completion_loader::load_completions_operation
{
    std::vector<value> files;
    size_t outstanding = 1; // one is the request itself, so that a load without files ends too
    bool outdated = false;  // a file has changed since the reads began
};

completion_loader::completion_loader(catalogue* packages, px_file_system* fs)
    : packages(packages), fs(fs), arena(4096), watcher(packages, completion_files, [this] { reload(); })
{
    arena.set_block_size(16384, 65536);
    reload();
}

void completion_loader::reload()
{
    if (pending)
    {
        pending->outdated = true;
        return;
    }

    std::vector<const catalogue::file*> files;
    packages->scan(completion_files, &files);
    pending = std::make_shared<load_completions_operation>();
    pending->files.resize(files.size());
    pending->outstanding += files.size();

    string_buffer path;
    for (size_t i = 0; i < files.size(); ++i)
    {
        async_parse_file(fs, files[i]->full_path(&path), [this, i, load = std::weak_ptr(pending)](parsed_file file) {
            if (load.expired())
                return;
            pending->files[i] = contents_of(std::move(file));
            read_finished();
        });
    }
    read_finished();
}

void completion_loader::read_finished()
{
    if (--pending->outstanding > 0)
        return;
    const auto load = std::move(pending);
    parse_completions(load->files);
    if (load->outdated)
        reload();
}

void completion_loader::parse_completions(const std::vector<value>& files)
{
    completions.clear();
    arena.clear();
    for (const value& file : files)
        add_file(file);
}

void completion_loader::add_file(const value& file)
{
    const value_array* entries = nullptr;
    if (!get_child(file, "completions", &entries))
        return;
    std::string selector;
    get_child(file, "scope", &selector);

    std::vector<completion>& list = completions[selector];
    for (const value& entry : *entries)
    {
        const_substring trigger, contents;
        from_value(entry, &trigger);
        get_child(entry, "trigger", &trigger);
        get_child(entry, "contents", &contents);
        if (!trigger.empty())
            list.emplace_back(dupstr(trigger, &arena), contents.empty() ? const_substring() : dupstr(contents, &arena));
    }
}

void completion_loader::extract_completions(const_substring prefix, NameStack scope, std::vector<completion>* out) const
{
    for (const auto& [selector, list] : completions)
    {
        if (!selector.empty() && !match_selector(selector, scopeText(scope)))
            continue;
        for (const completion& candidate : list)
            if (simple_fuzzy_match_string_case_insens(prefix, candidate.first))
                out->push_back(candidate);
    }
}
