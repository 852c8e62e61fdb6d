#pragma once

#include "application/sheet/sheet.h"

// What a group showed before a list began to preview other files in it.
class kept_sheet
{
public:
    // The list is borrowed.
    kept_sheet(sheet_list* sheets, int group);

    sheet* get() const { return shown.get(); }

    // Shows that sheet again. If there was none, or its tab has been closed since, only the preview is removed.
    void bring_back();

private:
    sheet_list* sheets;
    int group;
    SP<sheet> shown;
    bool was_preview;
};
