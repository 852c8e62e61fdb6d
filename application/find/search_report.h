#pragma once

#include "application/find/left_out_files.h"

#include <functional>
#include <string>

// The settings "result_file_regex" and "result_line_regex" of a view that shows a report.
constexpr char report_file_regex[] = "^([A-Za-z\\\\/<].*):$";
constexpr char report_line_regex[] = "^ +([0-9]+):";

// Writes the text of the results, a line at a time:
//
//     Searching 120 files for "needle"
//
//     /home/ann/src/main.cpp:
//        11  void thread()
//        12: {   needle
//        13  }
//      .....
//       204: // a needle
//
//     2 matches in 1 file
class search_report
{
public:
    explicit search_report(std::function<void(std::wstring_view)> write) : write(std::move(write)) {}

    void begin(size_t file_count, const std::wstring& find_text);

    // The contents must last until end_file, and the matches come in their order. A file without any leaves no trace.
    void begin_file(const std::string& name, std::wstring_view contents);
    void add_match(size_t position);
    void end_file();

    void end(const left_out_files& left_out);

    size_t match_count() const { return matches; }

private:
    size_t end_of_line(size_t position) const;
    void write_context_up_to(size_t limit);
    void skip_to_context_of(size_t line_start);
    void write_line(bool has_match);

    const std::function<void(std::wstring_view)> write;
    size_t matches = 0;
    size_t files = 0;

    std::string file_name;
    std::wstring_view text;
    bool file_has_matches = false;
    size_t next_start = 0; // of the first line that is neither written nor passed over
    size_t next_number = 1;
    std::wstring line;
};
