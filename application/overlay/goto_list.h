// The four lists of goto anything: what they hold, and what becomes of a row that is highlighted or chosen.
#pragma once

#include "base/ref_counted.h"
#include "base/substring.h"

#include <functional>
#include <memory>

class filter_source;
class goto_anything_file_handler;
class sheet;

class goto_list
{
public:
    virtual ~goto_list() = default;

    // New rows for what has been typed behind the list's character, or null when the last ones still serve.
    virtual std::unique_ptr<filter_source> make_rows(const_substring typed) = 0;

    // Called when another list takes this one's place. It gets its rows back, and undoes its selection in a document.
    virtual void leave(std::unique_ptr<filter_source> rows) = 0;

    // The index is that of an entry; -1 when nothing matches.
    virtual void highlight(int index) = 0;
    virtual void choose(int index) = 0;

    // Set by the owner. The list calls it when it has other rows to give.
    std::function<void()> on_changed;
};

// The handler is borrowed.
std::unique_ptr<goto_list> make_file_list(goto_anything_file_handler* handler);

// The lists of places in one document. Without a sheet they are empty.
std::unique_ptr<goto_list> make_line_list(goto_anything_file_handler* handler, SP<sheet> document);
std::unique_ptr<goto_list> make_symbol_list(goto_anything_file_handler* handler, SP<sheet> document);
std::unique_ptr<goto_list> make_word_list(goto_anything_file_handler* handler, SP<sheet> document);
