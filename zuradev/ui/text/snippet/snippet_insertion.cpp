#include "zuradev/ui/text/snippet/snippet_insertion.h"

#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/fields.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/snippet/place_variables.h"
#include "zuradev/ui/text/snippet/snippet_expansion.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// What the tabs and line feeds of a snippet become at one place.
struct Spacing
{
    std::wstring tab;
    std::wstring lineFeed;
};

Spacing spacingAt(const SP<TextBufferView>& view, int64_t pos)
{
    return { translatedIndentation(view, L"\t"), L"\n" + translatedIndentation(view, getIndentation(view, pos)) };
}

// A transformation makes its text anew with every key, so its format needs the spacing too.
std::wstring spacedFormat(const std::wstring& format, const Spacing& spacing)
{
    std::wstring spaced;
    for (size_t i = 0; i < format.size();)
    {
        const std::wstring piece = format.substr(i, format[i] == '\\' ? 2 : 1);
        spaced += piece == L"\\t" ? spacing.tab : piece == L"\\n" ? spacing.lineFeed : piece;
        i += piece.size();
    }
    return spaced;
}

// Gives the text the spacing, and turns the offsets into positions of the document.
void place(ExpandedSnippet& snippet, int64_t start, const Spacing& spacing)
{
    std::wstring text;
    auto offset = snippet.offsets.begin();
    for (int64_t i = 0; i <= std::ssize(snippet.text); ++i)
    {
        for (; offset != snippet.offsets.end() && *offset == i; ++offset)
            *offset = start + std::ssize(text);
        const std::wstring_view c = std::wstring_view(snippet.text).substr(size_t(i), 1);
        text += c == L"\t" ? spacing.tab : c == L"\n" ? spacing.lineFeed : c;
    }
    snippet.text = std::move(text);

    for (SnippetField& field : snippet.fields)
        for (ReplacedRegion& occurrence : field.transformed)
            occurrence.transform.format = spacedFormat(occurrence.transform.format, spacing);
}

// Goes from the first selection to the last, so that each snippet stays where it has landed.
std::vector<ExpandedSnippet> replaceSelections(const SP<TextBufferView>& view, int countBefore, const SnippetNode& body,
                                               const SnippetVariables& given)
{
    TextBuffer& buffer = *view->buffer();
    const PlaceVariables variables(body, given);
    std::vector<ExpandedSnippet> snippets;
    SelectionRegion inserted;
    int64_t shift = 0;
    for (const SelectionRegion selected : SelectionSet(view->selectionSet()))
    {
        const SelectionRegion region(selected.a + shift, selected.b + shift);
        ExpandedSnippet& snippet = snippets.emplace_back(expandSnippet(body, variables.at(view, region)));

        const int64_t start = std::max(region.begin() - std::max(countBefore, 0), inserted.b);
        buffer.eraseCharacters({ start, region.end() });
        place(snippet, start, spacingAt(view, start));
        inserted = { start, start + (snippet.text.empty() ? 0 : buffer.insertCharacters(start, snippet.text)) };
        keepWhiteSpaceAt(view, inserted.b);
        shift += inserted.b - region.end();
    }
    translateViewToShowRegion(view, { inserted.b, inserted.a }, false);
    return snippets;
}

// The fields with the same index in all the snippets make one field set.
void trackFields(TextBufferSelection& state, const std::vector<ExpandedSnippet>& snippets)
{
    TrackedRegionStack fieldSets;
    SelectionSet area;
    for (const ExpandedSnippet& snippet : snippets)
    {
        const int firstId = state.mutableTrackedPoints().insertPoints(snippet.offsets);
        const auto points = [&](OffsetPair ends) { return PointPair(firstId + ends.first, firstId + ends.second); };
        for (size_t i = 0; i < snippet.fields.size(); ++i)
        {
            for (const OffsetPair& ends : snippet.fields[i].regions)
            {
                fieldSets.add(i, points(ends));
                if (i + 1 < snippet.fields.size())
                    area.add({ snippet.offsets[ends.first], snippet.offsets[ends.second] });
            }
            for (const auto& [source, target, transform] : snippet.fields[i].transformed)
                fieldSets.add(i, { points(source), points(target), { std::make_shared<const RegexData>(transform) } });
        }
    }
    state.mutableTrackedRegionStack().insertAtCurrentIndex(fieldSets);
    state.addProtectedRegions(area);
}

} // namespace

void insertSnippet(const SP<TextBufferView>& view, int countBefore, const std::wstring& body,
                   const SnippetVariables& variables)
{
    SnippetNode root;
    if (view->buffer()->isReadOnly() || view->selectionSet().empty() || parseContents(body, root) != SnippetParsed)
        return;

    const ScopedAction action("Insert Snippet", view->buffer());
    // The fields are tracked only once all the text stands, or every insertion would have to move them all.
    trackFields(*view->selection(), replaceSelections(view, countBefore, root, variables));
    enterCurrentField(view);
    // Without an area to leave, nothing else would ever end the snippet.
    if (view->selection()->protectedRegions().empty() && view->buffer()->countDependentText() == 0)
        clearFields(view);
    trimAutomaticWhiteSpace(view);
    updateIndentation(view);
}

void insertSnippet(const SP<TextBufferView>& view, int countBefore, const std::wstring& body,
                   const std::vector<std::wstring>& parameters)
{
    SnippetVariables variables;
    for (size_t i = 0; i < parameters.size(); ++i)
        variables[L"PARAM" + std::to_wstring(i + 1)] = parameters[i];
    insertSnippet(view, countBefore, body, variables);
}

void insertSnippetByName(const SP<TextBufferView>& view, int countBefore, const std::wstring& name,
                         const std::vector<std::wstring>& parameters)
{
    std::wstring body;
    if (!SnippetManager::alive() || !SnippetManager::instance()->findSnippet(name, body))
        return;
    SnippetNode root;
    if (const auto failure = parseContents(body, root))
        reportError("Error parsing content for snippet " + toUtf8(name) + ": " + parseErrorMessages[failure]);
    else
        insertSnippet(view, countBefore, body, parameters);
}
