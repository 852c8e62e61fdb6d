#include "zuradev/ui/completion/taken_completion.h"

#include "ui/model/command.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <ranges>

void insert_completion(const SP<TextBufferView>& view, const taken_completion& taken)
{
    const ScopedAction action(make_command_string("commit_completion", completion_to_args(taken)), view->buffer());
    for (const SelectionRegion word : taken.words | std::views::reverse)
        exchangeText(*view->buffer(), word, taken.is_snippet ? zevur::usubstring() : taken.contents, false);
    if (taken.is_snippet)
        insertSnippet(view, 0, taken.contents, SnippetVariables());
}

value_map completion_to_args(const taken_completion& taken)
{
    value_map args = { { "typed", to_value(taken.typed) }, { "contents", to_value(taken.contents) } };
    if (taken.is_snippet)
        args["is_snippet"] = true;
    return args;
}

std::optional<taken_completion> completion_from_args(const SP<TextBufferView>& view, const value& args)
{
    taken_completion taken;
    if (!get_child(args, "contents", &taken.contents))
        return std::nullopt;
    get_child(args, "typed", &taken.typed);
    get_child(args, "is_snippet", &taken.is_snippet);

    for (const SelectionRegion region : view->selectionSet())
    {
        const int64_t free_from = taken.words.empty() ? 0 : taken.words.back().b;
        const SelectionRegion word(std::max(region.b - std::ssize(taken.typed), free_from), region.b);
        const bool stands_there = view->buffer()->substr(word) == taken.typed;
        taken.words.push_back(stands_there ? word : SelectionRegion(region.b, region.b));
    }
    return taken;
}
