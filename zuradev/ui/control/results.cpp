#include "zuradev/ui/control/results.h"

#include "base/log.h"
#include "base/path.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/make_folders.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/util/boost_regex.h"

bool g_log_result_regex = false;

namespace
{

void log_step(const std::string& text)
{
    if (g_log_result_regex)
        log_helper("find_result") << text;
}

void log_error(const std::exception& error, const std::wstring& pattern)
{
    log_helper("find_result") << "error " << error.what() << " in regex: " << toUtf8(pattern);
}

// A pattern of the settings. One that is empty or does not compile matches nothing.
class line_pattern
{
public:
    // The texts of the groups, from the first on.
    using groups = std::vector<std::wstring>;

    explicit line_pattern(std::wstring pattern) : source(std::move(pattern))
    {
        try
        {
            if (!source.empty())
                compiled = compileRegex(source);
        }
        catch (const std::runtime_error& error)
        {
            log_error(error, source);
        }
    }

    std::optional<groups> search(const std::wstring& line) const
    {
        try
        {
            boost::wsmatch match;
            if (compiled && boost::regex_search(line, match, *compiled))
                return groups(match.begin() + 1, match.end());
        }
        catch (const std::runtime_error& error)
        {
            log_error(error, source);
        }
        return std::nullopt;
    }

    const std::wstring source;

private:
    std::optional<boost::wregex> compiled;
};

std::wstring group(const line_pattern::groups& groups, size_t index)
{
    return index < groups.size() ? groups[index] : L"";
}

void show_message(const line_pattern::groups& groups, size_t index)
{
    if (index < groups.size())
        NotificationManager::instance()->statusMessage(groups[index]);
}

// Reads results with the settings of the moment, from a text that does not change meanwhile.
class result_reader
{
public:
    explicit result_reader(const SP<TextBufferView>& view)
        : view(view), file_pattern(view_setting<std::wstring>(view, "result_file_regex")),
          place_pattern(view_setting<std::wstring>(view, "result_line_regex")),
          base_dir(convert_from_native_path(view_setting<std::string>(view, "result_base_dir")))
    {}

    bool has_results() const { return !file_pattern.source.empty(); }

    // Where lines with places exist, those that only name a file are passed over.
    const std::wstring& stop_pattern() const
    {
        return place_pattern.source.empty() ? file_pattern.source : place_pattern.source;
    }

    // A pattern such as "^([^:]+):" also takes the lines above the one that it is meant for.
    std::optional<result_desc> read(SelectionRegion match)
    {
        const std::optional<result_desc> first = read(match.begin());
        return first ? first : read(match.end());
    }

    std::optional<result_desc> read(int64_t position)
    {
        const SelectionRegion line = expandPointToHardLine(view, position);
        const std::wstring text = view->buffer()->substr(line);
        if (const auto groups = file_pattern.search(text))
            return read_file_line(*groups, line.begin());
        if (const auto groups = place_pattern.search(text))
            return read_place_line(*groups, line.begin());
        return std::nullopt;
    }

private:
    result_desc read_file_line(const line_pattern::groups& groups, int64_t line_start)
    {
        const std::wstring file = group(groups, 0), line = group(groups, 1), column = group(groups, 2);
        show_message(groups, 3);
        const result_desc result = { resolve(file, line_start), atoi(line), atoi(column) };
        log_step("found result file, line, col of [" + toUtf8(file) + "], [" + toUtf8(line) + "], [" + toUtf8(column) +
                 "] full path: " + result.file);
        return result;
    }

    std::optional<result_desc> read_place_line(const line_pattern::groups& groups, int64_t line_start)
    {
        const int line = atoi(group(groups, 0)), column = atoi(group(groups, 1));
        show_message(groups, 2);
        if (line == 0 || !find_file_above(line_start))
            return std::nullopt;

        const result_desc result = { resolve(*file_above, line_start), line, column };
        log_step("found result file: " + toUtf8(*file_above) + " line: " + std::to_string(line) +
                 " col: " + std::to_string(column) + " full path: " + result.file);
        return result;
    }

    // Goes up no further than to where the search before began, so that listing a file's many results is linear.
    bool find_file_above(int64_t line_start)
    {
        assert(line_start >= searched_to);
        for (int64_t start = line_start; start > searched_to;)
        {
            const SelectionRegion line = expandPointToHardLine(view, start - 1);
            if (const auto groups = file_pattern.search(view->buffer()->substr(line)))
            {
                file_above = group(*groups, 0);
                break;
            }
            start = line.begin();
        }
        searched_to = line_start;
        return file_above.has_value();
    }

    std::string resolve(const std::wstring& file, int64_t line_start)
    {
        const std::string path = convert_from_native_path(toUtf8(file));
        if (path.starts_with('<'))
            return path;
        if (path.starts_with('/'))
            return make_full_path(base_dir, path);
        if (!folders)
            folders.emplace(view->buffer()->str(), base_dir);
        const std::string entered = folders->folder_of(path, line_start);
        return make_full_path(entered.empty() ? base_dir : entered, path);
    }

    const SP<TextBufferView> view;
    const line_pattern file_pattern;
    const line_pattern place_pattern;
    const std::string base_dir;

    std::optional<make_folders> folders; // once a relative path has been met
    int64_t searched_to = 0;
    std::optional<std::wstring> file_above; // the last that is named before that offset
};

bool report_result(const std::optional<result_desc>& result, const result_function& report)
{
    // A copy, since opening the file may set another function or close the view that holds this one.
    if (const result_function call = report; result && call)
        call(result->file, result->line, result->col);
    return result.has_value();
}

} // namespace

bool find_result(const SP<TextBufferView>& view, int64_t position, const result_function& report)
{
    result_reader reader(view);
    if (reader.has_results())
        return report_result(reader.read(position), report);
    log_step("no result_file_regex");
    return false;
}

bool find_next_result(const SP<TextBufferView>& view, bool forward, const result_function& report)
{
    result_reader reader(view);
    if (!reader.has_results())
        return false;
    if (find(view, {}, reader.stop_pattern(), FIND_REGEX | FIND_CASE_SENSITIVE | (forward ? 0 : FIND_REVERSE)))
    {
        // The end of a long message is in sight now, but the place is at its start.
        const SelectionRegion match = view->selectionSet().back();
        translateViewToShowPoint(view, match.begin(), false);
        return report_result(reader.read(match), report);
    }
    NotificationManager::instance()->statusMessage("No more results");
    return false;
}

void find_all_results(const SP<TextBufferView>& view, std::vector<result_desc>* out)
{
    result_reader reader(view);
    if (!reader.has_results())
        return;

    SelectionSet matches;
    try
    {
        view->buffer()->findAll(reader.stop_pattern(), 0, matches);
    }
    catch (const std::exception& error)
    {
        return log_error(error, reader.stop_pattern());
    }
    for (const SelectionRegion match : matches)
        if (const std::optional<result_desc> result = reader.read(match);
            result && (out->empty() || out->back() != result))
            out->push_back(*result);
}
