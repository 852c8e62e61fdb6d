#include "application/window/sheet_paths.h"

#include "application/sheet/sheet_list.h"
#include "base/path.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

#include <charconv>
#include <optional>

namespace
{

constexpr char untitled_prefix[] = "<untitled";

// Of a text that ends in a colon and digits, which are cut off.
std::optional<int> take_number(const_substring* text)
{
    const char* const colon = text->rfind(':');
    if (!colon || colon + 1 == text->end() || !trim_front({ colon + 1, text->end() }, "0123456789").empty())
        return std::nullopt;
    int number = std::numeric_limits<int>::max(); // stays, for one that is larger still
    std::from_chars(colon + 1, text->end(), number);
    *text = { text->begin(), colon };
    return number;
}

bool has_name(const sheet& candidate, const_substring name)
{
    if (name.begins_with(untitled_prefix) &&
        name == untitled_prefix + (' ' + std::to_string(candidate.get_buffer().objectId)) + '>')
        return true;
    return !name.empty() && name == candidate.get_file_path();
}

sheet* find_sheet_in_group(const sheet_list& sheets, int group, const_substring name)
{
    for (sheet* tab : sheets.get_sheets_in_group(group))
        if (has_name(*tab, name))
            return tab;
    sheet* preview = sheets.get_transient_sheet_in_group(group);
    return preview && has_name(*preview, name) ? preview : nullptr;
}

} // namespace

path_with_position split_encoded_position(const_substring text)
{
    const std::optional<int> last = take_number(&text);
    if (!last)
        return { text };
    const std::optional<int> first = take_number(&text);
    if (!first)
        return { text, *last - 1 };
    return { text, *first - 1, std::max(*last - 1, 0) };
}

std::string normalise_sheet_path(const_substring path)
{
    return path.begins_with(untitled_prefix) ? path.str() : make_full_path(get_virtual_current_directory(), path);
}

sheet* find_view_by_file_name(const sheet_list& sheets, const_substring name, int group)
{
    sheet* found = find_sheet_in_group(sheets, group, name);
    for (int other = 0; !found && other < sheets.num_groups(); other++)
        if (other != group)
            found = find_sheet_in_group(sheets, other, name);
    return found;
}
