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

std::vector<sheet*> find_sheets_by_name(const sheet_list& sheets, const std::string& name)
{
    if (name.empty())
        return {};
    std::vector<sheet*> found = sheets.names().get_sheets_of_file(name);
    if (const_substring(name).begins_with(untitled_prefix))
        for (const std::vector<sheet*>& kind : { sheets.get_sheets(), sheets.get_transient_sheets() })
            std::ranges::copy_if(kind, std::back_inserter(found),
                                 [&](const sheet* candidate) { return untitled_name(*candidate) == name; });
    return found;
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

std::string untitled_name(const sheet& document)
{
    return untitled_prefix + (' ' + std::to_string(document.get_buffer().objectId)) + '>';
}

sheet* find_view_by_file_name(const sheet_list& sheets, const_substring name, int group)
{
    std::vector<sheet*> found = find_sheets_by_name(sheets, name.str());
    // A preview that has had its time stays on display until the next one has been read.
    std::erase_if(found, [&](const sheet* candidate) { return sheets.group_index_for_sheet(candidate) < 0; });
    // Previews have the index -1, and come after the tabs.
    const auto rank = [&](const sheet* candidate) {
        int its_group = -1, index = -1;
        sheets.find_sheet(candidate, &its_group, &index);
        return std::tuple(its_group != group, its_group, unsigned(index));
    };
    const auto first = std::ranges::min_element(found, {}, rank);
    return first != found.end() ? *first : nullptr;
}
