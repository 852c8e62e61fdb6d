#include "application/shell/interface_files.h"

#include "application/shell/global_settings.h"
#include "application/shell/load_counter.h"
#include "base/log.h"
#include "px/dialogs.h"
#include "ui/input/key_map_file.h"
#include "ui/settings/load_value.h"
#include "ui/settings/parsed_file.h"
#include "zuradev/core/notification_manager.h"

namespace
{

constexpr char key_map_file[] = "Default.corvane-keymap";
constexpr char mouse_map_file[] = "Default.corvane-mousemap";
constexpr char main_menu_file[] = "Main.corvane-menu";

// Those who read these only log what is wrong: a dialog would be in the way of a menu that opens, or of typing.
constexpr const char* files_read_when_needed[] = { "*.corvane-menu", "*.corvane-macro", "*.corvane-completions" };

// A menu with an item for each package file of a kind.
struct dynamic_menu
{
    const char* id;
    const char* pattern;
    const char* command;
    const char* file_argument;
    const char* preference; // for "set_user_setting"
    unsigned flags;
};

constexpr dynamic_menu dynamic_menus[] = {
    { "color_schemes", "*.tmTheme", "set_user_setting", "value", "color_scheme", menu_loader::checkboxes },
    { "dictionaries", "*.dic", "set_user_setting", "value", "dictionary", menu_loader::checkboxes },
    { "macros", "*.corvane-macro", "run_macro_file", "file", nullptr, menu_loader::skip_default_package },
    { "build_systems", "*.corvane-build", "set_build_system", "file", nullptr,
      menu_loader::checkboxes | menu_loader::flat },
};

// Uses what has loaded, and then shows the errors.
class reporting_callback final : public load_value_callback
{
public:
    using user = std::function<void(const value& combined, bool complete)>;

    reporting_callback(user use, std::function<void()> done) : use(std::move(use)), done(std::move(done)) {}

    void value_loaded(const_substring, value& combined, const std::vector<error>& errors) override
    {
        use(combined, errors.empty());
        for (const error& failure : errors)
        {
            log_helper() << failure;
            px_show_error(nullptr, failure.format().c_str());
        }
        if (done)
            done();
    }

private:
    const user use;
    const std::function<void()> done;
};

} // namespace

void interface_files::load(load_counter* loads)
{
    load_key_maps(loads->add());
    load_mouse_maps(loads->add());
    load_main_menu(loads->add());
    update_dynamic_menus();
}

void interface_files::load_key_maps(completion done)
{
    const auto use = [this](const value& entries, bool) {
        log_helper() << "loading bindings";
        load_binding_map_from_value(entries, &bindings);
    };
    load_and_merge_value(key_map_file, false, packages, file_system, std::make_unique<reporting_callback>(use, done));
}

void interface_files::reload_key_maps()
{
    const auto use = [this](const value& entries, bool complete) {
        if (!complete)
            return;
        bindings.clear();
        load_binding_map_from_value(entries, &bindings);
    };
    load_and_merge_value(key_map_file, false, packages, file_system,
                         std::make_unique<reporting_callback>(use, nullptr));
}

void interface_files::load_mouse_maps(completion done)
{
    const auto use = [this](const value& entries, bool) {
        log_helper() << "loading pointer bindings";
        pointer_bindings.load_from_value(entries);
    };
    load_and_merge_value(mouse_map_file, false, packages, file_system, std::make_unique<reporting_callback>(use, done));
}

void interface_files::load_main_menu(completion done)
{
    const auto use = [this](const value& items, bool) { menus.set_menu(items); };
    load_and_merge_value(main_menu_file, true, packages, file_system, std::make_unique<reporting_callback>(use, done));
}

void interface_files::update_dynamic_menus()
{
    menus.begin_update();
    for (const dynamic_menu& menu : dynamic_menus)
    {
        value_map args;
        if (menu.preference)
            args = { { "file", preferences_file }, { "setting", menu.preference } };
        menus.build_dynamic_menu_from_catalogue(menu.id, packages, menu.pattern, menu.command, menu.file_argument, args,
                                                menu.flags);
    }
    menus.end_update();
}

void interface_files::on_file_modified(const catalogue::file* f)
{
    note_change(f);
    check_contents(f);
}

void interface_files::on_file_created(const catalogue::file* f)
{
    on_file_come_or_gone(f);
    check_contents(f);
}

void interface_files::on_file_come_or_gone(const catalogue::file* f)
{
    note_change(f);
    for (const dynamic_menu& menu : dynamic_menus)
        dynamic_menus_dirty |= wildcard_imatch(menu.pattern, f->name);
}

void interface_files::note_change(const catalogue::file* f)
{
    key_maps_dirty |= wildcard_imatch("*.corvane-keymap", f->name);
    mouse_maps_dirty |= wildcard_imatch("*.corvane-mousemap", f->name);
    main_menu_dirty |= wildcard_imatch(main_menu_file, f->name);
}

void interface_files::check_contents(const catalogue::file* f) const
{
    const auto is_named = [f](const char* pattern) { return wildcard_imatch(pattern, f->name); };
    if (is_named(main_menu_file) || std::ranges::none_of(files_read_when_needed, is_named))
        return;
    string_buffer path;
    async_parse_file(file_system, f->full_path(&path), [](parsed_file file) {
        if (!file.failure)
            return;
        file.failure->operation = "parse file";
        reportError(file.failure->format());
    });
}

void interface_files::end_changes()
{
    if (std::exchange(key_maps_dirty, false))
        reload_key_maps();
    if (std::exchange(mouse_maps_dirty, false))
        load_mouse_maps(nullptr);
    if (std::exchange(main_menu_dirty, false))
        load_main_menu(nullptr);
    if (std::exchange(dynamic_menus_dirty, false))
        update_dynamic_menus();
}
