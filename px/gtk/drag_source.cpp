#include "px/gtk/drag_data.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/text_transfer.h"
#include "px/gtk/window_signals.h"

namespace
{

// The button whose release will end a drag that starts from the event, or 0.
int held_button(const GdkEvent& event)
{
    if (event.type == GDK_BUTTON_PRESS)
        return int(event.button.button);
    for (int button = 1; button <= 3 && event.type == GDK_MOTION_NOTIFY; button++)
        if (event.motion.state & (GDK_BUTTON1_MASK << (button - 1)))
            return button;
    return 0;
}

// GTK has a window follow the pointer, and glide back after a cancelled drag. With an empty picture that would still
// show where nothing composites, and take the clicks on its way; with an empty shape it does neither.
void hide_icon(GdkDragContext* context)
{
    const c_ptr<cairo_region_t, cairo_region_destroy> nothing(cairo_region_create());
    gdk_window_shape_combine_region(gdk_drag_context_get_drag_window(context), nothing.get(), 0, 0);
}

// Nothing when the drag could not start.
std::optional<px_drag_action_t> run_drag(px_window_t* window, px_shared_data* data, unsigned allowed_actions,
                                         int button)
{
    // A widget for this drag alone: its signals tell of no other, and it outlasts the window.
    const c_ptr<GtkWidget, gtk_widget_destroy> origin(gtk_invisible_new());
    nested_loop loop;
    bool fetched = false, failed = false;
    connect_signal(window, origin.get(), "drag-data-get",
                   [&](GdkDragContext*, GtkSelectionData* transfer, unsigned, unsigned) {
                       if (string_buffer text; data->extract_string(&text))
                       {
                           put_text(transfer, text.view().view());
                           fetched = true;
                       }
                   });
    connect_signal(window, origin.get(), "drag-failed", [&](GdkDragContext*, GtkDragResult) { return failed = true; });
    connect_signal(window, origin.get(), "drag-end", [&](GdkDragContext*) { loop.stop(); });

    GdkDragContext* started =
        gtk_drag_begin_with_coordinates(origin.get(), text_targets().get(), to_gdk_actions(allowed_actions), button,
                                        const_cast<GdkEvent*>(g_current_event), -1, -1);
    if (!started)
        return std::nullopt;
    const c_ptr<GdkDragContext, g_object_unref> context(g_object_ref(started));
    hide_icon(context.get());

    if (!run_while_open(window, loop))
    {
        // As the Escape key does. gtk_drag_cancel would leave the pointer and the keyboard grabbed.
        g_signal_emit_by_name(context.get(), "cancel", GDK_DRAG_CANCEL_ERROR);
        return px_drag_none;
    }
    // The source erases what was moved, so only a target that has fetched the text and has said so counts.
    if (failed || !fetched || !gdk_drag_drop_succeeded(context.get()))
        return px_drag_none;
    const unsigned action = from_gdk_actions(gdk_drag_context_get_selected_action(context.get()));
    return px_drag_action_t(action & allowed_actions);
}

} // namespace

std::unique_ptr<px_shared_data> px_create_shared_data()
{
    return std::make_unique<dragged_text>();
}

bool px_begin_drag(px_window_t* window, px_shared_data* data, px_drag_source* source, unsigned allowed_actions, bool)
{
    const window_share open = window ? if_open(window->weak_from_this()) : nullptr;
    const int button = g_current_event ? held_button(*g_current_event) : 0;
    const auto action = open && button ? run_drag(window, data, allowed_actions, button) : std::nullopt;
    if (action)
        source->drag_finished(*action);
    return action.has_value();
}
