#pragma once

#include "application/sheet/window_state.h"
#include "zuradev/ui/control/text_control.h"

// The text control of a document. The settings of its window win over those of its grammar.
class sheet_text_control final : public zuradev_text_control
{
public:
    sheet_text_control(SP<TextBuffer> buffer, settings_loader* loader, const window_state& state)
        : zuradev_text_control(std::move(buffer), { loader, state.auto_complete_state }), state(state)
    {}

    // The layers take effect with the next assign_syntax.
    void set_window_state(const window_state& next)
    {
        state = next;
        set_auto_complete_state(state.auto_complete_state);
    }

    void assign_syntax(SP<settings> layer, const_substring syntax) override
    {
        zuradev_text_control::assign_syntax(layer, syntax);
        for (const SP<settings>& parent : { state.project_settings, state.mode_settings })
            if (parent)
                layer->add_parent(parent);
    }

    // Keeps a caret in sight when something takes height from the text, such as a panel.
    void on_viewport_changed(rect visible, rect destination) override;

private:
    window_state state;
};
