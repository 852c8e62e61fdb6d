#include "zuradev/ui/text/editing/selection_queries.h"

#include "base/log.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/util/boost_regex.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

bool precedesAnchor(const SP<TextBufferView>& view, SelectionRegion region, wchar_t c)
{
    return region.a > 0 && view->buffer()->character(region.a - 1) == c;
}

SelectionRegion examinedRegion(const SP<TextBufferView>& view, SelectionRegion region, MatchType type)
{
    return { type == MatchType::FromLineStart ? beginningOfHardLine(view, region.begin()) : region.begin(),
             type == MatchType::ToLineEnd ? endOfHardLine(view, region.end()) : region.end() };
}

} // namespace

bool hasSelection(const SP<TextBufferView>& view)
{
    return view && !view->selectionSet().empty();
}

bool hasNonEmptySelectionRegion(const SP<TextBufferView>& view)
{
    return view && !allSelectionsEmpty(view);
}

bool hasEmptySelectionRegion(const SP<TextBufferView>& view)
{
    return view && !allSelectionsNonEmpty(view);
}

bool hasMultipleNonEmptySelectionRegions(const SP<TextBufferView>& view)
{
    return view && std::ranges::count_if(view->selectionSet(), std::not_fn(&SelectionRegion::empty)) >= 2;
}

bool allSelectionsNonEmpty(const SP<TextBufferView>& view)
{
    return std::ranges::none_of(view->selectionSet(), &SelectionRegion::empty);
}

bool allSelectionsEmpty(const SP<TextBufferView>& view)
{
    return std::ranges::all_of(view->selectionSet(), &SelectionRegion::empty);
}

bool hasDuplicateSelectionRegions(const SP<TextBufferView>& view)
{
    const auto sameCaret = [](SelectionRegion first, SelectionRegion second) {
        return first.empty() && first == second;
    };
    return std::ranges::adjacent_find(view->selectionSet(), sameCaret) != view->selectionSet().end();
}

bool doesSelectionIncludeNewlines(const SP<TextBufferView>& view)
{
    return std::ranges::any_of(view->selectionSet(), [&](SelectionRegion r) {
        return !r.empty() && endOfHardLine(view, r.begin()) < r.end();
    });
}

bool noPrecedingCharacter(const SP<TextBufferView>& view, wchar_t c)
{
    return std::ranges::none_of(view->selectionSet(), [&](SelectionRegion r) { return precedesAnchor(view, r, c); });
}

bool allPrecedingCharacter(const SP<TextBufferView>& view, wchar_t c)
{
    return std::ranges::all_of(view->selectionSet(), [&](SelectionRegion r) { return precedesAnchor(view, r, c); });
}

bool noFollowingCharacter(const SP<TextBufferView>& view, wchar_t c)
{
    return std::ranges::none_of(view->selectionSet(),
                                [&](SelectionRegion r) { return view->buffer()->character(r.a) == c; });
}

bool allFollowingCharacter(const SP<TextBufferView>& view, wchar_t c)
{
    return std::ranges::all_of(view->selectionSet(),
                               [&](SelectionRegion r) { return r.empty() && view->buffer()->character(r.a) == c; });
}

bool matchText(const SP<TextBufferView>& view, const std::wstring& pattern, MatchType type, bool invert)
{
    try
    {
        const boost::wregex regex = compileRegex(pattern);
        return std::ranges::all_of(view->selectionSet(), [&](SelectionRegion region) {
            const std::wstring text = view->buffer()->substr(examinedRegion(view, region, type));
            return boost::regex_search(text, regex) != invert;
        });
    }
    catch (const std::runtime_error& failure)
    {
        log_helper() << failure.what() << " in regular expression " << toUtf8(pattern);
        return false;
    }
}
