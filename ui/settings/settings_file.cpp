#include "ui/settings/settings_file.h"

#include "base/file.h"
#include "base/log.h"
#include "ui/settings/changed_list.h"
#include "ui/settings/commented_map.h"
#include "ui/settings/value_writer.h"
#include "zuradev/core/notification_manager.h"

namespace
{

// Nothing when the file cannot be read.
std::optional<std::string> read_text(const std::string& path)
{
    std::string text;
    return read_file(path.c_str(), &text, max_settings_file_size) ? std::optional(std::move(text)) : std::nullopt;
}

// Whether the file is missing or blank.
bool has_nothing_to_lose(const std::string& path, const std::optional<std::string>& text)
{
    return text ? trim(*text, " \t\r\n").empty() : file_size(path.c_str()) == -1;
}

void show(error failure)
{
    failure.operation = "parse settings";
    reportError(failure.format());
}

// Does to the target what has been done to before to make it after. Of a list that is in all three, only the entries
// change.
value_map with_changes(value_map target, const value_map& before, const value_map& after)
{
    for (const auto& [key, old_value] : before)
        if (!after.contains(key))
            target.erase(key);
    for (const auto& [key, new_value] : after)
    {
        const auto old = before.find(key);
        if (old != before.end() && old->second == new_value)
            continue;
        value& current = target[key];
        const bool are_lists =
            old != before.end() && old->second.is_array() && new_value.is_array() && current.is_array();
        current = are_lists ? with_changed_entries(current.as_vector(), old->second.as_vector(), new_value.as_vector())
                            : new_value;
    }
    return target;
}

} // namespace

void settings_file::read()
{
    apply(parse_file_text(read_text(path).value_or(""), path));
}

void settings_file::async_read(px_file_system* fs, std::function<void()> done)
{
    auto read_settings_callback = [self = SP(this), number = ++reads_begun, done](parsed_file parsed) {
        if (number > self->newest_read)
        {
            self->newest_read = number;
            self->apply(std::move(parsed));
            self->layer->notify_change();
        }
        if (done)
            done();
    };
    async_parse_file(fs, path, std::move(read_settings_callback));
}

void settings_file::finish_first_read()
{
    if (reads_begun == 0 || newest_read != 0)
        return;
    drop_reads_under_way();
    read();
    layer->notify_change();
}

void settings_file::file_deleted()
{
    drop_reads_under_way();
    take_values({});
    layer->notify_change();
}

void settings_file::write()
{
    value contents = layer->values;
    std::string old_map_text;
    if (const std::optional<std::string> text = read_text(path); !has_nothing_to_lose(path, text))
    {
        parsed_file current = parse_file_text(text.value_or(""), path);
        if (current.failure)
            return show(*current.failure);
        if (!current.contents.is_map())
            return show({ .contexts = { { path, -1, -1 } }, .message = "Expected a map" });
        contents = with_changes(std::move(current.contents.as_map()), stored, layer->values);
        old_map_text = *text;
    }

    string_buffer text;
    if (old_map_text.empty())
        write_pretty_value(contents, &text);
    else
        write_edited_map(old_map_text, contents.as_map(), &text);
    if (std::string reason; !write_file(path.c_str(), text.data(), text.size(), &reason))
        return reportError("Unable to write settings file: " + path + ": " + reason);

    drop_reads_under_way();
    stored = std::move(contents.as_map());
    if (layer->values != stored)
    {
        layer->values = stored;
        layer->notify_change();
    }
}

void settings_file::apply(parsed_file parsed)
{
    if (parsed.failure)
        show(*parsed.failure);
    else if (parsed.contents.is_map())
        take_values(std::move(parsed.contents.as_map()));
}

void settings_file::take_values(value_map values)
{
    layer->values = with_changes(values, stored, layer->values);
    stored = std::move(values);
}
