// Putting a snippet in the place of every selection, as one undo step, and selecting its first field.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"

// It also replaces countBefore characters before each selection, such as the trigger. The variables that describe the
// place, and the "shellVariables" of its scope, win over the given ones. A body that does not parse does nothing.
void insertSnippet(const SP<TextBufferView>& view, int countBefore, const std::wstring& body,
                   const SnippetVariables& variables);
// The parameters are the variables PARAM1, PARAM2 and so on.
void insertSnippet(const SP<TextBufferView>& view, int countBefore, const std::wstring& body,
                   const std::vector<std::wstring>& parameters);
// The same for the snippet of that file name. Here a body that does not parse is reported to the user.
void insertSnippetByName(const SP<TextBufferView>& view, int countBefore, const std::wstring& name,
                         const std::vector<std::wstring>& parameters);
