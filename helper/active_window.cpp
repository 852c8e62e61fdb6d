#include "helper/active_window.h"

#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>
#include <string_view>

namespace
{

template <class Reply>
auto owned(Reply* reply)
{
    return std::unique_ptr<Reply, decltype(&std::free)>(reply, std::free);
}

// A connection to the X server, for as short as can be: a wait for the editor may last for hours.
struct desktop
{
    desktop()
    {
        if (xcb_connection_has_error(server))
            return;
        xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(server));
        for (int i = 0; i < screen; ++i)
            xcb_screen_next(&screens);
        root = screens.data->root;

        constexpr std::string_view name = "_NET_ACTIVE_WINDOW";
        const auto atom =
            owned(xcb_intern_atom_reply(server, xcb_intern_atom(server, true, name.size(), name.data()), nullptr));
        active_atom = atom ? atom->atom : 0;
    }
    desktop(const desktop&) = delete;
    ~desktop() { xcb_disconnect(server); }

    xcb_window_t active() const
    {
        if (!active_atom)
            return 0;
        const auto property = owned(xcb_get_property_reply(
            server, xcb_get_property(server, false, root, active_atom, XCB_ATOM_WINDOW, 0, 1), nullptr));
        const bool found = property && xcb_get_property_value_length(property.get()) == sizeof(xcb_window_t);
        return found ? *static_cast<xcb_window_t*>(xcb_get_property_value(property.get())) : 0;
    }

    int screen = 0;
    xcb_connection_t* const server = xcb_connect(nullptr, &screen);
    xcb_window_t root = 0;
    xcb_atom_t active_atom = 0;
};

} // namespace

active_window::active_window() : window(desktop().active()) {}

void active_window::activate() const
{
    if (!window)
        return;
    const desktop d;
    if (!d.active_atom)
        return;

    // A window manager obeys a pager, where it might take an application's wish for stealing the focus.
    constexpr uint32_t from_pager = 2;
    const xcb_client_message_event_t request = { .response_type = XCB_CLIENT_MESSAGE,
                                                 .format = 32,
                                                 .window = window,
                                                 .type = d.active_atom,
                                                 .data = { .data32 = { from_pager, XCB_CURRENT_TIME } } };
    constexpr uint32_t to_manager = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    std::free(xcb_request_check(d.server, xcb_send_event_checked(d.server, false, d.root, to_manager,
                                                                 reinterpret_cast<const char*>(&request))));
}
