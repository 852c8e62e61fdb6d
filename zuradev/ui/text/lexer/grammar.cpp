#include "zuradev/ui/text/lexer/grammar.h"

#include "base/log.h"
#include "zuradev/core/wide_string.h"

namespace
{
// No pattern has that many groups, and the list of names is as long as the largest number.
constexpr long maxCaptureNumber = 32767;

const plist_dict& asDict(const boost::any& value)
{
    return boost::any_cast<const plist_dict&>(value);
}

const plist_array& optionalArray(const plist_dict& dict, InternedString key)
{
    static const plist_array none;
    const boost::any* value = findValue(dict, key);
    return value ? boost::any_cast<const plist_array&>(*value) : none;
}

zevur::usubstring readArenaString(const plist_dict& dict, InternedString key, memory_arena* arena)
{
    return u_dupcstr(readString(dict, key), arena);
}

const_substring readName(const plist_dict& dict, InternedString key, memory_arena* arena)
{
    const_substring name = readOptionalUtf8String(dict, key);
    return name.empty() ? name : dupstr(name, arena);
}

size_t captureNumber(InternedString key)
{
    long number = std::strtol(key->text().str().c_str(), nullptr, 10);
    if (number < 0 || number > maxCaptureNumber)
        throw ParseException("Unexpected key value");
    return size_t(number);
}

// The list ends with the largest number that is given here; names below it that are not given here stay.
void parseCaptures(const plist_dict& rule, InternedString key, CaptureNames& names, memory_arena* arena)
{
    const boost::any* captures = findValue(rule, key);
    if (!captures)
        return;

    size_t length = 0;
    for (const auto& [number, capture] : asDict(*captures))
        length = std::max(length, captureNumber(number) + 1);
    names.resize(length);

    for (const auto& [number, capture] : asDict(*captures))
    {
        const auto* dict = boost::any_cast<plist_dict>(&capture);
        if (!dict || dict->size() != 1 || !findValue(*dict, g_key_name))
            throw ParseException("Unexpected capture value");
        names[captureNumber(number)] = readName(*dict, g_key_name, arena);
    }
}

SP<MatchRule> parseMatch(const plist_dict& dict, memory_arena* arena)
{
    auto rule = make_sp<MatchRule>();
    rule->pattern = readArenaString(dict, g_key_match, arena);
    rule->name = readName(dict, g_key_name, arena);
    parseCaptures(dict, g_key_captures, rule->captures, arena);
    return rule;
}

SP<BeginEndRule> parseBeginEnd(const plist_dict& dict, memory_arena* arena)
{
    auto rule = make_sp<BeginEndRule>();
    rule->begin = readArenaString(dict, g_key_begin, arena);
    rule->end = readArenaString(dict, g_key_end, arena);
    rule->name = readName(dict, g_key_name, arena);
    rule->contentName = readName(dict, g_key_content_name, arena);

    parseCaptures(dict, g_key_captures, rule->beginCaptures, arena);
    rule->endCaptures = rule->beginCaptures;
    parseCaptures(dict, g_key_begin_captures, rule->beginCaptures, arena);
    parseCaptures(dict, g_key_end_captures, rule->endCaptures, arena);

    if (const boost::any* last = findValue(dict, g_key_apply_end_pattern_last))
        rule->applyEndPatternLast = boost::any_cast<int>(*last) == 1;
    parseRules(dict, rule->patterns, arena);
    return rule;
}

void parseRepository(const plist_dict& entries, TextMateGrammar& grammar)
{
    for (const auto& [key, value] : entries)
    {
        std::wstring name = fromUtf8(key->text());
        if (grammar.repository.count(name))
            throw ParseException("Duplicate repository entry");
        if (SP<Rule> rule = parseRule(value, &grammar.arena))
            grammar.repository[name] = rule;
    }
}
} // namespace

void parseTextMateGrammar(const boost::any& plist, TextMateGrammar& grammar, bool headerOnly)
{
    const plist_dict& dict = asDict(plist);
    grammar.name = readString(dict, g_key_name);
    grammar.scopeName = readOptionalString(dict, g_key_scope_name);
    grammar.firstLineMatch = readOptionalString(dict, g_key_first_line_match);
    grammar.foldingStartMarker = readOptionalString(dict, g_key_folding_start_marker);
    grammar.foldingStopMarker = readOptionalString(dict, g_key_folding_stop_marker);
    for (const boost::any& type : optionalArray(dict, g_key_file_types))
        grammar.fileTypes.push_back(fromUtf8(boost::any_cast<const_substring>(type)));
    if (headerOnly)
        return;

    parseRules(dict, grammar.patterns, &grammar.arena);
    if (const boost::any* repository = findValue(dict, g_key_repository))
        parseRepository(asDict(*repository), grammar);
}

SP<Rule> parseRule(const boost::any& value, memory_arena* arena)
{
    const plist_dict& dict = asDict(value);
    auto rule = make_sp<Rule>();
    if (findValue(dict, g_key_match))
        rule->match = parseMatch(dict, arena);
    else if (findValue(dict, g_key_include))
    {
        rule->include = make_sp<IncludeRule>();
        rule->include->target = readString(dict, g_key_include);
    }
    else if (findValue(dict, g_key_begin))
        rule->beginEnd = parseBeginEnd(dict, arena);
    else if (findValue(dict, g_key_patterns))
    {
        rule->patterns = make_sp<PatternsRule>();
        parseRules(dict, rule->patterns->patterns, arena);
    }
    else
    {
        log_helper() << "Unexpected rule type, was expecting one of match, include, begin or patterns";
        return nullptr;
    }
    return rule;
}

void parseRules(const plist_dict& dict, RuleList& rules, memory_arena* arena)
{
    for (const boost::any& value : optionalArray(dict, g_key_patterns))
        if (SP<Rule> rule = parseRule(value, arena))
            rules.push_back(rule);
}

std::unique_ptr<TextMateGrammar> readGrammarFile(const std::wstring& path)
{
    plist_context context;
    boost::any plist;
    parsePropertyList(path, plist, &context, true);
    auto grammar = std::make_unique<TextMateGrammar>();
    try
    {
        parseTextMateGrammar(plist, *grammar, false);
    }
    catch (const boost::bad_any_cast&)
    {
        throw ParseException("A value is of the wrong type");
    }
    return grammar;
}
