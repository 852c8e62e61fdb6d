// Lines of a view that name a place in a file, such as a build's errors or the matches of a search through files.
// The view's settings tell them apart:
//
//     "result_file_regex"   a line with a file. Groups: file, line, column, message. Without it there are no results.
//     "result_line_regex"   a line with a place in the file named last above it. Groups: line, column, message.
//     "result_base_dir"     where relative paths start, unless make has entered another folder that has the file.
//
// A message goes to the status bar. A pattern that is faulty is logged, and matches nothing.
#pragma once

#include "base/ref_counted.h"

#include <functional>
#include <string>
#include <vector>

class TextBufferView;

struct result_desc
{
    bool operator==(const result_desc&) const = default;

    std::string file; // a full path, or a name that begins with "<"
    int line = 0;     // both as they are written; 0 when they are not
    int col = 0;
};

// May be empty.
using result_function = std::function<void(const std::string& path, int line, int column)>;

// Logs how each result is read, for those who write the patterns.
extern bool g_log_result_regex;

// Reports the result of the line at the position, if it has one.
bool find_result(const SP<TextBufferView>& view, int64_t position, const result_function& report);

// Selects the next or the previous match and reports its result. It stops at the ends of the text.
bool find_next_result(const SP<TextBufferView>& view, bool forward, const result_function& report);

// Appends them in order, leaving out one that repeats the one before it.
void find_all_results(const SP<TextBufferView>& view, std::vector<result_desc>* out);
