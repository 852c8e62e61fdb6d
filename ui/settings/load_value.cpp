#include "ui/settings/load_value.h"

#include "base/log.h"
#include "ui/settings/merge_trees.h"
#include "ui/settings/parsed_file.h"
#include "ui/settings/platform_variants.h"

namespace
{

value combine_values(std::vector<value>& values, bool merge)
{
    if (values.size() == 1)
        return std::move(values.front());

    value combined = value_array();
    for (value& part : values)
    {
        if (!part.is_array())
            log_helper() << "top level value must be an array";
        else if (merge)
            merge_trees(&combined, &part);
        else
            std::ranges::move(part.as_vector(), std::back_inserter(combined.as_vector()));
    }
    return combined;
}

// One load, kept alive by its reads.
class load_value_operation : public ref_counted
{
public:
    load_value_operation(const_substring name, bool merge, std::unique_ptr<load_value_callback> callback)
        : name(name.str()), merge(merge), callback(std::move(callback))
    {}

    void start(const catalogue* packages, px_file_system* fs)
    {
        std::vector<const catalogue::file*> files;
        scan_with_platform_variants(packages, name, true, &files);
        log_helper() << "found " << files.size() << " files for base name " << name;

        values.resize(files.size());
        pending += files.size();
        string_buffer path;
        for (size_t slot = 0; slot < files.size(); ++slot)
            async_parse_file(fs, files[slot]->full_path(&path),
                             [self = SP(this), slot](parsed_file parsed) { self->store(slot, std::move(parsed)); });
        callback_finished();
    }

private:
    void store(size_t slot, parsed_file parsed)
    {
        values[slot] = std::move(parsed.contents);
        if (parsed.failure)
            errors.emplace_back(std::move(*parsed.failure)).operation = "parse file";
        callback_finished();
    }

    void callback_finished()
    {
        if (--pending != 0)
            return;
        value combined = combine_values(values, merge);
        std::exchange(callback, nullptr)->value_loaded(name, combined, errors);
    }

    std::string name;
    bool merge;
    std::unique_ptr<load_value_callback> callback;
    size_t pending = 1; // the reads, and the start itself
    std::vector<value> values;
    std::vector<error> errors;
};

} // namespace

void load_and_merge_value(const_substring name, bool merge, const catalogue* packages, px_file_system* fs,
                          std::unique_ptr<load_value_callback> callback)
{
    make_sp<load_value_operation>(name, merge, std::move(callback))->start(packages, fs);
}
