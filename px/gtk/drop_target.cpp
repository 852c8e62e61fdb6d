#include "px/gtk/drop_target.h"

#include "px/gtk/text_transfer.h"
#include "px/gtk/window_signals.h"

namespace
{

GdkAtom files_target()
{
    return gdk_atom_intern_static_string("text/uri-list");
}

// GDK_NONE for a drag that carries neither files nor text.
GdkAtom wanted_target(GdkDragContext* context)
{
    std::vector<GdkAtom> offered;
    for (GList* entry = gdk_drag_context_list_targets(context); entry; entry = entry->next)
        offered.push_back(GdkAtom(entry->data));
    return std::ranges::count(offered, files_target()) > 0 ? files_target() : best_text_target(offered);
}

unsigned offered_actions(GdkDragContext* context)
{
    return from_gdk_actions(gdk_drag_context_get_actions(context));
}

std::vector<std::string> local_paths(const GtkSelectionData* transfer)
{
    std::vector<std::string> paths;
    const c_ptr<char*, g_strfreev> uris(gtk_selection_data_get_uris(transfer));
    for (char** uri = uris.get(); uri && *uri; uri++)
    {
        char* host = nullptr;
        const c_ptr<char, g_free> path(g_filename_from_uri(*uri, &host, nullptr)), owned_host(host);
        if (path && (!host || g_str_equal(host, "localhost") || g_str_equal(host, g_get_host_name())))
            paths.push_back(path.get());
    }
    return paths;
}

// GTK keeps keys and clicks from such a window, but not drags.
bool is_behind_dialog(px_window_t* window)
{
    GtkWidget* grab = gtk_grab_get_current();
    return GTK_IS_WINDOW(grab) && GTK_WINDOW(grab) != window->toplevel && gtk_window_get_modal(GTK_WINDOW(grab));
}

bool is_dropping()
{
    const c_ptr<GdkEvent, gdk_event_free> event(gtk_get_current_event());
    return event && event->type == GDK_DROP_START;
}

// Like an event, a call for a drag is followed by the windows' pre_paint.
template <class Call>
auto tell_handler(Call call)
{
    const auto answer = guarded(call);
    guarded(g_window_hooks.pre_paint);
    return answer;
}

} // namespace

drop_target::drop_target(px_window_t* window) : window(window)
{
    GtkWidget* view = window->view;
    gtk_drag_dest_set(view, GtkDestDefaults(0), nullptr, 0, to_gdk_actions(px_drag_copy | px_drag_move));
    for (const auto& [signal, step] : { std::pair("drag-motion", &drop_target::on_motion), //
                                        std::pair("drag-drop", &drop_target::on_drop) })
        connect_signal(window, view, signal, [this, step](GdkDragContext* context, int x, int y, unsigned time) {
            (this->*step)(context, { double(x), double(y) }, time);
            return true;
        });
    // GTK has a drag leave before it is dropped, too.
    connect_signal(window, view, "drag-leave", [this](GdkDragContext*, unsigned) {
        if (!is_dropping())
            leave();
    });
    connect_signal(window, view, "drag-data-received",
                   [this](GdkDragContext* context, int, int, GtkSelectionData* transfer, unsigned, unsigned) {
                       const std::shared_ptr<GtkSelectionData> copy(gtk_selection_data_copy(transfer),
                                                                    gtk_selection_data_free);
                       run_unless_held(this->window, [this, context, copy] {
                           if (context == drop.get())
                               on_data(copy.get());
                       });
                   });
}

drop_target::~drop_target()
{
    finish_drop(false);
}

void drop_target::on_motion(GdkDragContext* context, point position, unsigned time)
{
    // A new drag, while the source of the last one still keeps its data to itself.
    if (drop)
    {
        finish_drop(false);
        leave();
    }

    const GdkAtom target = window->closed || is_behind_dialog(window) ? GDK_NONE : wanted_target(context);
    // Files are never moved: their source would delete them.
    unsigned action = target == files_target() ? px_drag_copy : px_drag_none;
    if (target != GDK_NONE && target != files_target())
    {
        const auto step = text ? &px_window_event_handler::drag_motion : &px_window_event_handler::drag_enter;
        if (!text)
            (text = std::make_unique<dragged_text>())->announce();
        const unsigned offered = offered_actions(context);
        action = tell_handler([&] { return (*window->handler.*step)(position, text.get(), offered); });
    }
    gdk_drag_status(context, to_gdk_actions(action <= px_drag_move ? action : px_drag_none), time);
}

void drop_target::on_drop(GdkDragContext* context, point position, unsigned time)
{
    drop.reset(g_object_ref(context));
    drop_position = position;
    drop_time = time;
    if (gdk_drag_context_get_selected_action(context) && wanted_target(context) != GDK_NONE)
        return gtk_drag_get_data(window->view, context, wanted_target(context), time);
    finish_drop(false);
    leave();
}

void drop_target::on_data(const GtkSelectionData* transfer)
{
    if (gtk_selection_data_get_target(transfer) == files_target())
        drop_files(transfer);
    else
        drop_text(transfer);
}

void drop_target::drop_files(const GtkSelectionData* transfer)
{
    const std::vector<std::string> paths = local_paths(transfer);
    const point at = drop_position;
    // First, so that the source does not wait while a file brings up a dialog.
    finish_drop(!paths.empty());
    for (const std::string& path : paths)
        deliver_event(window, { .type = px_event_type::file_dropped, .file_dropped = { at.x, at.y, path.c_str() } });
}

void drop_target::drop_text(const GtkSelectionData* transfer)
{
    const shared_text received = received_text(transfer);
    if (!received || !text)
    {
        finish_drop(false);
        return leave();
    }
    const std::unique_ptr<dragged_text> dropped = std::move(text);
    dropped->set_string(*received);
    const unsigned offered = offered_actions(drop.get());
    finish_drop(tell_handler([&] { return window->handler->drag_accept(drop_position, dropped.get(), offered); }));
}

void drop_target::leave()
{
    if (const std::unique_ptr<dragged_text> left = std::move(text))
        tell_handler([&] {
            window->handler->drag_exit(left.get());
            return true;
        });
}

void drop_target::finish_drop(bool taken)
{
    if (const auto context = std::move(drop))
    {
        const bool moved = taken && gdk_drag_context_get_selected_action(context.get()) == GDK_ACTION_MOVE;
        gtk_drag_finish(context.get(), taken, moved, drop_time);
    }
}
