#include "application/overlay/command_loader.h"

#include "base/log.h"
#include "ui/input/key_map_file.h"
#include "ui/input/map_entry.h"
#include "ui/settings/parsed_file.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/notification_manager.h"

command_loader* g_command_loader = nullptr;

namespace
{

constexpr char command_files[] = "*.corvane-commands";

bool read_entry(const value& entry, command_t* out)
{
    out->command = command_of_entry(entry);
    if (out->command.empty() || !get_child(entry, "caption", &out->caption))
        return false;

    const value* context = nullptr;
    return !get_child(entry, "context", &context) ||
           (context->is_array() && load_context_from_value(context->as_vector(), &out->context));
}

std::vector<command_t> read_entries(parsed_file file, const std::string& path)
{
    if (!file.failure && !file.contents.is_array())
    {
        file.failure.emplace().message = "top level value must be an array";
        file.failure->add_context(path, -1, -1);
    }
    if (file.failure)
    {
        file.failure->operation = "parse file";
        reportError(file.failure->format());
        return {};
    }

    std::vector<command_t> commands;
    for (const value& entry : file.contents.as_vector())
        if (command_t read; read_entry(entry, &read))
            commands.push_back(std::move(read));
        else
            log_helper() << "Unable to parse command entry " << entry << " in " << path;
    return commands;
}

} // namespace

struct command_loader::load
{
    std::vector<std::vector<command_t>> files;
    size_t pending = 1; // the reads, and the start itself
};

command_loader::command_loader(catalogue* packages, px_file_system* fs)
    : packages(packages), fs(fs), watcher(packages, command_files, [this] { reload(); })
{
    reload();
}

void command_loader::reload()
{
    std::vector<const catalogue::file*> files;
    packages->scan(command_files, &files);

    current_load = std::make_shared<load>();
    current_load->files.resize(files.size());
    current_load->pending += files.size();

    string_buffer buffer;
    for (size_t slot = 0; slot < files.size(); ++slot)
    {
        const std::string path = files[slot]->full_path(&buffer).str();
        async_parse_file(fs, path, [this, wanted = std::weak_ptr(current_load), slot, path](parsed_file file) {
            if (wanted.expired())
                return;
            current_load->files[slot] = read_entries(std::move(file), path);
            finish_load();
        });
    }
    finish_load();
}

void command_loader::finish_load()
{
    if (--current_load->pending != 0)
        return;
    commands_.clear();
    for (std::vector<command_t>& file : current_load->files)
        std::ranges::move(file, std::back_inserter(commands_));
    current_load.reset();
}
