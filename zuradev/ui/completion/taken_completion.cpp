#include "zuradev/ui/completion/taken_completion.h"

#include "ui/model/command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <ranges>

void insert_completion(const SP<TextBufferView>& view, const std::vector<SelectionRegion>& words,
                       const taken_completion& taken)
{
    value_map args = { { "typed", toUtf8(taken.typed) }, { "contents", toUtf8(taken.contents) } };
    if (taken.is_snippet)
        args["is_snippet"] = true;

    const ScopedAction action(make_command_string("commit_completion", std::move(args)), view->buffer());
    for (const SelectionRegion word : words | std::views::reverse)
        exchangeText(*view->buffer(), word, taken.is_snippet ? zevur::usubstring() : taken.contents, false);
    if (taken.is_snippet)
        insertSnippet(view, 0, taken.contents, SnippetVariables());
}

void insert_completion(const SP<TextBufferView>& view, const taken_completion& taken)
{
    std::vector<SelectionRegion> words;
    for (const SelectionRegion region : view->selectionSet())
    {
        const int64_t free_from = words.empty() ? 0 : words.back().b;
        const SelectionRegion word(std::max(region.b - std::ssize(taken.typed), free_from), region.b);
        words.push_back(view->buffer()->substr(word) == taken.typed ? word : SelectionRegion(region.b, region.b));
    }
    insert_completion(view, words, taken);
}
