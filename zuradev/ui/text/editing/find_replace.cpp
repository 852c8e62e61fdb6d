#include "zuradev/ui/text/editing/find_replace.h"

#include "base/ascii.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/region_navigation.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/token/find_within.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/util/regex_util.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <cwctype>

namespace
{

constexpr SelectionRegion notFound(-1, -1);

void showStatus(const std::wstring& text)
{
    if (NotificationManager::alive())
        NotificationManager::instance()->statusMessage(text);
}

// One search: what is looked for, what has been found, and what the status bar is to say of it.
class Search
{
public:
    Search(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags,
           const std::wstring* format)
        : buffer(view->buffer()), within(within), flags(flags), wanted(text.str()),
          pattern(
              buildRegex(text, flags & FIND_REGEX, flags & FIND_CASE_SENSITIVE, flags & FIND_WHOLE_WORD, searchFlags)),
          format(format ? std::optional(*format) : std::nullopt)
    {}

    void findAll()
    {
        look([&] {
            collectAll();
            return !matches.empty();
        });
    }

    // Answers with the match, whose replacement is then the only one.
    SelectionRegion findNext(int64_t pos, bool inclusive)
    {
        std::optional<size_t> index;
        look([&] {
            if (!(flags & FIND_REVERSE))
                index = searchForward(inclusive ? pos : pos + 1);
            else if (within.empty())
                index = searchBackward(pos, inclusive);
            else
                index = searchBackwardWithin(pos, inclusive);
            return index.has_value();
        });
        if (!index)
            return notFound;
        if (regexFormat())
            replacements = { replacements[*index] };
        return matches[*index];
    }

    // The search must have a format.
    const std::wstring& replacement(size_t index) const { return regexFormat() ? replacements[index] : *format; }

    void report() const
    {
        if (NotificationManager::alive())
            NotificationManager::instance()->clearStatusMessage();
        if (!status.empty())
            showStatus(status);
    }

    SelectionSet matches;

private:
    void look(const std::function<bool()>& search)
    {
        status.clear();
        matches.clear();
        replacements.clear();
        try
        {
            if (!search())
                status = L"Unable to find " + wanted + (within.empty() ? L"" : L" in selection");
        }
        catch (const RegexError& failure)
        {
            matches.clear();
            status = fromUtf8(failure.what());
        }
    }

    void collectAll() { buffer->findAllWithin(pattern, searchFlags, places(), matches, regexFormat(), &replacements); }

    std::optional<size_t> searchForward(int64_t start)
    {
        const std::optional<size_t> index = start > buffer->size() ? std::nullopt : firstFrom(start);
        return index || start == 0 || !wraps() ? index : firstFrom(0);
    }

    std::optional<size_t> firstFrom(int64_t start)
    {
        return take(
            findFromWithin(buffer->storage(), pattern, searchFlags, places(), start, regexFormat(), &replacements));
    }

    SelectionSet places() const { return within.empty() ? SelectionSet(wholeText(buffer->storage())) : within; }

    std::optional<size_t> searchBackward(int64_t start, bool inclusive)
    {
        SelectionRegion match = buffer->findBefore(pattern, searchFlags, start, regexFormat(), &replacements);
        while (!inclusive && match.b > start)
            match = buffer->findBefore(pattern, searchFlags, match.a);
        // The text before has been searched, so only a match behind the start can be left.
        if (match == notFound && buffer->findFrom(pattern, searchFlags, start) != notFound && wraps())
            match = buffer->findBefore(pattern, searchFlags, buffer->size() + 1, regexFormat(), &replacements);
        return take(match);
    }

    std::optional<size_t> searchBackwardWithin(int64_t start, bool inclusive)
    {
        collectAll();
        const auto liesBefore = [&](SelectionRegion match) {
            return match.a < start && (inclusive || match.b <= start);
        };
        const size_t before =
            size_t(std::partition_point(matches.begin(), matches.end(), liesBefore) - matches.begin());
        if (before > 0)
            return before - 1;
        const bool hasOneBehind = !matches.empty() && matches.back().a >= start;
        return hasOneBehind && wraps() ? std::optional(matches.size() - 1) : std::nullopt;
    }

    std::optional<size_t> take(SelectionRegion match)
    {
        if (match == notFound)
            return std::nullopt;
        matches.add(match);
        return 0;
    }

    // Says so, when it does.
    bool wraps()
    {
        if (flags & FIND_WRAP)
            status = within.empty() ? L"Wrapped past end of file" : L"Wrapped past end of selection";
        return flags & FIND_WRAP;
    }

    // Whole words are found by a regular expression too, but their replacement is plain text.
    const std::wstring* regexFormat() const { return flags & FIND_REGEX && format ? &*format : nullptr; }

    const SP<TextBuffer> buffer;
    const SelectionSet within;
    const unsigned flags;
    unsigned searchFlags = 0;
    const std::wstring wanted, pattern;
    const std::optional<std::wstring> format;
    std::vector<std::wstring> replacements; // one for each match, with a regexFormat
    std::wstring status;
};

bool finishedAtOnce(const SearchSteps& steps)
{
    steps.look();
    return steps.finish();
}

int64_t withinReach(const SP<TextBufferView>& view, int64_t pos)
{
    return std::clamp<int64_t>(pos, -1, view->buffer()->size() + 1);
}

SelectionRegion startingRegion(const SP<TextBufferView>& view, unsigned flags)
{
    const int64_t edge = flags & FIND_REVERSE ? view->buffer()->size() : 0;
    return view->selectionSet().empty() ? SelectionRegion(edge, edge) : view->selectionSet().back();
}

bool selectMatch(const SP<TextBufferView>& view, SelectionRegion match, unsigned flags)
{
    if (match == notFound)
        return false;
    const ScopedAction action("", view->buffer());
    selectAndShowRegion(view, { match.a, flags & FIND_NO_SELECTION ? match.a : match.b });
    return true;
}

// Letter by letter, unless all that the model has are alike.
std::wstring withCaseOf(const std::wstring& model, std::wstring text)
{
    const auto isUpper = [](wchar_t c) { return ascii_lower(c) != c; };
    const auto isLower = [](wchar_t c) { return ascii_upper(c) != c; };
    const bool hasUpper = std::ranges::any_of(model, isUpper), hasLower = std::ranges::any_of(model, isLower);
    for (size_t i = 0; i < text.size(); ++i)
    {
        const wchar_t like = i < model.size() ? model[i] : L' ';
        if (hasLower ? isUpper(like) : hasUpper)
            text[i] = wchar_t(std::towupper(wint_t(text[i])));
        else if (hasUpper ? isLower(like) : hasLower)
            text[i] = wchar_t(std::towlower(wint_t(text[i])));
    }
    return text;
}

// What is sought may begin and end with signs. Boost is slow to look behind, so the first edge goes by the character
// that follows.
std::wstring wholeWordPattern(const std::wstring& text)
{
    const bool beginsWithSign = text[0] != '_' && !std::iswalnum(wint_t(text[0]));
    return (beginsWithSign ? L"(?:\\B|\\A)" : L"\\b") + escapeRegex(text) + L"(?!\\w)";
}

// The regions after matches inside them have given way to texts of other lengths.
SelectionSet afterReplacement(const SelectionSet& regions, const SelectionSet& matches,
                              const std::function<int64_t(size_t)>& growthOf)
{
    SelectionSet moved;
    int64_t shift = 0;
    size_t next = 0;
    for (const SelectionRegion region : regions)
    {
        const int64_t begin = region.begin() + shift;
        for (; next < matches.size() && matches[next].end() <= region.end(); ++next)
            shift += growthOf(next);
        moved.unsafeAdd({ begin, region.end() + shift });
    }
    return moved;
}

} // namespace

std::wstring buildRegex(zevur::usubstring text, bool regex, bool caseSensitive, bool wholeWord, unsigned& searchFlags)
{
    searchFlags = (caseSensitive ? 0 : IGNORECASE) | (regex || wholeWord ? 0 : LITERAL);
    if (!wholeWord)
        return text.str();
    if (!regex)
        return wholeWordPattern(text.str());
    // A group hides from a PatternOutline what every match holds.
    return text.find('|') ? L"\\b(?:" + text.str() + L")\\b" : L"\\b" + text.str() + L"\\b";
}

SelectionRegion findSelectionRegionFrom(const SP<TextBufferView>& view, const SelectionSet& within,
                                        zevur::usubstring text, int64_t pos, bool inclusive, unsigned flags,
                                        const std::wstring* format, std::vector<std::wstring>* replacements)
{
    Search search(view, within, text, flags, replacements ? format : nullptr);
    const SelectionRegion match = search.findNext(withinReach(view, pos), inclusive);
    search.report();
    if (match != notFound && format && replacements)
        replacements->push_back(search.replacement(0));
    return match;
}

bool isMatch(const SP<TextBufferView>& view, SelectionRegion region, zevur::usubstring text, unsigned flags)
{
    const auto isMatchUpTo = [&](int64_t end) {
        const SelectionSet within({ region.begin(), end });
        Search search(view, within, text, flags & ~(FIND_REVERSE | FIND_WRAP), nullptr);
        const SelectionRegion match = search.findNext(region.begin(), true);
        return match.begin() == region.begin() && match.end() == region.end();
    };
    // Some matches need the end of a line behind them, and some have been cut off by the end of what was searched.
    return isMatchUpTo(region.end() + 1) || isMatchUpTo(region.end());
}

SearchSteps stepsToNextMatch(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                             int64_t pos, bool inclusive, unsigned flags, std::function<void(SelectionRegion)> take)
{
    const auto search = std::make_shared<Search>(view, within, text, flags, nullptr);
    const auto match = std::make_shared<SelectionRegion>(notFound);
    return { [=, start = withinReach(view, pos)] { *match = search->findNext(start, inclusive); },
             [=] {
                 search->report();
                 take(*match);
                 return *match != notFound;
             } };
}

SearchSteps stepsToFind(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                        unsigned flags)
{
    const SelectionRegion current = startingRegion(view, flags);
    const int64_t pos = flags & FIND_REVERSE ? current.begin() : current.end();
    const bool inclusive = flags & FIND_REVERSE || !(flags & FIND_NO_SELECTION);
    const auto search = std::make_shared<Search>(view, within, text, flags, nullptr);
    const auto match = std::make_shared<SelectionRegion>(notFound);
    return { [=] {
                *match = search->findNext(pos, inclusive);
                // Where a match ends, an empty one does not count.
                const auto endsCurrent = [&] {
                    return *match == SelectionRegion(pos, pos) && search->findNext(current.begin(), true) == current;
                };
                if (inclusive && (*match == current || endsCurrent()))
                    *match = search->findNext(pos, false);
            },
             [=] {
                 search->report();
                 return selectMatch(view, *match, flags);
             } };
}

SearchSteps stepsToFindFrom(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                            int64_t pos, bool inclusive, unsigned flags)
{
    return stepsToNextMatch(view, within, text, pos, inclusive, flags,
                            [=](SelectionRegion match) { selectMatch(view, match, flags); });
}

SearchSteps stepsToFindAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                           unsigned flags)
{
    const auto search = std::make_shared<Search>(view, within, text, flags, nullptr);
    return { [=] { search->findAll(); },
             [=] {
                 search->report();
                 if (search->matches.empty())
                     return false;
                 const ScopedAction action("", view->buffer());
                 showStatus(L"Found " + fromUtf8(zevur::counted(search->matches.size(), "match", "matches")));
                 view->mutableSelectionSet() = std::move(search->matches);
                 trimAfterMotion(view);
                 translateViewToShowSelection(view, true);
                 return true;
             } };
}

SearchSteps stepsToReplace(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                           const std::wstring& format, unsigned flags, RegionKeeper keep,
                           std::function<bool(SearchSteps)> findNext)
{
    const bool reverse = flags & FIND_REVERSE;
    const SelectionRegion current = startingRegion(view, flags);
    const auto search = std::make_shared<Search>(view, within, text, flags, &format);
    const auto match = std::make_shared<SelectionRegion>(notFound);
    const auto replaceAndFindNext = [=, wanted = text.str()] {
        const ScopedAction action("", view->buffer());
        const std::wstring replacement = search->replacement(0);
        const int64_t growth = view->buffer()->isReadOnly() ? 0 : std::ssize(replacement) - match->size();
        const SelectionSet remaining = afterReplacement(within, SelectionSet(*match), [=](size_t) { return growth; });
        replaceRegionPreservingCase(view->buffer(), replacement, flags & FIND_PRESERVE_CASE, *match);
        keep(remaining);
        translateViewToShowPoint(view, match->a, true);
        // The new text is no part of the next match. The caret now stands behind it.
        return findNext(reverse ? stepsToFindFrom(view, remaining, wanted, match->a, false, flags)
                                : stepsToFind(view, remaining, wanted, flags));
    };
    return { [=] { *match = search->findNext(current.begin() + (reverse ? 1 : 0), true); },
             [=] {
                 search->report();
                 return *match == current ? replaceAndFindNext() : selectMatch(view, *match, 0);
             } };
}

SearchSteps stepsToReplaceAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                              const std::wstring& format, unsigned flags, RegionKeeper keep)
{
    const auto search = std::make_shared<Search>(view, within, text, flags, &format);
    return { [=] {
                if (!view->buffer()->isReadOnly())
                    search->findAll();
            },
             [=] {
                 search->report();
                 const SelectionSet& matches = search->matches;
                 if (matches.empty())
                     return false;
                 const ScopedAction action("", view->buffer());
                 SelectionSet remaining = afterReplacement(
                     within, matches, [&](size_t i) { return std::ssize(search->replacement(i)) - matches[i].size(); });
                 for (size_t i = matches.size(); i-- > 0;)
                     replaceRegionPreservingCase(view->buffer(), search->replacement(i), flags & FIND_PRESERVE_CASE,
                                                 matches[i]);
                 keep(std::move(remaining));
                 showStatus(L"Made " + fromUtf8(zevur::counted(matches.size(), "replacement", "replacements")));
                 return true;
             } };
}

bool find(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags)
{
    return finishedAtOnce(stepsToFind(view, within, text, flags));
}

bool findFrom(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, int64_t pos,
              bool inclusive, unsigned flags)
{
    return finishedAtOnce(stepsToFindFrom(view, within, text, pos, inclusive, flags));
}

bool findAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags)
{
    return finishedAtOnce(stepsToFindAll(view, within, text, flags));
}

void replace(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
             const std::wstring& format, unsigned flags)
{
    finishedAtOnce(stepsToReplace(
        view, within, text, format, flags, [](const SelectionSet&) {}, finishedAtOnce));
}

void replaceAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                const std::wstring& format, unsigned flags)
{
    finishedAtOnce(stepsToReplaceAll(view, within, text, format, flags, [](const SelectionSet&) {}));
}

void replaceRegionPreservingCase(const SP<TextBuffer>& buffer, zevur::usubstring replacement, bool preserveCase,
                                 SelectionRegion match)
{
    if (preserveCase)
        exchangeText(*buffer, match, withCaseOf(buffer->substr(match), replacement.str()), true);
    else
        exchangeText(*buffer, match, replacement, true);
}
