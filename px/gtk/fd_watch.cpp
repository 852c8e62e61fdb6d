#include "px/gtk/fd_watch.h"

#include "base/guarded.h"

#include <glib-unix.h>

// The source owns the function, and keeps it until a call that is under way has returned.
fd_watch::fd_watch(int fd, GIOCondition condition, std::function<void()> on_ready)
{
    using function = std::function<void()>;
    const auto call = [](int, GIOCondition, void* data) -> gboolean {
        guarded(*static_cast<function*>(data));
        return G_SOURCE_CONTINUE;
    };
    const auto destroy = [](void* data) { delete static_cast<function*>(data); };
    source_id = g_unix_fd_add_full(G_PRIORITY_DEFAULT, fd, condition, call, new function(std::move(on_ready)), destroy);
}
