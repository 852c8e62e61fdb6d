#pragma once

#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/scope/name_stack.h"
#include "zuradev/ui/text/snippet/snippet_file.h"
#include "zuradev/ui/text/util/coalesced_trigger.h"

#include <functional>
#include <map>

class binding_map;
struct menu_item_t;

// The snippets of all packages. For the main thread; what it hands out is valid until a snippet file changes.
class SnippetManager : public Singleton<SnippetManager>
{
public:
    using Table = std::map<std::wstring, std::shared_ptr<Snippet>>; // by file name

    // Has the files read on a thread, once the start is over. Until they are attached there are no snippets.
    void loadSnippets();
    // Takes the table, and from then on follows the files.
    void attachSnippets(Table table);
    // Forgets the snippet and, with reload, reads its file again.
    void reloadSnippet(const std::wstring& path, bool reload);

    bool hasSnippet(const std::wstring& name) const { return snippets.contains(name); }
    bool findSnippet(const std::wstring& name, std::wstring& contents) const;
    zevur::usubstring snippetDescription(const std::wstring& name) const;

    // These append the snippets for a scope in the order of their files: all of them;
    void extractSnippets(NameStack scope, std::vector<Snippet*>* out) const;
    // those whose trigger begins with the prefix or, with exact, equals it;
    void extractSnippets(const std::wstring& prefix, NameStack scope, bool exact, std::vector<Snippet*>* out) const;
    // those whose trigger ends the text and holds one of the characters.
    void extractPunctuationSnippets(zevur::usubstring before, const wchar_t* characters, NameStack scope,
                                    std::vector<Snippet*>* out) const;

    // A submenu for every folder, without the package "Default".
    void extractMenu(menu_item_t* root) const;
    // The trigger followed by Tab, unless another snippet has the same trigger and scope.
    void extractBindings(binding_map* map) const;

    // When set, it is called for every attached table, and once for each batch of changed files.
    std::function<void()> onSnippetsChanged;

private:
    void refreshGui();
    static void asyncScanSnippets(const std::vector<std::wstring>& paths);
    void extractIf(NameStack scope, const std::function<bool(zevur::usubstring trigger)>& accepts,
                   std::vector<Snippet*>* out) const;

    Table snippets;
    std::vector<SP<zevur::FileManager::FileWatch>> watches;
    coalesced_trigger refresh{ [this] { refreshGui(); } };
};
