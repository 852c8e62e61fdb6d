#pragma once

#include "base/mutex.h"
#include "ui/settings/settings.h"
#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/lexer/wregex.h"
#include "zuradev/ui/text/util/coalesced_trigger.h"

#include <boost/unordered_map.hpp>

class menu_loader;
class settings_loader;
struct SyntaxSummary;

// Knows every grammar in the packages without compiling any, and picks the one for a file name or a first line.
// A grammar is known by its engine path; the empty path is "none". For the main thread, except where it says otherwise.
class SyntaxManager : public Singleton<SyntaxManager>
{
public:
    struct SyntaxSpec
    {
        std::wstring name; // empty when the file could not be read
        // True marks a hidden extension: its files open with the grammar, but no dialog offers it for saving.
        std::vector<std::pair<std::wstring, bool>> extensions;
    };
    using SyntaxMap = boost::unordered_map<std::wstring, SyntaxSpec>;
    using StringMap = boost::unordered_map<std::wstring, std::wstring>;

    ~SyntaxManager();

    // Fills the registry and the menu of grammars, and keeps them in step with the grammar files and their settings.
    // Both loaders are borrowed, and may be null.
    void init(settings_loader* loader, menu_loader* menus = nullptr);
    void reload();

    // Tries "a.min.js", then "min.js", then "js".
    std::wstring syntaxForFile(const std::wstring& path) const;
    // An extension or a whole file name: as it is written, then in lower case.
    std::wstring syntaxForExtension(const std::wstring& extension) const;
    // The first grammar whose first-line pattern occurs in the text.
    std::wstring syntaxForContent(zevur::usubstring text) const;

    const SyntaxMap& syntaxes() const { return syntaxes_; }

    // Any thread may ask these three.
    // The base name of the file when the grammar gives no name.
    std::wstring nameForSyntaxFile(const std::wstring& syntax) const;
    std::string scopeForSyntaxFile(const std::wstring& syntax) const;
    // From scope name to grammar. A copy, which no reload changes under a compilation.
    StringMap scopeMap() const;

    // The first grammar to register an extension keeps it, until the next reload.
    void registerExtension(const std::wstring& syntax, const std::wstring& extension, bool hidden);
    // Takes the extension from the grammar that has it, and records the change in the user's settings of both.
    void assignExtensionToSyntax(const std::wstring& extension, const std::wstring& syntax);

    // Called at the end of every reload.
    callback_list<> onReload;

private:
    struct GrammarNames
    {
        StringMap filesByScope;
        StringMap names;
        boost::unordered_map<std::wstring, std::string> scopes;
    };

    void registerFromSettings(const std::wstring& syntax);
    void registerFromSummary(const SyntaxSummary& summary);
    void publishNames(const std::vector<SyntaxSummary>& summaries);
    void releaseSettings();

    settings_loader* settingsLoader = nullptr;
    menu_loader* menuLoader = nullptr;
    std::vector<SP<settings>> watchedSettings;
    std::vector<SP<zevur::FileManager::FileWatch>> fileWatches;
    coalesced_trigger reloadTrigger{ [this] { reload(); } };

    StringMap extensions; // to grammars
    SyntaxMap syntaxes_;
    std::vector<std::pair<oniguruma::wregex, std::wstring>> firstLines;

    mutable mutex namesLock; // no other lock is taken inside it
    GrammarNames grammarNames;
};
