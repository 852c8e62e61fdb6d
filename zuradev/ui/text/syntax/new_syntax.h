// Grammars as documents hold them: shared, and compiled when the first text is lexed.
#pragma once

#include "base/mutex.h"
#include "zuradev/ui/text/files/file_manager.h"
#include "zuradev/ui/text/lexer/lexer.h"

#include <map>
#include <set>

class NewSyntax : public ref_counted
{
public:
    // Both are empty for the built-in plain text.
    std::wstring path;
    std::wstring name;

    // Null until it is realised, and the same from then on.
    std::unique_ptr<Lexer> lexer;
    // Held by whoever realises it, lexes with it or interns a scope in it.
    ::mutex mutex;
};

// Hands out one NewSyntax for each grammar file, and a new one once a file that it was made from has changed, come or
// gone. It needs the file manager and the SyntaxManager. Any thread may use it.
class NewSyntaxManager : public Singleton<NewSyntaxManager>
{
public:
    NewSyntaxManager();
    ~NewSyntaxManager();

    // Never null, and not compiled by this call.
    SP<NewSyntax> load(const std::wstring& path);
    // Gives the syntax its lexer, unless it has one. A grammar that cannot be used is reported to the user and lexes
    // as plain text. The caller holds the mutex of the syntax.
    void realiseSyntax(const SP<NewSyntax>& syntax);
    // Plain text, already realised.
    SP<NewSyntax> defaultSyntax();

    // Forgets the syntaxes that were made from these files, or whose includes now lead to others, and then posts
    // "reload_file_settings". For the main thread.
    void reload(const std::set<std::wstring>& changed);

private:
    std::unique_ptr<Lexer> compile(const std::wstring& key);
    bool dropOutdated(const std::set<std::wstring>& changed);

    mutex lock;                                     // taken after the mutex of a syntax, never before it
    std::map<std::wstring, SP<NewSyntax>> syntaxes; // by grammar file
    std::map<std::wstring, std::vector<GrammarDependency>> dependencies; // of what was compiled last from that file
    SP<NewSyntax> plainText;
    GrammarCache grammarCache;

    std::set<std::wstring> changedFiles; // since the registry was last reloaded
    SP<zevur::FileManager::FileWatch> watch;
};

// Realises the syntax, for a caller who does not hold its mutex.
inline Lexer& realisedLexer(const SP<NewSyntax>& syntax)
{
    lock_guard guard(syntax->mutex);
    if (!syntax->lexer)
        NewSyntaxManager::instance()->realiseSyntax(syntax);
    return *syntax->lexer;
}
