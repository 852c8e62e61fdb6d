#pragma once

#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/style/styler.h"

// Loads each colour scheme once, and forgets it when its file changes. Every styler that it hands out is a new one.
class StylerManager : public Singleton<StylerManager>
{
public:
    StylerManager();

    // Never null: the empty path gives the default, and so does a faulty file, after an error. For the main thread.
    SP<Styler> load(const std::wstring& path);
    // Black on white, without rules. Any thread may ask for one.
    SP<Styler> defaultStyler() const { return make_sp<Styler>(defaultSelectorStyler); }

    // Drops a scheme that was asked for and posts "reload_file_settings", upon which its holders load it again.
    void reload(const std::wstring& path);

private:
    const SP<SelectorStyler> defaultSelectorStyler = make_sp<SelectorStyler>();
    std::map<std::wstring, SP<SelectorStyler>> stylers; // null for a faulty file
    SP<zevur::FileManager::FileWatch> fileWatch;
};
