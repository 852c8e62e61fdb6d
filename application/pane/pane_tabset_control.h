#pragma once

#include "ui/table/tabset_control.h"

class sheet;

// The strip of a group. Each tab shows whether its document has unsaved changes, and is tinted with its background.
class pane_tabset_control final : public tabset_control
{
public:
    pane_tabset_control() : tabset_control(nullptr) {}

    void refresh_tab_of(const sheet* shown);

    // True while the strip selects its former tab again, after a drag that only passed over it. The user has not chosen
    // that.
    bool is_restoring_selection() const { return restoring_selection; }
    bool drag_exit(drag_operation* operation) override;

private:
    SP<tab_control> create_tab_control(SP<control> content) override;

    bool restoring_selection = false;
};
