#pragma once

#include "application/sheet/sheet_scroll_area.h"
#include "application/sheet/sheet_text_control.h"

// The controls of a text sheet, and the settings of their views. They outlive any pane that shows them.
class sheet_controls
{
public:
    sheet_controls(text_sheet* owner, SP<TextBuffer> buffer, settings_loader* loader, const window_state& state,
                   const_substring syntax);
    sheet_controls(const sheet_controls&) = delete;
    ~sheet_controls();

    // The path of the grammar. Setting it stacks the settings anew, and announces that.
    std::string get_syntax() const;
    void set_syntax(const_substring syntax);

    void show_minimap(bool show);

    const SP<sheet_text_control> text;
    const SP<sheet_scroll_area> area;
    const SP<zuradev_minimap_control> minimap;

    // What a session has said of the view, until the text is there that it applies to.
    value_map restored_options;
};
