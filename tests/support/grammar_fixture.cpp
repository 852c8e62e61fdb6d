#include "tests/support/grammar_fixture.h"

#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

grammar_fixture::grammar_fixture(const std::vector<std::string>& shipped) : package_fixture(shipped)
{
    SyntaxManager::startup();
    SyntaxManager::instance()->init(loader());
    NewSyntaxManager::startup();
}

grammar_fixture::~grammar_fixture()
{
    NewSyntaxManager::shutdown();
    SyntaxManager::shutdown();
}

std::string grammar_fixture::add_grammar(const std::string& name, std::string_view xml)
{
    std::string file = "User/" + name + ".tmLanguage";
    write(file, xml);
    return "Packages/" + file;
}

SP<NewSyntax> grammar_fixture::syntax(const std::string& path)
{
    SP<NewSyntax> syntax = NewSyntaxManager::instance()->load(fromUtf8(path));
    lock_guard guard(syntax->mutex);
    NewSyntaxManager::instance()->realiseSyntax(syntax);
    return syntax;
}

std::vector<scoped_text> grammar_fixture::tokens(const std::string& path, const std::string& text)
{
    SP<NewSyntax> grammar = syntax(path);
    lock_guard guard(grammar->mutex);

    std::wstring wide = fromUtf8(text);
    std::vector<TokenInfo> infos;
    LexerState* state = grammar->lexer->initialState();
    for (std::wstring_view rest = wide; !rest.empty();)
    {
        std::wstring_view line = rest.substr(0, std::min(rest.find('\n'), rest.size()) + 1);
        state = lex(state, line, infos);
        rest.remove_prefix(line.size());
    }

    std::vector<scoped_text> result;
    for (const TokenInfo& info : infos)
        result.emplace_back(toUtf8(info.text()), trim_back(info.scope->text(), " ").str());
    return result;
}

std::vector<scoped_text> grammar_fixture::runs(const std::string& path, const std::string& text)
{
    std::vector<scoped_text> joined;
    for (const scoped_text& token : tokens(path, text))
    {
        if (!joined.empty() && joined.back().second == token.second)
            joined.back().first += token.first;
        else
            joined.push_back(token);
    }
    return joined;
}
