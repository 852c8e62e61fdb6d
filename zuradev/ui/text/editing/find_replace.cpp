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

// One search: what is looked for, and what has been found. It keeps the status bar informed.
class Search
{
public:
    Search(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags,
           const std::wstring* format)
        : buffer(*view->buffer()), within(within), flags(flags),
          pattern(
              buildRegex(text, flags & FIND_REGEX, flags & FIND_CASE_SENSITIVE, flags & FIND_WHOLE_WORD, searchFlags)),
          format(format)
    {}

    bool findAll()
    {
        return report([&] {
            collectAll();
            return !matches.empty();
        });
    }

    // The index of the next match among those collected.
    std::optional<size_t> findNext(int64_t pos, bool inclusive)
    {
        std::optional<size_t> index;
        report([&] {
            if (!within.empty())
                index = pickFromAll(pos, inclusive);
            else if (flags & FIND_REVERSE)
                index = searchBackward(pos);
            else
                index = searchForward(inclusive ? pos : (pos + 1) % (buffer.size() + 1));
            return index.has_value();
        });
        return index;
    }

    // The search must have a format.
    const std::wstring& replacement(size_t index) const { return regexFormat() ? replacements[index] : *format; }

    SelectionSet matches;

private:
    bool report(const std::function<bool()>& search)
    {
        if (NotificationManager::alive())
            NotificationManager::instance()->clearStatusMessage();
        try
        {
            if (search())
                return true;
            showStatus(L"Unable to find " + pattern + (within.empty() ? L"" : L" in selection"));
        }
        catch (const RegexError& failure)
        {
            showStatus(fromUtf8(failure.what()));
        }
        return false;
    }

    void collectAll()
    {
        if (within.empty())
            buffer.findAll(pattern, searchFlags, matches, regexFormat(), &replacements);
        else
            buffer.findAllWithin(pattern, searchFlags, within, matches, regexFormat(), &replacements);
    }

    std::optional<size_t> searchForward(int64_t start)
    {
        SelectionRegion match = buffer.findFrom(pattern, searchFlags, start, regexFormat(), &replacements);
        if (match == notFound && start > 0 && wraps())
            match = buffer.findFrom(pattern, searchFlags, 0, regexFormat(), &replacements);
        return take(match);
    }

    std::optional<size_t> searchBackward(int64_t start)
    {
        SelectionRegion match = buffer.findBefore(pattern, searchFlags, start, regexFormat(), &replacements);
        // The text before has been searched, so only a match behind the start can be left.
        if (match == notFound && buffer.findFrom(pattern, searchFlags, start) != notFound && wraps())
            match = buffer.findBefore(pattern, searchFlags, buffer.size() + 1, regexFormat(), &replacements);
        return take(match);
    }

    std::optional<size_t> take(SelectionRegion match)
    {
        if (match == notFound)
            return std::nullopt;
        matches.add(match);
        return 0;
    }

    std::optional<size_t> pickFromAll(int64_t pos, bool inclusive)
    {
        collectAll();
        const bool reverse = flags & FIND_REVERSE;
        const auto liesBefore = [&](SelectionRegion match) {
            return reverse || inclusive ? match.a < pos : match.a <= pos;
        };
        const size_t before =
            size_t(std::partition_point(matches.begin(), matches.end(), liesBefore) - matches.begin());
        if (reverse ? before > 0 : before < matches.size())
            return reverse ? before - 1 : before;
        if (matches.empty() || !wraps())
            return std::nullopt;
        return reverse ? matches.size() - 1 : 0;
    }

    // Says so, when it does.
    bool wraps() const
    {
        if (flags & FIND_WRAP)
            showStatus(within.empty() ? L"Wrapped past end of file" : L"Wrapped past end of selection");
        return flags & FIND_WRAP;
    }

    // Whole words are found by a regular expression too, but their replacement is plain text.
    const std::wstring* regexFormat() const { return flags & FIND_REGEX ? format : nullptr; }

    const TextBuffer& buffer;
    const SelectionSet& within;
    const unsigned flags;
    unsigned searchFlags = 0;
    const std::wstring pattern;
    const std::wstring* const format;
    std::vector<std::wstring> replacements; // one for each match, with a regexFormat
};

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

std::wstring withCaseOf(const std::wstring& model, std::wstring text)
{
    bool hasUpper = false, hasLower = false;
    for (size_t i = 0; i < text.size(); ++i)
    {
        const bool upper = i < model.size() ? ascii_lower(model[i]) != model[i] : hasUpper && !hasLower;
        const bool lower = i < model.size() ? ascii_upper(model[i]) != model[i] : hasLower && !hasUpper;
        if (upper || lower)
            text[i] = wchar_t(upper ? std::towupper(wint_t(text[i])) : std::towlower(wint_t(text[i])));
        hasUpper |= upper;
        hasLower |= lower;
    }
    return text;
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
    return wholeWord ? L"\\b" + (regex ? text.str() : escapeRegex(text)) + L"\\b" : text.str();
}

SelectionRegion findSelectionRegionFrom(const SP<TextBufferView>& view, const SelectionSet& within,
                                        zevur::usubstring text, int64_t pos, bool inclusive, unsigned flags,
                                        const std::wstring* format, std::vector<std::wstring>* replacements)
{
    Search search(view, within, text, flags, replacements ? format : nullptr);
    const std::optional<size_t> index =
        search.findNext(std::clamp<int64_t>(pos, -1, view->buffer()->size() + 1), inclusive);
    if (!index)
        return notFound;
    if (format && replacements)
        replacements->push_back(search.replacement(*index));
    return search.matches[*index];
}

bool find(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags)
{
    const SelectionRegion current = startingRegion(view, flags);
    const int64_t pos = flags & FIND_REVERSE ? current.begin() : current.end();
    const bool inclusive = !(flags & FIND_NO_SELECTION);
    SelectionRegion match = findSelectionRegionFrom(view, within, text, pos, inclusive, flags);
    if (inclusive && match == current)
        match = findSelectionRegionFrom(view, within, text, pos, false, flags);
    return selectMatch(view, match, flags);
}

bool findFrom(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, int64_t pos,
              bool inclusive, unsigned flags)
{
    return selectMatch(view, findSelectionRegionFrom(view, within, text, pos, inclusive, flags), flags);
}

bool findAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags)
{
    Search search(view, within, text, flags, nullptr);
    if (!search.findAll())
        return false;
    const ScopedAction action("", view->buffer());
    showStatus(L"Found " + fromUtf8(zevur::counted(search.matches.size(), "match", "matches")));
    view->mutableSelectionSet() = std::move(search.matches);
    trimAfterMotion(view);
    translateViewToShowSelection(view, true);
    return true;
}

void replace(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
             const std::wstring& format, unsigned flags)
{
    SelectionSet area = within;
    replaceInArea(view, area, text, format, flags);
}

void replaceAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                const std::wstring& format, unsigned flags)
{
    SelectionSet area = within;
    replaceAllInArea(view, area, text, format, flags);
}

void replaceInArea(const SP<TextBufferView>& view, SelectionSet& area, zevur::usubstring text,
                   const std::wstring& format, unsigned flags)
{
    const bool reverse = flags & FIND_REVERSE;
    const SelectionRegion current = startingRegion(view, flags);
    std::vector<std::wstring> replacement;
    const SelectionRegion match = findSelectionRegionFrom(view, area, text, current.begin() + (reverse ? 1 : -1), false,
                                                          flags, &format, &replacement);
    if (match != current)
    {
        selectMatch(view, match, 0);
        return;
    }

    const ScopedAction action("", view->buffer());
    const int64_t growth = view->buffer()->isReadOnly() ? 0 : std::ssize(replacement[0]) - match.size();
    SelectionSet remaining = afterReplacement(area, SelectionSet(match), [=](size_t) { return growth; });
    replaceRegionPreservingCase(view->buffer(), replacement[0], flags & FIND_PRESERVE_CASE, match);
    area = std::move(remaining);
    translateViewToShowPoint(view, match.a, true);
    // The caret now stands behind the new text, which a search backwards must not look at.
    if (reverse)
        findFrom(view, area, text, match.a, false, flags);
    else
        find(view, area, text, flags);
}

void replaceAllInArea(const SP<TextBufferView>& view, SelectionSet& area, zevur::usubstring text,
                      const std::wstring& format, unsigned flags)
{
    Search search(view, area, text, flags, &format);
    if (view->buffer()->isReadOnly() || !search.findAll())
        return;
    const ScopedAction action("", view->buffer());
    SelectionSet remaining = afterReplacement(
        area, search.matches, [&](size_t i) { return std::ssize(search.replacement(i)) - search.matches[i].size(); });
    for (size_t i = search.matches.size(); i-- > 0;)
        replaceRegionPreservingCase(view->buffer(), search.replacement(i), flags & FIND_PRESERVE_CASE,
                                    search.matches[i]);
    area = std::move(remaining);
    showStatus(L"Made " + fromUtf8(zevur::counted(search.matches.size(), "replacement", "replacements")));
}

void replaceRegionPreservingCase(const SP<TextBuffer>& buffer, zevur::usubstring replacement, bool preserveCase,
                                 SelectionRegion match)
{
    if (preserveCase)
        exchangeText(*buffer, match, withCaseOf(buffer->substr(match), replacement.str()), true);
    else
        exchangeText(*buffer, match, replacement, true);
}
