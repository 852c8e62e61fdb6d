#pragma once

#include "ui/input/binding_map.h"
#include "ui/input/pointer_binding_map.h"
#include "ui/settings/file_change_listener.h"
#include "ui/window/menu_loader.h"

class load_counter;

// The key bindings, mouse bindings and menus of all packages, kept in step with their files. Errors in these files are
// shown to the user; so are those in files that are read only when they are needed, once they have been saved. It must
// outlive its loads.
class interface_files : file_change_listener
{
public:
    // Both are borrowed.
    interface_files(catalogue* packages, px_file_system* file_system) : packages(packages), file_system(file_system) {}
    ~interface_files() override { packages->remove_change_listener(this); }

    // To be called once, at the start. What has loaded is used, in spite of errors.
    void load(load_counter* loads);

    // From now on changed files are loaded again. The keys then stay as they are while any key map has an error.
    void follow_changes() { packages->add_change_listener(this); }

    // Windows hold these by address.
    binding_map bindings;
    pointer_binding_map pointer_bindings;
    menu_loader menus;

private:
    using completion = std::function<void()>; // may be empty

    void load_key_maps(completion done);
    void reload_key_maps();
    void load_mouse_maps(completion done);
    void load_main_menu(completion done);
    void update_dynamic_menus();

    void on_file_modified(const catalogue::file* f) override;
    void on_file_created(const catalogue::file* f) override;
    void on_file_deleted(const catalogue::file* f) override { on_file_come_or_gone(f); }
    void on_file_come_or_gone(const catalogue::file* f);
    void note_change(const catalogue::file* f);
    void check_contents(const catalogue::file* f) const;
    void end_changes() override;

    catalogue* const packages;
    px_file_system* const file_system;

    // What the end of the present batch of changes has to load.
    bool key_maps_dirty = false;
    bool mouse_maps_dirty = false;
    bool main_menu_dirty = false;
    bool dynamic_menus_dirty = false;
};
