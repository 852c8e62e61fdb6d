#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"
#include "zuradev/ui/text/snippet/snippet_parser.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"

#include <set>

// The variables for one snippet at any selection: the caller's, overridden by those that describe the place, such as
// TM_CURRENT_LINE, and these by the "shellVariables" of its scope. Only what the snippet names is worked out.
class PlaceVariables
{
public:
    PlaceVariables(const SnippetNode& body, SnippetVariables given);

    SnippetVariables at(const SP<TextBufferView>& view, SelectionRegion selection) const;

private:
    void collectNames(const SnippetNode& node);

    SnippetVariables given;
    std::set<std::wstring> names;
};
