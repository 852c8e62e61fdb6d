#include "zuradev/ui/text/syntax/syntax_manager.h"

#include "base/log.h"
#include "ui/settings/settings_loader.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/files/wide_path.h"
#include "zuradev/ui/text/syntax/syntax_menu.h"
#include "zuradev/ui/text/syntax/syntax_summary.h"

namespace
{

constexpr wchar_t grammarPattern[] = L"*.tmLanguage";
constexpr wchar_t settingsPattern[] = L"*.corvane-settings";
constexpr char extensionsKey[] = "extensions";
constexpr char hiddenExtensionsKey[] = "hidden_extensions";

template <class Map>
typename Map::mapped_type valueOrEmpty(const Map& map, const std::wstring& key)
{
    const auto entry = map.find(key);
    return entry == map.end() ? typename Map::mapped_type() : entry->second;
}

// In the order in which they get to claim extensions and first lines.
std::vector<std::wstring> grammarFiles()
{
    std::vector<std::wstring> paths = findPackageFiles(grammarPattern);
    std::ranges::stable_sort(paths, {}, [](const std::wstring& path) { return zevur::base_name(path).view(); });
    return paths;
}

std::string settingsName(const std::wstring& syntax)
{
    return toUtf8(zevur::with_extension(zevur::leaf_name(syntax), L"corvane-settings"));
}

std::vector<std::wstring> readExtensions(const settings& layer, const char* key)
{
    std::vector<std::wstring> list;
    if (const value* found = layer.find(key))
        from_value(*found, &list);
    std::erase(list, L""); // left by an element that is no string
    return list;
}

void removeFromSettings(settings_loader& loader, const std::wstring& syntax, const std::wstring& extension)
{
    const std::string name = settingsName(syntax);
    const SP<settings> layer = loader.load_mutable_settings(name.c_str());

    std::vector<std::wstring> list = readExtensions(*layer, extensionsKey);
    if (const auto entry = std::ranges::find(list, extension); entry != list.end())
        list.erase(entry);
    set_child(layer->values, extensionsKey, list);

    // As a hidden one it would claim the files back at the next reload.
    list = readExtensions(*layer, hiddenExtensionsKey);
    if (std::erase(list, extension) > 0)
        set_child(layer->values, hiddenExtensionsKey, list);
    loader.flush_mutable_settings(name.c_str());
}

void addToSettings(settings_loader& loader, const std::wstring& syntax, const std::wstring& extension)
{
    const std::string name = settingsName(syntax);
    const SP<settings> layer = loader.load_mutable_settings(name.c_str());

    std::vector<std::wstring> list = readExtensions(*layer, extensionsKey);
    list.push_back(extension);
    set_child(layer->values, extensionsKey, list);
    loader.flush_mutable_settings(name.c_str());
}

// The first-line pattern; empty when there is none that compiles.
oniguruma::wregex build_onig_regex(const SyntaxSummary& summary)
{
    if (summary.firstLineMatch.empty())
        return {};
    try
    {
        return oniguruma::wregex(summary.firstLineMatch, 0);
    }
    catch (const oniguruma::regex_error& error)
    {
        log_helper() << "Unable to parse firstLineMatch \"" << toUtf8(summary.firstLineMatch) << "\":" << error.what()
                     << " of " << toUtf8(summary.path);
        return {};
    }
}

void onFileChanged(const std::wstring&, zevur::FileManager::WatchCallbackReason, void* trigger)
{
    static_cast<coalesced_trigger*>(trigger)->trigger();
}

} // namespace

SyntaxManager::~SyntaxManager()
{
    releaseSettings();
}

void SyntaxManager::init(settings_loader* loader, menu_loader* menus)
{
    settingsLoader = loader;
    menuLoader = menus;
    reload();
    for (const wchar_t* pattern : { settingsPattern, grammarPattern })
        fileWatches.push_back(watchFiles(pattern, zevur::FileManager::AnyReason, onFileChanged, &reloadTrigger));
}

void SyntaxManager::reload()
{
    extensions.clear();
    syntaxes_.clear();
    firstLines.clear();
    releaseSettings();

    // Settings come first, so that they win over what the grammars themselves declare.
    const std::vector<std::wstring> paths = grammarFiles();
    if (settingsLoader)
        for (const std::wstring& path : paths)
            registerFromSettings(path);

    std::vector<SyntaxSummary> summaries = loadSummaries(paths);
    std::erase_if(summaries, [](const SyntaxSummary& summary) { return summary.path.empty(); });
    for (const SyntaxSummary& summary : summaries)
        registerFromSummary(summary);
    publishNames(summaries);
    if (menuLoader)
        registerSyntaxMenu(syntaxes_, menuLoader);

    onReload.call();
}

void SyntaxManager::registerFromSettings(const std::wstring& syntax)
{
    const SP<settings> layer = settingsLoader->load_settings(settingsName(syntax).c_str());
    for (const std::wstring& extension : readExtensions(*layer, extensionsKey))
        registerExtension(syntax, extension, false);
    for (const std::wstring& extension : readExtensions(*layer, hiddenExtensionsKey))
        registerExtension(syntax, extension, true);

    // The file watch tells of a change before the loader has read it.
    layer->add_on_change(this, [this] { reloadTrigger.trigger(); });
    watchedSettings.push_back(layer);
}

void SyntaxManager::releaseSettings()
{
    for (const SP<settings>& layer : watchedSettings)
        layer->clear_on_change(this);
    watchedSettings.clear();
}

void SyntaxManager::registerFromSummary(const SyntaxSummary& summary)
{
    for (const std::wstring& fileType : summary.fileTypes)
        registerExtension(summary.path, fileType, false);
    syntaxes_[summary.path].name = summary.name;

    if (const oniguruma::wregex firstLine = build_onig_regex(summary); firstLine.get())
        firstLines.emplace_back(firstLine, summary.path);
}

void SyntaxManager::publishNames(const std::vector<SyntaxSummary>& summaries)
{
    GrammarNames fresh;
    for (const SyntaxSummary& summary : summaries)
    {
        fresh.names[summary.path] = summary.name;
        fresh.scopes[summary.path] = toUtf8(summary.scopeName);
        if (!summary.scopeName.empty())
            fresh.filesByScope[summary.scopeName] = summary.path;
    }
    lock_guard guard(namesLock);
    grammarNames = std::move(fresh);
}

std::wstring SyntaxManager::syntaxForFile(const std::wstring& path) const
{
    for (zevur::usubstring name = zevur::leaf_name(path); !name.empty(); name = zevur::leftmost_extension(name))
        if (std::wstring syntax = syntaxForExtension(name.str()); !syntax.empty())
            return syntax;
    return {};
}

std::wstring SyntaxManager::syntaxForExtension(const std::wstring& extension) const
{
    return valueOrEmpty(extensions, extensions.count(extension) ? extension : lowercase(extension));
}

std::wstring SyntaxManager::syntaxForContent(zevur::usubstring text) const
{
    oniguruma::wcmatch match;
    for (const auto& [pattern, syntax] : firstLines)
    {
        try
        {
            if (oniguruma::regex_search(text.begin(), text.end(), text.begin(), text.end(), match, pattern))
                return syntax;
        }
        catch (const oniguruma::regex_error& error)
        {
            log_helper() << "error in regex: " << error.what() << " in firstLineMatch of " << toUtf8(syntax);
        }
    }
    return {};
}

std::wstring SyntaxManager::nameForSyntaxFile(const std::wstring& syntax) const
{
    lock_guard guard(namesLock);
    const std::wstring name = valueOrEmpty(grammarNames.names, syntax);
    return name.empty() ? zevur::base_name(syntax).str() : name;
}

std::string SyntaxManager::scopeForSyntaxFile(const std::wstring& syntax) const
{
    lock_guard guard(namesLock);
    return valueOrEmpty(grammarNames.scopes, syntax);
}

SyntaxManager::StringMap SyntaxManager::scopeMap() const
{
    lock_guard guard(namesLock);
    return grammarNames.filesByScope;
}

void SyntaxManager::registerExtension(const std::wstring& syntax, const std::wstring& extension, bool hidden)
{
    extensions.try_emplace(extension, syntax);
    extensions.try_emplace(lowercase(extension), syntax);

    auto& claimed = syntaxes_[syntax].extensions;
    const std::pair claim(extension, hidden);
    if (std::ranges::find(claimed, claim) == claimed.end())
        claimed.push_back(claim);
}

void SyntaxManager::assignExtensionToSyntax(const std::wstring& extension, const std::wstring& syntax)
{
    if (extension.empty())
        return;
    log_helper() << "Assigning " << toUtf8(extension) << " to syntax " << toUtf8(syntax);

    const std::wstring oldSyntax = syntaxForExtension(extension);
    extensions.erase(extension);
    extensions.erase(lowercase(extension));
    registerExtension(syntax, extension, false);

    if (!settingsLoader)
        return;
    if (!oldSyntax.empty())
        removeFromSettings(*settingsLoader, oldSyntax, extension);
    addToSettings(*settingsLoader, syntax, extension);
}
