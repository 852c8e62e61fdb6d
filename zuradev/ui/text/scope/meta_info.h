#pragma once

#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/lexer/plist.h"
#include "zuradev/ui/text/scope/name_stack.h"
#include "zuradev/ui/text/scope/scope_selector.h"
#include "zuradev/ui/text/util/coalesced_trigger.h"

#include <list>
#include <map>

// The settings that the packages' "*.tmPreferences" files attach to scopes: indentation rules, comment markers, what
// counts as a symbol. For the main thread. What it hands out is valid until one of these files changes.
class MetaInfoManager : public Singleton<MetaInfoManager>
{
public:
    // The scope selector and the settings of one file.
    using Preference = std::pair<std::wstring, plist_dict>;

    MetaInfoManager();

    // The value from the file whose selector fits best, and among equals from the one that sorts first; or null.
    const boost::any* metaInfo(const std::wstring& name, NameStack scope) const;

    // For a setting that is an array of {name, value}, such as "shellVariables": the pairs from all files that fit,
    // the better overriding the weaker.
    std::map<std::string, std::string> dictMetaInfo(const std::wstring& name, NameStack scope) const;

    // In the order of their paths.
    const std::list<Preference>& preferences() const { return preferences_; }

    // A faulty file is reported and left out.
    void reload();
    // Changes with every reload, for those who remember answers.
    static inline unsigned generation = 0;

private:
    // All that the files say about one setting.
    struct MetaInfo
    {
        selector_set selectors;
        std::vector<boost::any> values; // parallel to the selectors
    };

    void addPreference(const boost::any& tree);

    plist_context context;
    boost::unordered_map<std::wstring, MetaInfo> index; // by the setting's name
    std::list<Preference> preferences_;
    coalesced_trigger reloadTrigger{ [this] { reload(); } };
    SP<zevur::FileManager::FileWatch> fileWatch;
};
