#include "application/shell/global_settings.h"

#include "application/shell/update_check.h"
#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "ui/control/scroll_animation.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/settings_loader.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/key_frame_animation.h"
#include "zuradev/ui/text/encoding/file_encoding.h"

namespace
{

// A file that cannot be read counts as an empty map.
bool read_old_settings(const std::string& path, value_map* out)
{
    std::string text;
    value parsed;
    return !read_file(path.c_str(), &text, max_settings_file_size) ||
           (parse_value(text, &parsed) && parsed.copy_to(out));
}

} // namespace

void migrate_user_settings(const std::string& packages_path)
{
    const std::string target = packages_path + "/User/" + preferences_file;
    const std::string base_file = packages_path + "/User/Base File.corvane-settings";
    const std::string global_file = packages_path + "/User/Global.corvane-settings";
    if (file_exists(target.c_str()) || (!file_exists(base_file.c_str()) && !file_exists(global_file.c_str())))
        return;

    value_map merged, global;
    if (!read_old_settings(base_file, &merged) || !read_old_settings(global_file, &global))
        return;
    merged.merge(global);

    string_buffer text;
    write_pretty_value(merged, &text);
    if (std::string reason; !write_file(target.c_str(), text.data(), text.size(), &reason))
        log_helper() << "Unable to write " << target << ": " << reason;
}

void copy_global_settings(const settings& preferences)
{
    const auto copy = [&](const char* key, auto* variable) { *variable = setting_or(preferences, key, *variable); };
    copy("scroll_speed", &g_scroll_speed);
    copy("smooth_scroll", &g_smooth_scroll_enabled);
    copy("animation_enabled", &g_animation_enabled);
    copy("tree_animation_enabled", &g_animate_tree_expansion);
    copy("update_check", &g_update_check);
    g_enable_hexadecimal_encoding =
        setting_or(preferences, "enable_hexadecimal_encoding", g_enable_hexadecimal_encoding.load());
}

std::string theme_file_name(const settings& preferences)
{
    return setting_or<std::string>(preferences, "theme", default_theme_file);
}

void follow_theme_with_widget_settings(const settings& preferences, settings_loader* loader)
{
    const std::string own_file = "Widget - " + base_name(theme_file_name(preferences)).str() + ".corvane-settings";
    const SP<settings> widget = loader->load_settings("Widget - Theme.corvane-settings");
    const SP<settings> of_theme = loader->load_settings(own_file.c_str());
    if (widget->has_parent(of_theme))
        return;

    widget->clear_parents();
    widget->add_parent(of_theme);
    widget->notify_change();
}
