#pragma once

#include "zuradev/ui/control/change_marker.h"

class px_render_context;
class zuradev_text_control;

// Paints a text control, but for its carets and fold buttons: backgrounds, gutter, text, the shades at its edges and,
// while the document is read, a progress bar. It also decides what has to be painted again.
class text_painter
{
public:
    explicit text_painter(zuradev_text_control& owner);

    void draw(px_render_context* context, rect area);
    void mark_changes_dirty();
    void before_paint() { changes.compare(); }
    // Paints the line of the caret at once, before all else that an edit changes: that is where the user looks.
    void show_typed_line();
    // Whether the text has been on the screen, since it was read, for long enough to know one's way about.
    bool has_been_seen() const;
    void text_replaced() { first_shown.reset(); }

private:
    Fingerprint take_fingerprint() const;
    void redraw_while_loading();

    zuradev_text_control& owner;
    change_marker changes;
    bool redraw_pending = false;
    bool showing_typed_line = false;
    std::optional<int64_t> first_shown; // in milliseconds
    point painted_scroll;               // of the last frame
};
