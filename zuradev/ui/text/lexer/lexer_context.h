// A grammar with its includes resolved: for each place in a text, the flat list of the patterns that apply there.
#pragma once

#include "zuradev/ui/text/lexer/grammar.h"
#include "zuradev/ui/text/lexer/string_allocator.h"

#include <memory>

enum class MatchKind
{
    match,
    begin, // opens a context
    end,   // closes the one that it belongs to
};

// The inside of a begin/end rule, or the top level of a grammar.
struct LexerContext
{
    struct Match
    {
        MatchKind kind;
        const wchar_t* pattern;
        std::vector<const char*> captureNames; // by the number of the group; null for no name
        const char* name = nullptr;            // of a plain match
        LexerContext* target = nullptr;        // of a begin pattern
    };

    LexerContext(StringAllocator& strings, const SP<BeginEndRule>& rule, const std::wstring& scope);

    std::vector<Match> patterns; // of two that match at the same place, the earlier wins
    const char* name;
    const char* contentName;
    const wchar_t* scopeName; // of the grammar that holds the rule
    int index = 0;            // in the list that is compiled
};

using GrammarFilesByScope = boost::unordered_map<std::wstring, std::wstring>;
// The grammars that includes have asked for, by file.
using GrammarCache = boost::unordered_map<std::wstring, std::unique_ptr<TextMateGrammar>>;
// The scope name of another grammar, and its file or the empty text.
using GrammarDependency = std::pair<std::wstring, std::wstring>;

std::wstring grammarFile(const GrammarFilesByScope& files, const std::wstring& scope);

// Appends the contexts, the top level first, and the grammars that includes name, also those that there are not.
// Contexts and texts lie in the arena. Throws ParseException; what was appended until then holds, and the contexts must
// be freed as well.
void loadLexerContexts(const TextMateGrammar& grammar, const GrammarFilesByScope& files, memory_arena& arena,
                       GrammarCache& cache, std::vector<LexerContext*>& contexts,
                       std::vector<GrammarDependency>& dependencies);

// Destroys the contexts and empties the arena.
void freeLexerContexts(memory_arena& arena, const std::vector<LexerContext*>& contexts);

// Owns the contexts of one grammar from their loading to their compilation.
struct RawSyntax
{
    RawSyntax(const TextMateGrammar& grammar, const GrammarFilesByScope& files, GrammarCache& cache,
              std::vector<GrammarDependency>& dependencies)
        : RawSyntax()
    {
        loadLexerContexts(grammar, files, arena, cache, contexts, dependencies);
    }
    ~RawSyntax() { freeLexerContexts(arena, contexts); }

    memory_arena arena{ 65536 };
    std::vector<LexerContext*> contexts;

private:
    RawSyntax() = default; // delegating to it makes the destructor run when loading throws
};
