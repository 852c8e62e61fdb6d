// The methods of the class View come from one source file for each subject. view_class.cpp has the class itself, with
// its identity, its edits and its commands.
//
// A View outlives its tab. It then has its text still, but no control, and perhaps no settings.
#pragma once

#include "application/plugins/binding.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

using view_class = shared_class<TextBufferView>;
using view_handle = SP<TextBufferView>;

void define_view_document(view_class& methods); // name, state and text
void define_view_queries(view_class& methods);  // lines, words, scopes and searches
void define_view_display(view_class& methods);  // scrolling, named regions, status, folds and layout
