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
    std::vector<GrammarDependency> noDependencies;
    return compileLexerContexts(RawSyntax(grammar, {}, nothingIncluded, noDependencies).contexts, grammar.name);
}

void onGrammarChanged(const std::wstring& file, FileManager::WatchCallbackReason, void* changedFiles)
{
    static_cast<std::set<std::wstring>*>(changedFiles)->insert(file);
}
} // namespace

NewSyntaxManager::NewSyntaxManager()
    : watch(watchFiles(L"*.tmLanguage", FileManager::AnyReason, onGrammarChanged, &changedFiles))
{
    // Not at the change itself, when the registry does not know yet what has come and gone.
    SyntaxManager::instance()->onReload.add(this, [this] { reload(std::exchange(changedFiles, {})); });
}

NewSyntaxManager::~NewSyntaxManager()
{
    SyntaxManager::instance()->onReload.remove(this);
}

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
    std::vector<GrammarDependency>& included = dependencies[key];
    included.clear();
    const std::unique_ptr<TextMateGrammar> grammar = readGrammarFile(key);
    const RawSyntax raw(*grammar, SyntaxManager::instance()->scopeMap(), grammarCache, included);
    return compileLexerContexts(raw.contexts, key);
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

void NewSyntaxManager::reload(const std::set<std::wstring>& changed)
{
    if (dropOutdated(changed)) // the listeners call load, so the lock is not held for them
        post_notification("reload_file_settings", value());
}

bool NewSyntaxManager::dropOutdated(const std::set<std::wstring>& changed)
{
    lock_guard guard(lock);
    for (const std::wstring& file : changed)
        grammarCache.erase(file);

    const GrammarFilesByScope files = SyntaxManager::instance()->scopeMap();
    const auto isOutdated = [&](const GrammarDependency& included) {
        return changed.contains(included.second) || grammarFile(files, included.first) != included.second;
    };
    return std::erase_if(syntaxes, [&](const auto& syntax) {
               return changed.contains(syntax.first) || std::ranges::any_of(dependencies[syntax.first], isOutdated);
           }) > 0;
}
