#pragma once

#include "base/ref_counted.h"
#include "px/clipboard.h"

class TextBufferView;

// Offers the text that was selected last in a view to the desktop, for the middle button to paste. It keeps itself
// alive while the desktop may ask for that, which can be long after the view has been closed.
class primary_selection final : public px_selection_callback, public ref_counted
{
public:
    // The view is borrowed until detach.
    explicit primary_selection(TextBufferView* view) : view(view) {}

    // Offers the view's selection, unless that holds only carets: the text offered before then stays on offer.
    void advertise(px_window_t* window);
    // Whether the selection is the one that was offered last.
    bool is_current() const;

    void detach();

    void selection_gained() override;
    // With the setting "clear_selection", leaves only the carets.
    void selection_lost() override;
    // The regions, with line feeds between them.
    void extract_contents(string_buffer* out) override;

private:
    void append_contents(string_buffer* out) const;

    TextBufferView* view;
    string_buffer kept_text; // in place of the view
    SP<primary_selection> while_owner;
};
