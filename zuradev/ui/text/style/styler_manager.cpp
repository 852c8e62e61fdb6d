#include "zuradev/ui/text/style/styler_manager.h"

#include "ui/model/notifications.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/lexer/parse_exception.h"

namespace
{

void onColourSchemeChanged(const std::wstring& path, zevur::FileManager::WatchCallbackReason, void* manager)
{
    static_cast<StylerManager*>(manager)->reload(path);
}

} // namespace

StylerManager::StylerManager()
    : fileWatch(watchFiles(L"*.tmTheme", zevur::FileManager::AnyReason, onColourSchemeChanged, this))
{}

SP<Styler> StylerManager::load(const std::wstring& path)
{
    if (path.empty())
        return defaultStyler();
    SP<SelectorStyler>& loaded = stylers[path]; // also of a faulty scheme, whose repair is to be noticed
    if (loaded)
        return make_sp<Styler>(loaded);

    const auto scheme = make_sp<SelectorStyler>();
    try
    {
        scheme->loadFromFile(path);
    }
    catch (const ParseException& error)
    {
        reportError("Error loading colour scheme " + toUtf8(path) + ": " + error.what());
        return defaultStyler();
    }
    loaded = scheme;
    return make_sp<Styler>(scheme);
}

void StylerManager::reload(const std::wstring& path)
{
    // The scheme stays alive while the subscribers run.
    if (const auto dropped = stylers.extract(path))
        post_notification("reload_file_settings", value());
}
