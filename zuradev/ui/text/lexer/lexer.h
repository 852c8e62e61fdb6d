// A grammar in the form in which it is run.
#pragma once

#include "zuradev/ui/text/lexer/lexer_context.h"
#include "zuradev/ui/text/lexer/lexer_state.h"
#include "zuradev/ui/text/lexer/multi_matcher.h"

#include <sparsehash/dense_hash_map>

#include <deque>
#include <span>

// What a match of one of a context's patterns means.
struct CompiledMatch
{
    MatchKind kind;
    NameStack scopeFragment;                   // the scopes of the match, after the base of the state
    std::span<const NameElement> captureNames; // of the groups from 1 on
    const CompiledLexerContext* target;        // which a begin pattern opens
};

struct CompiledLexerContext
{
    int index = 0;                       // among the contexts of its lexer
    NameStack nameFragment = nullptr;    // "name "
    NameStack contentFragment = nullptr; // "name contentName "
    std::span<const CompiledMatch> matches;
    MultiMatcher matcher; // of the patterns of the matches

    // A context whose end refers to groups of its begin has no matcher, and is the model for instances that have one.
    bool endHasBackReferences = false;
    std::vector<RegexDefinition> definitions;
};

// Owns the compiled contexts of one grammar, and the states and scopes that lexing has met so far. Lexing changes it:
// see the mutex of NewSyntax.
class Lexer
{
public:
    // The top-level context comes first, and none is needed afterwards. Log lines name the path.
    // Throws oniguruma::regex_error.
    Lexer(const std::vector<LexerContext*>& sources, std::wstring path);

    // The state in which a text begins.
    LexerState* initialState() { return &initial; }
    // The grammar's own scope, such as "source.c ".
    NameStack rootScope() const { return initial.base; }

    NameStack pushStack(NameStack outer, NameStack inner) { return pushNameStack(stackTable, outer, inner, scratch); }
    NameStack pushElement(NameStack stack, NameElement element);

    // The context with the texts of these groups in its end pattern. Null, after a log line, if that does not compile.
    const CompiledLexerContext* instanceOf(const CompiledLexerContext& model,
                                           const std::vector<zevur::usubstring>& groups);

    // Logs trouble that would come again with line after line, the first time only.
    void warnOnce(const_substring trouble);

private:
    void compileMatches(const LexerContext& source, CompiledLexerContext& context, StringAllocator& strings);
    CompiledMatch compileMatch(const LexerContext::Match& source, const CompiledLexerContext& context);
    void buildMatcher(CompiledLexerContext& context, const std::vector<RegexDefinition>& definitions);
    const CompiledLexerContext* makeInstance(const CompiledLexerContext& model, const std::wstring& endPattern);
    NameElement element(const char* name) { return name && *name ? elementTable.lookup(name) : nullptr; }

    struct IdPairHash
    {
        size_t operator()(uint64_t ids) const { return (ids * 0x9E3779B97F4A7C15) >> 32; }
    };
    using InstanceKey = std::pair<const CompiledLexerContext*, std::wstring>; // the model and the end pattern

    std::wstring path;
    memory_arena arena{ 4096 };
    StringIdTable elementTable{ arena };
    google::dense_hash_map<uint64_t, NameStack, IdPairHash> pushedElements; // by the ids of stack and element
    std::string scratch;

    RegexCache regexes;
    std::deque<CompiledLexerContext> contexts;
    boost::unordered_map<InstanceKey, const CompiledLexerContext*> instances;
    LexerState initial;
    std::vector<std::string> warnings;

public:
    // Holds every scope of this lexer's tokens.
    StringIdTable stackTable{ arena };

    // What lex needs during a line, kept so that it need not allocate.
    std::vector<zevur::usubstring> captures;
    std::vector<const LexerState*> statesAtPosition;
};

// Throws ParseException for a pattern that does not compile.
std::unique_ptr<Lexer> compileLexerContexts(const std::vector<LexerContext*>& contexts, std::wstring path = {});
