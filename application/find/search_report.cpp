#include "application/find/search_report.h"

#include "base/unicode.h"
#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"

namespace
{

constexpr int context_lines = 2;
constexpr size_t max_line_length = 1000;
constexpr size_t number_width = 4;

// A further line could pass for a result.
std::wstring on_one_line(std::wstring text)
{
    zevur::replace(text, zevur::usubstring(L"\n"), zevur::usubstring(L"\\n"));
    return text;
}

} // namespace

void search_report::begin(size_t file_count, const std::wstring& find_text)
{
    write(L"Searching " + fromUtf8(zevur::counted(file_count, "file", "files")) + L" for \"" + on_one_line(find_text) +
          L"\"\n");
}

void search_report::begin_file(const std::string& name, std::wstring_view contents)
{
    file_name = name;
    text = contents;
    file_has_matches = false;
    next_start = 0;
    next_number = 1;
}

void search_report::add_match(size_t position)
{
    ++matches;
    if (position < next_start)
        return;
    const size_t line_start = position == 0 ? 0 : text.rfind('\n', position - 1) + 1;
    if (file_has_matches)
        write_context_up_to(line_start);
    else
        write(L'\n' + on_one_line(fromUtf8(replace_invalid_utf8(file_name))) + L":\n");
    skip_to_context_of(line_start);
    write_context_up_to(line_start);
    write_line(true);
    file_has_matches = true;
}

void search_report::end_file()
{
    if (!file_has_matches)
        return;
    write_context_up_to(text.size());
    ++files;
}

void search_report::end(const left_out_files& left_out)
{
    const std::string found =
        zevur::counted(matches, "match", "matches") + " in " + zevur::counted(files, "file", "files");
    write(fromUtf8('\n' + found + left_out.summary() + '\n'));
}

void search_report::write_context_up_to(size_t limit)
{
    for (int count = 0; count < context_lines && next_start < limit; ++count)
        write_line(false);
}

void search_report::skip_to_context_of(size_t line_start)
{
    size_t start = line_start;
    for (int count = 0; count < context_lines && start > next_start; ++count)
        start = text.substr(0, start - 1).rfind('\n') + 1;
    if (start == next_start)
        return;
    if (file_has_matches)
        write(L" .....\n");
    for (; next_start < start; ++next_number)
        next_start = end_of_line(next_start) + 1;
}

size_t search_report::end_of_line(size_t position) const
{
    return std::min(text.find('\n', position), text.size());
}

void search_report::write_line(bool has_match)
{
    const std::string number = std::to_string(next_number++);
    const size_t end = end_of_line(next_start);
    line.assign(1 + number_width - std::min(number.size(), number_width), ' ');
    line.append(number.begin(), number.end());
    line += has_match ? L": " : L"  ";
    line += text.substr(next_start, std::min(end - next_start, max_line_length));
    line += '\n';
    write(line);
    next_start = end + 1;
}
