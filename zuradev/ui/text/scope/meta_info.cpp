#include "zuradev/ui/text/scope/meta_info.h"

#include "base/file.h"
#include "base/log.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/cache_file.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/lexer/plist_cache.h"

namespace
{

// The summary holds the modification times of all files, their paths, and their trees. That of a faulty one is empty.
constexpr wchar_t summaryPath[] = L"Packages/Default/Meta Info Summary.cache";
constexpr uint32_t summaryVersion = 0x49EFCA73;

std::optional<plist_array> readSummary(const std::vector<std::wstring>& paths, const std::vector<long long>& times,
                                       plist_context* context)
{
    BinaryInputStream in;
    if (!readFromFileCompressed(toNativePath(summaryPath), summaryVersion, in))
        return std::nullopt;
    std::vector<long long> storedTimes;
    in >> storedTimes;
    std::vector<std::wstring> storedPaths(paths.size());
    for (std::wstring& path : storedPaths)
        in >> path;
    // Installed files often share one time, so the times alone do not tell one set of files from another.
    if (storedTimes != times || storedPaths != paths)
        return std::nullopt;

    plist_array trees;
    readFromStream(in, trees, context);
    if (in.damaged() || trees.size() != paths.size())
        return std::nullopt;
    return trees;
}

// Empty when the file cannot be used.
boost::any loadTree(const std::wstring& path, plist_context* context)
{
    try
    {
        boost::any tree;
        parsePropertyList(path, tree, context, true);
        return tree;
    }
    catch (const ParseException& error)
    {
        // While a package is being removed, the catalogue still lists files that have gone.
        if (file_exists(toUtf8(toNativePath(path)).c_str()))
            reportError("Error loading meta info from " + toUtf8(path) + ": " + error.what());
        return {};
    }
}

plist_array loadTrees(const std::vector<std::wstring>& paths, plist_context* context)
{
    const std::vector<long long> times = modificationTimes(paths, 0);
    if (std::optional<plist_array> trees = readSummary(paths, times, context))
        return std::move(*trees);

    log_helper() << "Generating meta info summary";
    BinaryOutputStream out;
    out << times;
    plist_array trees;
    for (const std::wstring& path : paths)
    {
        out << path;
        trees.push_back(loadTree(path, context));
    }
    out << trees;
    writeToFileCompressed(toNativePath(summaryPath), summaryVersion, out, true);
    return trees;
}

// Throws boost::bad_any_cast for a value of another shape, and then leaves the variables as they were.
void applyVariables(const boost::any& value, std::map<std::string, std::string>& variables)
{
    constexpr std::pair<const char*, const char*> commentMarkers[] = {
        { "TM_COMMENT_START", "TM_COMMENT_END" },
        { "TM_COMMENT_START_2", "TM_COMMENT_END_2" },
        { "TM_COMMENT_START_3", "TM_COMMENT_END_3" },
    };

    std::map<std::string, std::string> inherited = variables;
    std::map<std::string, std::string> own;
    for (const boost::any& element : boost::any_cast<const plist_array&>(value))
    {
        const auto& variable = boost::any_cast<const plist_dict&>(element);
        if (!findValue(variable, g_key_name))
            continue;
        const const_substring name = readUtf8String(variable, g_key_name);
        if (findValue(variable, g_key_value))
            own[name.str()] = readUtf8String(variable, g_key_value).str();

        // The start of a comment must not pair with the end of another kind that a weaker match gave.
        for (const auto& [start, end] : commentMarkers)
            if (name == start)
                inherited.erase(end);
    }
    own.merge(inherited);
    variables = std::move(own);
}

void onPreferencesChanged(const std::wstring&, zevur::FileManager::WatchCallbackReason, void* reloadTrigger)
{
    static_cast<coalesced_trigger*>(reloadTrigger)->trigger();
}

} // namespace

MetaInfoManager::MetaInfoManager()
    : fileWatch(watchFiles(L"*.tmPreferences", zevur::FileManager::AnyReason, onPreferencesChanged, &reloadTrigger))
{
    reload();
}

const boost::any* MetaInfoManager::metaInfo(const std::wstring& name, NameStack scope) const
{
    const auto setting = index.find(name);
    if (setting == index.end())
        return nullptr;
    const int best = setting->second.selectors.best_match(scopeText(scope));
    return best < 0 ? nullptr : &setting->second.values[best];
}

std::map<std::string, std::string> MetaInfoManager::dictMetaInfo(const std::wstring& name, NameStack scope) const
{
    std::map<std::string, std::string> variables;
    const auto setting = index.find(name);
    if (setting == index.end())
        return variables;

    std::vector<int> matches;
    setting->second.selectors.all_matches(scopeText(scope), &matches);
    for (const int match : matches)
    {
        try
        {
            applyVariables(setting->second.values[match], variables);
        }
        catch (const boost::bad_any_cast&)
        {
            log_helper() << "Ignoring meta info " << toUtf8(name) << " that is no array of names and values";
        }
    }
    return variables;
}

void MetaInfoManager::reload()
{
    ++generation;
    index.clear();
    preferences_.clear();
    context.clear();

    const std::vector<std::wstring> paths = findPackageFiles(L"*.tmPreferences");
    const plist_array trees = loadTrees(paths, &context);
    for (size_t i = 0; i < trees.size(); ++i)
    {
        try
        {
            if (!trees[i].empty())
                addPreference(trees[i]);
        }
        catch (const std::exception& error) // a missing key, or a value of the wrong type
        {
            reportError(std::string("Error loading meta info: ") + error.what() + " in " + toUtf8(paths[i]));
        }
    }
}

void MetaInfoManager::addPreference(const boost::any& tree)
{
    const auto& top = boost::any_cast<const plist_dict&>(tree);
    const std::string scope = readUtf8String(top, g_key_scope).str();
    const boost::any* settingsValue = findValue(top, g_key_settings);
    if (!settingsValue)
        throw ParseException("No settings key");
    const auto& settings = boost::any_cast<const plist_dict&>(*settingsValue);

    for (const auto& [name, value] : settings)
    {
        MetaInfo& setting = index[fromUtf8(name->text())];
        setting.selectors.add_selector(scope.c_str());
        setting.values.push_back(value);
    }
    preferences_.emplace_back(fromUtf8(scope), settings);
}
