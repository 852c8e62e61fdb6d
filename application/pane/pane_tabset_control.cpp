#include "application/pane/pane_tabset_control.h"

#include "application/sheet/sheet_rows.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

class sheet_tab_control final : public tab_control
{
public:
    explicit sheet_tab_control(sheet_label* label)
        : tab_control(label), followed(label->named), watcher([this] { refresh(); })
    {
        watcher.watch(&followed->changed);
        refresh();
    }

    void refresh()
    {
        set_state(this, state_dirty, followed->is_dirty(), true);
        if (const color background(followed->get_view()->style().background); background != get_tint())
            set_tint(background);
    }

    sheet* const followed; // not held, like that of the label

private:
    observer watcher;
};

} // namespace

void pane_tabset_control::refresh_tab_of(const sheet* shown)
{
    auto* const tab = dynamic_cast<sheet_tab_control*>(get_tab(get_selected_tab()));
    if (tab && tab->followed == shown)
        tab->refresh();
}

bool pane_tabset_control::drag_exit(drag_operation* operation)
{
    restoring_selection = true;
    const bool taken = tabset_control::drag_exit(operation);
    restoring_selection = false;
    return taken;
}

SP<tab_control> pane_tabset_control::create_tab_control(SP<control> content)
{
    auto* const label = dynamic_cast<sheet_label*>(content.get());
    return label ? new sheet_tab_control(label) : tabset_control::create_tab_control(content);
}
