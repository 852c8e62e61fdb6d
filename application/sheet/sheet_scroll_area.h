#pragma once

#include "ui/widgets/scroll_area_control.h"

class text_sheet;
class zuradev_text_control;

// What a group shows of a text sheet. It offers the commands "save" and "save_as", and so they work from a panel too.
class sheet_scroll_area final : public scroll_area_control
{
public:
    sheet_scroll_area(text_sheet* owner, zuradev_text_control* text);

    text_sheet* owner; // null once that has gone

    // Calls the function once the sheet has a size, which it gets when it is first on display. Until then, a later call
    // or a scroll_to takes the function's place.
    void scroll_when_laid_out(std::function<void()> scroll);
    void scroll_to(point position, bool animate, bool clamp) override;

    void on_layout() override;
    void create_commands(command_list* commands) override;

private:
    bool laid_out = false;
    std::function<void()> waiting_scroll;
};
