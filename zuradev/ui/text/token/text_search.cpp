#include "zuradev/ui/text/token/text_search.h"

#include "base/unicode.h"
#include "zuradev/ui/text/token/flat_text.h"
#include "zuradev/ui/text/token/search_pattern.h"

RegexError::RegexError(const char* reason, const std::wstring& pattern)
{
    // Boost quotes a pattern by cutting each of its characters down to a byte, which is no UTF-8.
    std::string text = reason;
    std::ranges::replace_if(
        text, [](unsigned char c) { return c >= 0x80; }, '?');
    text += " in regular expression " + convert_wstring_to_utf8_replacing(pattern.data(), pattern.size());

    size_t length = std::min(text.size(), sizeof message - 1);
    while ((text[length] & 0xC0) == 0x80)
        --length;
    text.copy(message, length);
}

namespace
{

// Inside an assertion or an atomic group, these two can make Boost loop without ever looking at its limit of steps.
void refuseEndlessVerbs(std::wstring_view pattern)
{
    for (size_t i = 0; i < pattern.size(); i += pattern[i] == '\\' ? 2 : 1)
        if (pattern.substr(i).starts_with(L"(*SKIP)") || pattern.substr(i).starts_with(L"(*ACCEPT)"))
            throw std::runtime_error("(*SKIP) and (*ACCEPT) are not supported");
}

} // namespace

boost::wregex compileSearchPattern(const std::wstring& pattern, unsigned flags)
{
    if (!(flags & LITERAL))
        refuseEndlessVerbs(pattern);
    return boost::wregex(pattern, (flags & LITERAL ? boost::wregex::literal : boost::wregex::perl) |
                                      (flags & IGNORECASE ? boost::wregex::icase : 0));
}

struct TextSearch::Matcher
{
    Matcher(const TokenSequence& source, const std::wstring& pattern, unsigned flags)
        : text(source), literal(flags & LITERAL), regex(compileSearchPattern(pattern, flags))
    {
        if (literal && !(flags & IGNORECASE))
            exactText = pattern;
    }

    std::optional<SelectionRegion> findByRegex()
    {
        RegexStateLimit limit(range.b - position);
        auto flags = boost::match_not_dot_newline;
        if (afterEmptyMatch)
            flags |= boost::regex_constants::match_not_initial_null;
        // With the range's start as the base, assertions look back as far as that and no further.
        if (!boost::regex_search(text.iteratorAt(position), text.iteratorAt(range.b), groups, regex, flags,
                                 text.iteratorAt(range.a)))
            return {};

        // Boost lets "\K" in an assertion put the start anywhere. Such a match would be found for ever, or have no end.
        SelectionRegion match(groups[0].first.position, groups[0].second.position);
        if (match.a < position || match.a > match.b)
            throw std::runtime_error("An assertion moves the start of the match");
        return match;
    }

    std::optional<SelectionRegion> findExactText()
    {
        int64_t length = std::ssize(exactText);
        for (int64_t at = position; at + length <= range.b;)
        {
            zevur::usubstring stretch = text.stretchFrom(at);
            const wchar_t* candidate = stretch.find(exactText[0]);
            at += (candidate ? candidate : stretch.end()) - stretch.begin();
            if (!candidate || at + length > range.b)
                continue;
            if (std::equal(exactText.begin(), exactText.end(), text.iteratorAt(at)))
                return SelectionRegion(at, at + length);
            ++at;
        }
        return {};
    }

    FlatText text;
    bool literal;
    boost::wregex regex;
    std::wstring exactText; // when the pattern can match nothing else
    boost::match_results<FlatText::iterator> groups;

    SelectionRegion range;
    int64_t position = 0;
    bool afterEmptyMatch = false;
};

TextSearch::TextSearch(const TokenSequence& text, const std::wstring& pattern, unsigned flags)
    : matcher(std::make_unique<Matcher>(text, pattern, flags))
{}

TextSearch::~TextSearch() = default;

void TextSearch::start(SelectionRegion range, int64_t position)
{
    assert(range.a <= position && position <= range.b);
    matcher->range = range;
    matcher->position = position;
    matcher->afterEmptyMatch = false;
}

std::optional<SelectionRegion> TextSearch::next()
{
    auto match = matcher->exactText.empty() ? matcher->findByRegex() : matcher->findExactText();
    if (match)
    {
        matcher->position = match->b;
        matcher->afterEmptyMatch = match->empty();
    }
    return match;
}

std::wstring TextSearch::replacement(const std::wstring& format) const
{
    return matcher->literal ? format : matcher->groups.format(format);
}
