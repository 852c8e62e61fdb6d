#include "application/shell/ignored_package_list.h"

#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "ui/settings/settings.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

namespace
{

constexpr double quick_change_seconds = 2.0;
constexpr int max_quick_changes = 11;

std::vector<std::string> ignorable_names(const value* list)
{
    std::vector<std::string> names;
    if (list)
        from_value(*list, &names);
    std::erase_if(names, [](const std::string& name) {
        return name.empty() || compare_path(name, "Default") == 0 || compare_path(name, "User") == 0;
    });
    return names;
}

} // namespace

void ignored_package_list::read_cache()
{
    std::string text;
    if (value list; read_file(cache_path().c_str(), &text, max_settings_file_size) && parse_value(text, &list))
        names = ignorable_names(&list);
}

bool ignored_package_list::update(const settings& preferences, double now)
{
    std::vector<std::string> wanted = ignorable_names(preferences.find("ignored_packages"));
    if (wanted == names)
        return false;

    names = std::move(wanted);
    log_helper() << "ignored packages updated to: " << to_value(names);
    if (is_looping(now))
    {
        px_show_error(nullptr, "It appears a package is trying to ignore itself, causing a loop.\n"
                               "Please resolve by removing the offending ignored_packages setting.");
        return false;
    }

    // After a failure the next start begins with the old list, and corrects itself.
    string_buffer text;
    write_value(to_value(names), &text);
    (void)write_file(cache_path().c_str(), text.data(), text.size());
    return true;
}

include_exclude_filter ignored_package_list::folder_filter() const
{
    include_exclude_filter filter;
    for (const std::string& name : names)
        filter.exclude.push_back(parse_pattern(packages_path + '/' + name));
    return filter;
}

// A package whose own settings ignore it comes back as soon as it has gone.
bool ignored_package_list::is_looping(double now)
{
    quick_changes = now - last_change_time > quick_change_seconds ? 0 : quick_changes + 1;
    last_change_time = now;
    return quick_changes > max_quick_changes;
}
