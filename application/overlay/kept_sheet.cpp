#include "application/overlay/kept_sheet.h"

#include "application/sheet/sheet_list.h"

kept_sheet::kept_sheet(sheet_list* sheets, int group)
    : sheets(sheets), group(group), shown(sheets->get_front_sheet_in_group(group)),
      was_preview(shown && shown == sheets->get_transient_sheet_in_group(group))
{}

void kept_sheet::bring_back()
{
    // A preview has been released by the next one, and becomes the preview again.
    if (shown && (shown->list == sheets || (was_preview && !shown->list)))
        sheets->select_sheet(shown.get(), group, true, true);
    else if (sheet* preview = sheets->get_transient_sheet_in_group(group))
        sheets->remove_sheet(preview, remove_sheet_show_last_used);
}
