#pragma once

#include "ui/settings/file_change_listener.h"
#include "ui/settings/settings.h"

class settings_file;

class load_settings_callback
{
public:
    virtual ~load_settings_callback() = default;
    virtual void settings_loaded(SP<settings> top_layer) = 0;
};

// Turns a name such as "Preferences.corvane-settings" into a chain of layers, one for each package's file of that name
// and the user's on top, keeps these layers in step with their files, and writes the user's layer back.
//
// A chain is built once and then shared. A file that a package gains later does not join it; the user's file does.
class settings_loader : file_change_listener
{
public:
    settings_loader(px_file_system* file_system, catalogue* packages);
    settings_loader(const settings_loader&) = delete;
    settings_loader& operator=(const settings_loader&) = delete;
    ~settings_loader() override;

    // The user's layer, never null and never still empty. The first call for a name reads its files, and shows their
    // errors to the user.
    SP<settings> load_settings(const char* name);
    // The same with the files read in the background. With nothing to read, the callback runs before this returns.
    void async_load_settings(const char* name, std::unique_ptr<load_settings_callback> callback);

    // The same layer, for a caller who changes its values, calls notify_change, and flushes.
    SP<settings> load_mutable_settings(const char* name) { return load_settings(name); }
    // Writes the user's file, keeping what the user has edited in it since it was read. One that does not parse is
    // left alone, and its error is shown.
    void flush_mutable_settings(const char* name);

private:
    void on_file_modified(const catalogue::file* f) override;
    void on_file_created(const catalogue::file* f) override { on_file_modified(f); }
    void on_file_deleted(const catalogue::file* f) override;

    // The top of the name's chain. When the chain has to be built, read is called for each file that exists.
    SP<settings_file> user_file(const char* name, const std::function<void(settings_file&)>& read);
    SP<settings_file> file_to_reload(const catalogue::file* f) const;

    px_file_system* file_system;
    catalogue* packages;
    std::map<std::string, SP<settings_file>, std::less<>> layers; // by full path
};
