// A grammar file as it is written: a tree of rules whose includes are still names.
#pragma once

#include "base/memory_arena.h"
#include "base/ref_counted.h"
#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/lexer/plist.h"

#include <boost/unordered_map.hpp>

#include <memory>
#include <string>
#include <vector>

struct Rule;

using RuleList = std::vector<SP<Rule>>;
using RuleRepository = boost::unordered_map<std::wstring, SP<Rule>>;
// By the number of the group, 0 being the whole match. An empty entry is no name.
using CaptureNames = std::vector<const_substring>;

// Names the text that a pattern matches.
struct MatchRule : non_virtual_ref_counted<MatchRule>
{
    zevur::usubstring pattern;
    const_substring name;
    CaptureNames captures;
};

// Names a range that may span lines, inside which rules of its own apply.
struct BeginEndRule : non_virtual_ref_counted<BeginEndRule>
{
    zevur::usubstring begin;
    zevur::usubstring end;
    const_substring name;
    const_substring contentName;
    CaptureNames beginCaptures;
    CaptureNames endCaptures;
    RuleList patterns;
    bool applyEndPatternLast = false;
};

struct PatternsRule : non_virtual_ref_counted<PatternsRule>
{
    RuleList patterns;
};

struct IncludeRule : non_virtual_ref_counted<IncludeRule>
{
    std::wstring target; // "$self", "$base", "#entry" or the scope name of another grammar
};

// Exactly one part is set.
struct Rule : non_virtual_ref_counted<Rule>
{
    SP<MatchRule> match;
    SP<BeginEndRule> beginEnd;
    SP<PatternsRule> patterns;
    SP<IncludeRule> include;
};

struct TextMateGrammar
{
    TextMateGrammar() { arena.set_block_size(4096, 16384); }

    std::wstring name;
    std::wstring scopeName;
    std::wstring firstLineMatch;
    std::vector<std::wstring> fileTypes;
    std::wstring foldingStartMarker;
    std::wstring foldingStopMarker;
    RuleList patterns;
    RuleRepository repository;
    memory_arena arena{ 4096 }; // the texts of the rules
};

// Reads a whole grammar file, through its binary cache. Throws ParseException.
std::unique_ptr<TextMateGrammar> readGrammarFile(const std::wstring& path);

// These throw ParseException, and boost::bad_any_cast for a value of the wrong kind. The result does not refer to the
// property list.

// With headerOnly, the patterns and the repository are not looked at.
void parseTextMateGrammar(const boost::any& plist, TextMateGrammar& grammar, bool headerOnly);
// Null, after a log line, for a dictionary that is no kind of rule.
SP<Rule> parseRule(const boost::any& value, memory_arena* arena);
// Appends the rules under "patterns".
void parseRules(const plist_dict& dict, RuleList& rules, memory_arena* arena);
