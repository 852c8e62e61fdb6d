#include "zuradev/ui/text/snippet/snippet_manager.h"

#include "base/log.h"
#include "base/thread.h"
#include "zuradev/core/async_work_queue.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/scope/scope_selector.h"

namespace
{

constexpr const wchar_t* snippetFiles[] = { L"*.tmSnippet", L"*.corvane-snippet" };
constexpr int scanDelayMs = 500;

std::vector<std::wstring> findSnippetFiles()
{
    std::vector<std::wstring> paths;
    for (const wchar_t* wildcard : snippetFiles)
        std::ranges::move(findPackageFiles(wildcard), std::back_inserter(paths));
    return paths;
}

void onFileChanged(const std::wstring& path, zevur::FileManager::WatchCallbackReason reason, void* manager)
{
    static_cast<SnippetManager*>(manager)->reloadSnippet(path, reason != zevur::FileManager::Deleted);
}

} // namespace

void SnippetManager::loadSnippets()
{
    // The catalogue belongs to the main thread, so the files are listed before the scan thread starts.
    const auto startScan = [] {
        if (alive())
            thread().run([paths = findSnippetFiles()] { asyncScanSnippets(paths); });
    };
    px_set_timeout(startScan, scanDelayMs);
}

void SnippetManager::asyncScanSnippets(const std::vector<std::wstring>& paths)
{
    Table table;
    for (const std::wstring& path : paths)
        if (auto snippet = loadSnippetFromFile(path))
            table[path] = std::move(snippet);

    AsyncWorkQueue::pushCallback([table = std::move(table)]() mutable {
        if (alive())
            instance()->attachSnippets(std::move(table));
    });
}

void SnippetManager::attachSnippets(Table table)
{
    snippets = std::move(table);
    log_helper() << "loaded " << snippets.size() << " snippets";

    watches.clear();
    for (const wchar_t* pattern : snippetFiles)
        watches.push_back(watchFiles(pattern, zevur::FileManager::AnyReason, onFileChanged, this));
    refreshGui();
}

void SnippetManager::reloadSnippet(const std::wstring& path, bool reload)
{
    snippets.erase(path);
    if (auto snippet = reload ? loadSnippetFromFile(path) : nullptr)
        snippets[path] = std::move(snippet);
    refresh.trigger();
}

void SnippetManager::refreshGui()
{
    if (onSnippetsChanged)
        onSnippetsChanged();
}

bool SnippetManager::findSnippet(const std::wstring& name, std::wstring& contents) const
{
    const auto found = snippets.find(name);
    if (found != snippets.end())
        contents = found->second->contents.str();
    return found != snippets.end();
}

zevur::usubstring SnippetManager::snippetDescription(const std::wstring& name) const
{
    const auto found = snippets.find(name);
    return found != snippets.end() ? found->second->description : zevur::usubstring();
}

void SnippetManager::extractSnippets(NameStack scope, std::vector<Snippet*>* out) const
{
    const auto accepts = [](zevur::usubstring) { return true; };
    extractIf(scope, accepts, out);
}

void SnippetManager::extractSnippets(const std::wstring& prefix, NameStack scope, bool exact,
                                     std::vector<Snippet*>* out) const
{
    const auto accepts = [&](zevur::usubstring trigger) {
        return !trigger.empty() && (exact ? trigger.view() == prefix : trigger.view().starts_with(prefix));
    };
    extractIf(scope, accepts, out);
}

void SnippetManager::extractPunctuationSnippets(zevur::usubstring before, const wchar_t* characters, NameStack scope,
                                                std::vector<Snippet*>* out) const
{
    const auto accepts = [&](zevur::usubstring trigger) {
        return before.view().ends_with(trigger.view()) && trigger.find_first_of(characters);
    };
    extractIf(scope, accepts, out);
}

void SnippetManager::extractIf(NameStack scope, const std::function<bool(zevur::usubstring)>& accepts,
                               std::vector<Snippet*>* out) const
{
    // Many snippets share a selector, and matching one parses it.
    std::map<std::wstring_view, bool> applies = { { L"", true } };
    for (const auto& [name, snippet] : snippets)
    {
        if (!accepts(snippet->tabTrigger))
            continue;
        const auto [answer, isNew] = applies.try_emplace(snippet->scope.view());
        if (isNew)
            answer->second = match_selector(toUtf8(snippet->scope), scopeText(scope));
        if (answer->second)
            out->push_back(snippet.get());
    }
}
