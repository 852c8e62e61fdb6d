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

    return list->names().is_shared(get_name(), path) ? leaf_name(branch_path(path)).str() : std::string();
}

TextBuffer& sheet::get_buffer() const
{
    return *get_view()->buffer();
}

void sheet::focus()
{
    get_view_control()->acquire_input_focus();
}
