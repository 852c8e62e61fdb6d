#pragma once

#include "zuradev/ui/text/lexer/multi_matcher.h"
#include "zuradev/ui/text/scope/name_stack.h"

#include <unordered_map>

// What the language metadata says about the indentation of a line. Each rule is looked up once for a scope, so one
// object serves the scopes of one grammar. For the main thread.
class AutoIndent
{
public:
    // A line comes without its line feed, and a pattern must match from its first character. A rule that is missing or
    // faulty never holds.
    bool increaseIndent(zevur::usubstring line, NameStack scope);
    bool decreaseIndent(zevur::usubstring line, NameStack scope);
    bool increaseNextLineIndent(zevur::usubstring line, NameStack scope);
    bool disableIncreaseNextLineIndent(zevur::usubstring line, NameStack scope);
    bool ignoredLine(zevur::usubstring line, NameStack scope);
    bool cancelCompletion(zevur::usubstring line, NameStack scope);

    // Whether the rules tell where a block ends. Elsewhere, as in Python or in prose, only its indentation does.
    bool endsBlocks(NameStack scope);

    bool preserveIndent(NameStack scope);
    bool indentBracketsParen(NameStack scope);
    bool indentBracketsSquare(NameStack scope);

    // To be called at a change of grammar, after which the ids of scopes mean other scopes.
    void clear() { *this = {}; }

private:
    // By the id of the scope; empty until it is asked about.
    template <class Rule>
    using Cache = std::vector<std::optional<Rule>>;

    // Null for none.
    using Pattern = SP<GrammarRegex>;

    const Pattern& rule(NameStack scope, const wchar_t* key, Cache<Pattern>& cache);
    bool matchRegex(zevur::usubstring line, NameStack scope, const wchar_t* key, Cache<Pattern>& cache);
    Pattern compiled(const_substring pattern);
    static bool lookUpFlag(NameStack scope, const wchar_t* key, Cache<bool>& cache);

    std::unordered_map<std::string, Pattern> patterns; // by their text
    Cache<Pattern> increase, decrease, increaseNext, disableIncreaseNext, ignored, cancel;
    Cache<bool> indentationEnds, preserve, parens, squareBrackets;
};
