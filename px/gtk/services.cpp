// The part of start-up that needs no display. It stands alone, so that a program which wants no more does not load GTK.
#include "px/application.h"

#include "px/detail/default_file_system.h"
#include "px/detail/texture_loader.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"

namespace
{
constexpr int io_workers = 2;
constexpr int io_window = 4;

px_file_system* g_file_system = nullptr;
} // namespace

px_file_system* px_init_services()
{
    if (!g_file_system)
    {
        start_main_queue();
        g_file_system = new default_file_system(px_get_work_queue(), io_workers, io_window);
        g_texture_loader = new texture_loader;
    }
    return g_file_system;
}
