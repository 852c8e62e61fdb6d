#include "application/sheet/sheet.h"

#include "application/sheet/sheet_list.h"
#include "base/path.h"
#include "ui/control/control.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

std::string sheet::get_name_disambiguator() const
{
    const std::string path = get_file_path();
    if (!list || path.empty())
        return {};

    const std::string name = get_name();
    const auto is_namesake = [&](const sheet* other) {
        return other->get_name() == name && other->get_file_path() != path;
    };
    const bool ambiguous = std::ranges::any_of(list->get_sheets(), is_namesake) ||
                           std::ranges::any_of(list->get_transient_sheets(), is_namesake);
    return ambiguous ? leaf_name(branch_path(path)).str() : std::string();
}

TextBuffer& sheet::get_buffer() const
{
    return *get_view()->buffer();
}

void sheet::focus()
{
    get_view_control()->acquire_input_focus();
}
