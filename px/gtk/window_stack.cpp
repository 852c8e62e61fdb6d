#include "px/gtk/window_stack.h"

#include "px/detail/c_ptr.h"
#include "px/gtk/native_window.h"

#include <algorithm>
#include <vector>

namespace
{

using native_window = c_ptr<GdkWindow, g_object_unref>;

// GDK gives each cardinal number and each atom as a long.
template <class Item>
std::vector<Item> property_of(GdkWindow* owner, const char* name, const char* type)
{
    static_assert(sizeof(Item) == sizeof(long));
    constexpr int max_bytes = 1024;
    guchar* data = nullptr;
    int bytes = 0;
    if (!owner || !gdk_property_get(owner, gdk_atom_intern(name, false), gdk_atom_intern(type, false), 0, max_bytes,
                                    false, nullptr, nullptr, &bytes, &data))
        return {};
    const c_ptr<guchar, g_free> owned(data);
    const Item* const items = reinterpret_cast<const Item*>(data);
    return { items, items + size_t(bytes) / sizeof(Item) };
}

bool has_atom(GdkWindow* window, const char* property, const char* atom)
{
    return std::ranges::count(property_of<GdkAtom>(window, property, "ATOM"), gdk_atom_intern(atom, false)) > 0;
}

bool is_on_current_desktop(GdkWindow* window)
{
    constexpr uint32_t all_desktops = 0xFFFFFFFF;
    const auto own = property_of<unsigned long>(window, "_NET_WM_DESKTOP", "CARDINAL");
    const auto current = property_of<unsigned long>(gdk_get_default_root_window(), "_NET_CURRENT_DESKTOP", "CARDINAL");
    return own.empty() || current.empty() || own == current || uint32_t(own.front()) == all_desktops;
}

bool is_part_of_desktop(GdkWindow* window)
{
    return has_atom(window, "_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_DESKTOP") ||
           has_atom(window, "_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_DOCK");
}

// From the topmost to the lowest. Empty without a window manager.
std::vector<native_window> window_stack()
{
    std::vector<native_window> stack;
    GList* const windows = gdk_screen_get_window_stack(gdk_screen_get_default());
    for (GList* item = g_list_last(windows); item; item = item->prev)
        stack.emplace_back(GDK_WINDOW(item->data));
    g_list_free(windows);
    return stack;
}

} // namespace

px_window_t* next_in_sight(px_window_t* closing)
{
    // A list or a message gives it back, whatever lies between.
    if (GtkWindow* const parent = gtk_window_get_transient_for(closing->toplevel))
        return window_of(gtk_widget_get_window(GTK_WIDGET(parent)));
    std::vector<native_window> stack = window_stack();
    if (stack.empty())
        return get_current_window();
    GdkWindow* const own = gtk_widget_get_window(GTK_WIDGET(closing->toplevel));
    const auto is_own = [=](const native_window& window) { return window.get() == own; };
    const auto is_seen = [=](const native_window& window) {
        return window.get() != own && is_on_current_desktop(window.get()) && !is_part_of_desktop(window.get()) &&
               !has_atom(window.get(), "_NET_WM_STATE", "_NET_WM_STATE_HIDDEN");
    };
    // Those beneath it come first, and then those above it, the nearest one first.
    const auto place = std::ranges::find_if(stack, is_own);
    std::reverse(stack.begin(), place);
    std::rotate(stack.begin(), place, stack.end());
    const auto next = std::ranges::find_if(stack, is_seen);
    return next != stack.end() ? window_of(next->get()) : nullptr;
}

bool px_is_window_on_current_desktop_space(px_window_t* window)
{
    return is_on_current_desktop(gtk_widget_get_window(GTK_WIDGET(window->toplevel)));
}
