#include "application/shell/theme_loader.h"

#include "application/shell/global_settings.h"
#include "px/system_services.h"
#include "px/texture.h"
#include "ui/settings/setting_or.h"
#include "ui/theme/theme.h"
#include "ui/window/window.h"
#include "zuradev/core/notification_manager.h"

namespace
{

bool wants_overlay_scroll_bars(const settings& preferences)
{
    const auto choice = setting_or<std::string>(preferences, "overlay_scroll_bars", "system");
    return choice == "system" ? px_use_overlay_scroll_bars() : choice == "enabled";
}

void mark_all_windows_dirty(unsigned /*texture*/, void*)
{
    for (window* each : window::get_windows())
        each->mark_dirty();
}

} // namespace

theme_loader::theme_loader(SP<catalogue> packages, px_file_system* file_system, SP<settings> preferences)
    : packages(std::move(packages)), file_system(file_system), preferences(std::move(preferences)),
      theme_settings(make_sp<settings>())
{
    theme_settings->add_parent(this->preferences);
}

theme_loader::~theme_loader()
{
    px_watch_overlay_scroll_bars(nullptr, nullptr);
    preferences->clear_on_change(this);
    packages->remove_change_listener(this);
}

void theme_loader::load(std::function<void()> done)
{
    on_loaded = [done](const theme*) { done(); };
    reload_theme();
}

void theme_loader::follow_changes(std::function<void(const theme*)> use)
{
    on_loaded = std::move(use);
    packages->add_change_listener(this);
    preferences->add_on_change(this, [this] { reload_theme(); });
    px_watch_overlay_scroll_bars(reload_theme_helper, this);
}

void theme_loader::reload_theme()
{
    set_child(theme_settings->values, "overlay_scroll_bars", wants_overlay_scroll_bars(*preferences));
    load_theme(theme_file_name(*preferences));
}

// It takes the place of a load that is under way, so the newest always wins.
void theme_loader::load_theme(const_substring name)
{
    loading = std::make_unique<theme>();
    loading->load(name, packages, file_system, theme_settings, theme_reloaded_callback, this);
}

void theme_loader::reload_theme_helper(void* self)
{
    static_cast<theme_loader*>(self)->reload_theme();
}

void theme_loader::theme_reloaded_callback(void* self, theme*)
{
    static_cast<theme_loader*>(self)->use_loaded_theme();
}

void theme_loader::use_loaded_theme()
{
    report_mistakes();
    const bool is_first = !current_;
    std::unique_ptr<theme> previous;
    if (is_first || !loading->rules().empty())
        previous = std::exchange(current_, std::move(loading));
    if (is_first && current_->rules().empty())
        return load_theme(default_theme_file);

    // A copy, since the end of the first load may put another function there.
    const auto use = on_loaded;
    use(current());
}

// Once, and not with every other setting that has the theme loaded again.
void theme_loader::report_mistakes()
{
    const std::string name = theme_file_name(*preferences);
    if (std::exchange(reported, name) == name)
        return;
    for (const error& e : loading->errors())
        reportError(e.format());
    if (loading->errors().empty() && loading->rules().empty())
        reportError("No package has a theme " + name + " with any rules in it");
}

void theme_loader::on_file_modified(const catalogue::file* f)
{
    files_dirty |= wildcard_imatch(theme_file_name(*preferences), f->name);
    if (string_buffer path; wildcard_imatch("*.png", f->name))
        px_reload_texture(f->full_path(&path).str().c_str(), file_system, mark_all_windows_dirty, nullptr);
}

// Only now has a deleted file left the catalogue.
void theme_loader::end_changes()
{
    if (!std::exchange(files_dirty, false))
        return;
    reported.clear();
    reload_theme();
}
