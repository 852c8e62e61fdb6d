// What both ends of a drag have in common.
#pragma once

#include "px/drag_and_drop.h"

#include <gdk/gdk.h>

#include <optional>
#include <string>

class dragged_text final : public px_shared_data
{
public:
    // Says that there is a text before it has arrived.
    void announce() { announced = true; }

    void set_string(const_substring new_text) override { text = new_text.str(); }
    bool can_extract_string() override { return announced || text; }
    bool extract_string(string_buffer* out) override
    {
        if (!text)
            return false;
        out->clear();
        out->append(*text);
        return true;
    }

private:
    bool announced = false;
    std::optional<std::string> text;
};

inline GdkDragAction to_gdk_actions(unsigned actions)
{
    return GdkDragAction((actions & px_drag_copy ? GDK_ACTION_COPY : 0) |
                         (actions & px_drag_move ? GDK_ACTION_MOVE : 0));
}

inline unsigned from_gdk_actions(GdkDragAction actions)
{
    return (actions & GDK_ACTION_COPY ? px_drag_copy : px_drag_none) |
           (actions & GDK_ACTION_MOVE ? px_drag_move : px_drag_none);
}
