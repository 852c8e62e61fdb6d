#include "zuradev/ui/text/syntax/new_syntax.h"

#include "ui/model/notifications.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

using zevur::FileManager;

namespace
{
const wchar_t* const phpPath = L"Packages/PHP/PHP.tmLanguage";

// The grammar file that lexes a syntax. PHP documents are HTML, whose grammar includes that of the code.
std::wstring syntaxKey(const std::wstring& path)
{
    return path == phpPath ? L"Packages/HTML/HTML.tmLanguage" : path;
}

std::unique_ptr<Lexer> plainTextLexer()
{
    TextMateGrammar grammar;
    grammar.name = L"default";
    grammar.scopeName = L"text.plain";
    GrammarCache nothingIncluded;
    return compileLexerContexts(RawSyntax(grammar, {}, nothingIncluded).contexts, grammar.name);
}

void onGrammarChanged(const std::wstring& file, FileManager::WatchCallbackReason, void* manager)
{
    static_cast<NewSyntaxManager*>(manager)->reload(file);
}
} // namespace

NewSyntaxManager::NewSyntaxManager()
    : watch(watchFiles(L"*.tmLanguage", FileManager::Modified | FileManager::Deleted, onGrammarChanged, this))
{}

SP<NewSyntax> NewSyntaxManager::load(const std::wstring& path)
{
    std::wstring key = syntaxKey(path);
    lock_guard guard(lock);
    SP<NewSyntax>& syntax = syntaxes[key];
    if (!syntax)
    {
        syntax = make_sp<NewSyntax>();
        syntax->path = path;
        syntax->name = path == phpPath ? L"PHP" : SyntaxManager::instance()->nameForSyntaxFile(key);
    }
    return syntax;
}

void NewSyntaxManager::realiseSyntax(const SP<NewSyntax>& syntax)
{
    if (syntax->lexer)
        return;
    std::wstring key = syntaxKey(syntax->path);
    try
    {
        syntax->lexer = compile(key);
    }
    catch (const std::exception& error) // nothing may leave a reading thread
    {
        reportError("Error loading syntax file \"" + toUtf8(key) + "\": " + error.what());
        syntax->lexer = plainTextLexer();
    }
}

std::unique_ptr<Lexer> NewSyntaxManager::compile(const std::wstring& key)
{
    lock_guard guard(lock);
    const GrammarFilesByScope files = SyntaxManager::instance()->scopeMap();
    try
    {
        std::unique_ptr<TextMateGrammar> grammar = readGrammarFile(key);
        RawSyntax raw(*grammar, files, grammarCache);
        for (const auto& [scope, file] : raw.dependencies)
            dependents[file].push_back(key);
        return compileLexerContexts(raw.contexts, key);
    }
    catch (const std::exception&)
    {
        // The fault may lie in any file that the grammar includes, and its repair is to be noticed.
        dependents[key].push_back(key);
        for (const auto& [scope, file] : files)
            dependents[file].push_back(key);
        throw;
    }
}

SP<NewSyntax> NewSyntaxManager::defaultSyntax()
{
    lock_guard guard(lock);
    if (!plainText)
    {
        plainText = make_sp<NewSyntax>();
        plainText->lexer = plainTextLexer();
    }
    return plainText;
}

void NewSyntaxManager::reload(const std::wstring& file)
{
    if (dropDependents(file)) // the listeners call load, so the lock is not held for them
        post_notification("reload_file_settings", value());
}

bool NewSyntaxManager::dropDependents(const std::wstring& file)
{
    lock_guard guard(lock);
    auto keys = dependents.find(file);
    if (keys == dependents.end())
        return false;
    for (const std::wstring& key : keys->second)
        syntaxes.erase(key);
    dependents.erase(keys);
    grammarCache.erase(file);
    return true;
}
