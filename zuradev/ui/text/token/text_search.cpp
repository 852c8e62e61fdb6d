#include "zuradev/ui/text/token/text_search.h"

#include "base/unicode.h"
#include "zuradev/ui/text/token/flat_text.h"
#include "zuradev/ui/text/token/plain_text_search.h"
#include "zuradev/ui/text/token/search_pattern.h"
#include "zuradev/ui/text/util/pattern_outline.h"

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

// A regular expression looks at so many characters, or at one line, before it asks again where a match could be.
constexpr int64_t stretchLength = 64 * 1024;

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
    return compileRegex(pattern, (flags & LITERAL ? boost::wregex::literal : boost::wregex::perl) |
                                     (flags & IGNORECASE ? boost::wregex::icase : 0));
}

struct TextSearch::Matcher
{
    Matcher(const TokenSequence& source, const std::wstring& pattern, unsigned flags)
        : source(source), text(source), literal(flags & LITERAL), plain(literal && !pattern.empty()),
          ignoreCase(flags & IGNORECASE)
    {
        if (plain)
        {
            required = pattern;
            return;
        }
        regex = compileSearchPattern(pattern, flags);
        const PatternOutline outline = PatternOutline::ofRegex(pattern);
        if (!literal && outline.withinLine && outline.required.size() == 1)
            required = outline.required.front();
    }

    // What it knows of the tokens is worth nothing once the main thread has lexed on.
    PlainTextSearch& held()
    {
        if (!heldSearch || std::exchange(pauses, long_work::pauses) != long_work::pauses)
            heldSearch.emplace(source, required, ignoreCase);
        return *heldSearch;
    }

    std::optional<SelectionRegion> findByRegex()
    {
        while (!required.empty())
        {
            if (position >= stretchEnd)
            {
                const auto place = held().first({ position, range.b - std::ssize(required) + 1 });
                if (!place)
                    return {};
                position = std::max(position, startOfLine(*place));
                stretchEnd = endOfLine(*place + stretchLength);
            }
            if (const auto match = findByRegexUntil(stretchEnd))
                return match;
            position = stretchEnd;
        }
        return findByRegexUntil(range.b);
    }

    std::optional<SelectionRegion> findByRegexUntil(int64_t end)
    {
        RegexStateLimit limit(end - position);
        auto flags = boost::match_not_dot_newline;
        if (afterEmptyMatch)
            flags |= boost::regex_constants::match_not_initial_null;
        if (endsWithLine && end == range.b)
            flags |= boost::match_not_eol;
        // With the range's start as the base, assertions look back as far as that and no further.
        if (!boost::regex_search(text.iteratorAt(position), text.iteratorAt(end), groups, regex, flags,
                                 text.iteratorAt(range.a)))
            return {};

        // Boost lets "\K" in an assertion put the start anywhere. Such a match would be found for ever, or have no end.
        SelectionRegion match(groups[0].first.position, groups[0].second.position);
        if (match.a < position || match.a > match.b)
            throw std::runtime_error("An assertion moves the start of the match");
        if (endsWithLine && match.a == range.b)
            return {};
        return match;
    }

    std::optional<SelectionRegion> findPlainText()
    {
        take_step();
        return matchAt(held().first({ position, endOfStarts() }));
    }

    std::optional<SelectionRegion> lastPlainText(int64_t before)
    {
        return matchAt(held().last({ range.a, std::min(before, endOfStarts()) }));
    }

    std::optional<SelectionRegion> lastByRegex(int64_t before)
    {
        if (required.empty())
            return lastByRegexWithin(range, before);
        for (int64_t end = endOfLine(before);;)
        {
            const auto place = held().last({ range.a, end - std::ssize(required) + 1 });
            if (!place)
                return {};
            const SelectionRegion stretch(startOfLine(*place - stretchLength), end);
            if (const auto match = lastByRegexWithin(stretch, before))
                return match;
            end = stretch.a;
        }
    }

    std::optional<SelectionRegion> lastByRegexWithin(SelectionRegion stretch, int64_t before)
    {
        std::optional<SelectionRegion> last;
        boost::match_results<FlatText::iterator> groupsOfLast;
        position = stretch.a;
        const auto next = [&] { return findByRegexUntil(stretch.b); };
        for (auto match = next(); match && match->a < before; match = next())
        {
            if (!match->empty() || !last || last->b != match->a)
            {
                last = match;
                groups.swap(groupsOfLast);
            }
            goOnAfter(*match);
        }
        groups.swap(groupsOfLast);
        return last;
    }

    void goOnAfter(SelectionRegion match)
    {
        position = match.b;
        afterEmptyMatch = match.empty();
    }

    // Of the line there, with its line feed, as far as it lies within the range.
    int64_t startOfLine(int64_t at) const
    {
        return std::max(range.a, source.extractTextPoint(int(source.countNewlinesUntil(source.clamped(at))), 0));
    }
    int64_t endOfLine(int64_t at) const
    {
        return std::min(range.b, source.extractTextPoint(int(source.countNewlinesUntil(source.clamped(at))) + 1, 0));
    }

    int64_t endOfStarts() const { return range.b - std::ssize(required) + 1; }
    std::optional<SelectionRegion> matchAt(std::optional<int64_t> start) const
    {
        return start ? std::optional(SelectionRegion(*start, *start + std::ssize(required))) : std::nullopt;
    }

    const TokenSequence& source;
    FlatText text;
    const bool literal;
    const bool plain; // without the regex: a match is what is required
    const bool ignoreCase;
    boost::wregex regex;
    std::wstring required; // by every match, if a match lies in one line and only that matters; or empty
    std::optional<PlainTextSearch> heldSearch;
    unsigned pauses = long_work::pauses;
    boost::match_results<FlatText::iterator> groups;

    SelectionRegion range;
    bool endsWithLine = false; // what follows the range is another line
    int64_t position = 0;
    int64_t stretchEnd = 0; // up to there, the regex searches on without asking for what a match holds
    bool afterEmptyMatch = false;
};

TextSearch::TextSearch(const TokenSequence& text, const std::wstring& pattern, unsigned flags)
    : matcher(std::make_unique<Matcher>(text, pattern, flags))
{}

TextSearch::~TextSearch() = default;

void TextSearch::start(SelectionRegion range, int64_t position)
{
    const TokenSequence& text = matcher->source;
    const SelectionRegion within(text.clamped(range.begin()), text.clamped(range.end()));
    matcher->range = within;
    matcher->endsWithLine = !within.empty() && range.end() == within.b && text.character(within.b - 1) == '\n';
    matcher->position = matcher->stretchEnd = std::clamp(position, within.a, within.b);
    matcher->afterEmptyMatch = false;
}

std::optional<SelectionRegion> TextSearch::next()
{
    auto match = matcher->plain ? matcher->findPlainText() : matcher->findByRegex();
    if (match)
        matcher->goOnAfter(*match);
    return match;
}

std::optional<SelectionRegion> TextSearch::lastBefore(SelectionRegion range, int64_t position)
{
    start(range, range.begin());
    return matcher->plain ? matcher->lastPlainText(position) : matcher->lastByRegex(position);
}

std::wstring TextSearch::replacement(const std::wstring& format) const
{
    return matcher->literal ? format : matcher->groups.format(format);
}
