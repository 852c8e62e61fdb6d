// Gathers what changes from frame to frame, and has the view's layout draw it.

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/render/theme_images.h"
#include "zuradev/ui/text/render/token_renderer.h"
#include "zuradev/ui/text/render/visible_regions.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr int maxBracketDistance = 4000;
constexpr int64_t maxTagDistance = 40000;
constexpr int64_t maxMatchedWord = 4000;
constexpr float zoomTolerance = 0.001f;

SelectionRegion bracketsAround(const TextBufferView& view, int64_t caret)
{
    TextBuffer& buffer = *view.buffer();
    const SelectionRegion pair = buffer.extractBrackets(caret, buffer.options.bracketMask, maxBracketDistance);
    return view.style().matchBracketContents || touchesBracket(pair, caret) ? pair : SelectionRegion();
}

void findTagsAround(const TextBuffer& buffer, int64_t caret, FrameContents& contents)
{
    static const std::unique_ptr<selector_node> inTag = parse_selector("meta.tag");
    tag_data open, close;
    if (inTag->match(scope_segments(buffer.syntaxName(caret))) &&
        buffer.extractTag(caret, maxTagDistance, &open, &close, false))
    {
        contents.openTag = open.name;
        contents.closeTag = close.name;
    }
}

bool isDrawn(const AuxSelection& aux, bool inMinimap)
{
    const bool hasColour = aux.scope && (!aux.scope.str().empty() || (aux.flags & AuxSelection::UseHighlightStyle));
    const bool hidden = (aux.flags & AuxSelection::Hidden) || (inMinimap && (aux.flags & AuxSelection::HideOnMinimap));
    return hasColour && !hidden && !aux.regions.empty();
}

// A scope without a background of its own lends its text colour.
Style filledStyleOf(const Style& scope)
{
    Style filled(scope.defaultBackground ? inverseColour(scope.foreground) : scope.foreground);
    filled.background = scope.defaultBackground ? scope.foreground : scope.background;
    filled.defaultBackground = false;
    return filled;
}

RegionStyle regionStyleOf(const TextBufferView& view, const AuxSelection& aux, bool inMinimap)
{
    const auto has = [&](uint32_t flags) { return (aux.flags & flags) != 0; };
    return {
        .style = has(AuxSelection::UseHighlightStyle)
                     ? view.style().highlightStyle
                     : filledStyleOf(*view.buffer()->storage().styleForName(aux.scope.str())),
        .fill = inMinimap || !has(AuxSelection::DrawOutlined),
        .drawEmpty = has(AuxSelection::DrawEmpty | AuxSelection::DrawEmptyAsOverwrite),
        .markAll = has(AuxSelection::MarkAll),
        .emptyAsUnderline = has(AuxSelection::DrawEmptyAsOverwrite),
    };
}

// Empty unless the region is one whole word.
std::wstring wordPattern(const SP<TextBufferView>& view, SelectionRegion region)
{
    if (region.size() > maxMatchedWord || !isWholeWord(view, region))
        return {};
    unsigned searchFlags = 0;
    return buildRegex(view->buffer()->substr(region), false, true, true, searchFlags);
}

// The other places of the selected word. Text that is folded away or far to the side is not searched: the matches
// around such gaps are put together in `joined`.
const SelectionSet& selectionMatches(const SP<TextBufferView>& view, SelectionSet& joined)
{
    TextBufferSelection& state = *view->selection();
    if (state.selectionSet().size() == 1)
        state.set_match_text(wordPattern(view, state.selectionSet().front()));

    const std::vector<SelectionRegion> stretches = visibleStretches(*view->layout(), view->viewArea());
    if (stretches.size() == 1)
        return state.visible_matches(stretches.front());
    for (const SelectionRegion& stretch : stretches)
        forEachVisibleRegion({ stretch }, state.visible_matches(stretch), [&](SelectionRegion r) { joined.add(r); });
    return joined;
}

// The view is drawn again when an image that it had to do without has come.
unsigned imageFor(const SP<TextBufferView>& view, const std::string& name)
{
    return themeImage(name, [view] { view->notifySettingsChanged(); });
}

} // namespace

void TextBufferView::drawGutter(Canvas* canvas, const interval2d& area, bool lineNumbers, bool focused,
                                std::vector<interval2d>& lineHighlights)
{
    GutterContents contents{
        .selection = selectionSet(),
        .lineNumbers = lineNumbers,
        .active = focused,
        .blockCaret = overwrite != style_.inverseCaretState,
    };
    for (const auto& [name, aux] : selection_->auxSelections)
    {
        if (!aux.scope || aux.icon.str().empty() || aux.regions.empty())
            continue;
        color tint(buffer_->storage().styleForName(aux.scope.str())->foreground);
        tint.a = 255;
        if (const unsigned texture = imageFor(this, aux.icon.str()))
            contents.icons.push_back({ &aux.regions, texture, tint });
    }
    layout_->drawGutter(canvas, area, contents, style_, lineHighlights);
}

void TextBufferView::draw(Canvas* canvas, bool focused, const std::vector<interval2d>& lineHighlights)
{
    const bool inMinimap = std::abs(zoomLevel() - 1) > zoomTolerance;
    FrameContents contents{
        .selection = selectionSet(),
        .lineHighlights = lineHighlights,
        .active = focused,
        .findResult = findResult,
        .inMinimap = inMinimap,
    };

    if (const std::optional<int64_t> caret = loneCaret(selectionSet()); caret && focused)
    {
        if (style_.matchBrackets)
            contents.brackets = bracketsAround(*this, *caret);
        if (style_.matchTags)
            findTagsAround(*buffer_, *caret, contents);
    }

    for (const auto& [name, aux] : selection_->auxSelections)
        if (isDrawn(aux, inMinimap))
            contents.regions.push_back({ regionStyleOf(*this, aux, inMinimap), &aux.regions });

    SelectionSet joinedMatches;
    if (style_.matchSelection && !selection_->findAuxSelection("find"))
        contents.regions.push_back(
            { { .style = style_.highlightStyle, .fill = inMinimap }, &selectionMatches(this, joinedMatches) });

    if (!inMinimap && !foldedRegions().empty())
        imageFor(this, foldMarkerImage);

    layout_->draw(canvas, viewArea(), contents, style_);
}
