#include "ui/settings/settings_loader.h"

#include "base/log.h"
#include "ui/settings/platform_variants.h"
#include "ui/settings/settings_file.h"

namespace
{

// One load in the background, kept alive by its reads.
struct load_settings_operation : ref_counted
{
    void callback_finished()
    {
        if (--pending == 0)
            std::exchange(callback, nullptr)->settings_loaded(result);
    }

    std::unique_ptr<load_settings_callback> callback;
    SP<settings> result;
    size_t pending = 1; // the reads, and the start itself
};

} // namespace

settings_loader::settings_loader(px_file_system* file_system, catalogue* packages)
    : file_system(file_system), packages(packages)
{
    packages->add_change_listener(this);
}

settings_loader::~settings_loader()
{
    packages->remove_change_listener(this);
}

SP<settings> settings_loader::load_settings(const char* name)
{
    // Plugins may ask for the preferences while the start still reads them.
    for (const auto& [path, file] : layers)
        file->finish_first_read();
    return user_file(name, [](settings_file& file) { file.read(); })->layer;
}

void settings_loader::async_load_settings(const char* name, std::unique_ptr<load_settings_callback> callback)
{
    const auto operation = make_sp<load_settings_operation>();
    const auto start_reading = [&](settings_file& file) {
        ++operation->pending;
        file.async_read(file_system, [operation] { operation->callback_finished(); });
    };
    operation->callback = std::move(callback);
    operation->result = user_file(name, start_reading)->layer;
    operation->callback_finished();
}

void settings_loader::flush_mutable_settings(const char* name)
{
    user_file(name, [](settings_file& file) { file.read(); })->write();
}

SP<settings_file> settings_loader::user_file(const char* name, const std::function<void(settings_file&)>& read)
{
    string_buffer buffer;
    packages->full_path(user_package_path(name), &buffer);
    const std::string user_path = buffer.str();
    if (const auto known = layers.find(user_path); known != layers.end())
        return known->second;

    const auto top = layers[user_path] = make_sp<settings_file>(user_path);
    SP<settings> below;
    std::vector<const catalogue::file*> files;
    scan_with_platform_variants(packages, name, false, &files);
    for (const catalogue::file* f : files)
    {
        const std::string path = f->full_path(&buffer).str();
        if (path == user_path)
        {
            read(*top);
            continue;
        }
        const auto file = layers[path] = make_sp<settings_file>(path);
        read(*file);
        if (below)
            file->layer->add_parent(below);
        below = file->layer;
    }
    if (below)
        top->layer->add_parent(below);
    return top;
}

// The loaded file that an event is about, or null.
SP<settings_file> settings_loader::file_to_reload(const catalogue::file* f) const
{
    string_buffer path;
    const auto known = layers.find(f->full_path(&path).view());
    if (known == layers.end())
        return {};
    log_helper() << "reloading " << known->first;
    return known->second;
}

void settings_loader::on_file_modified(const catalogue::file* f)
{
    if (const auto file = file_to_reload(f))
        file->async_read(file_system);
}

void settings_loader::on_file_deleted(const catalogue::file* f)
{
    if (const auto file = file_to_reload(f))
        file->file_deleted();
}
