#include "px/system_services.h"

#include "tests/px/desktop/recording_window.h"
#include "tests/support/temp_dir.h"

#include <gtk/gtk.h>

#include <filesystem>

namespace
{
using DesktopServices = desktop_test;

void set_preference(const char* name, int setting)
{
    g_object_set(gtk_settings_get_default(), name, setting, nullptr);
    settle();
}
} // namespace

TEST_F(DesktopServices, PreferencesFollowTheDesktop)
{
    set_preference("gtk-cursor-blink-time", 500);
    EXPECT_EQ(px_caret_blink_time(), 0.5);

    int changes = 0;
    px_watch_overlay_scroll_bars([](void* count) { ++*static_cast<int*>(count); }, &changes);
    for (bool on : { false, true })
    {
        set_preference("gtk-primary-button-warps-slider", on);
        set_preference("gtk-overlay-scrolling", on);
        EXPECT_EQ(px_scroll_by_pages(), !on);
        EXPECT_EQ(px_use_overlay_scroll_bars(), on);
    }
    px_watch_overlay_scroll_bars(nullptr, nullptr);
    set_preference("gtk-overlay-scrolling", false);
    EXPECT_EQ(changes, 2);
}

TEST_F(DesktopServices, WindowsTakeNoInputWhileTheAdministratorCopies)
{
    recording_window window;
    window.show();
    const temp_dir dir;
    // The program is stopped meanwhile, so that the input is still unread when the copy ends. The window manager has
    // passed all of it on when it comes to the new size.
    const std::string typist = "#!/bin/sh\nkill -STOP $PPID\nxdotool key a" + window.move_to(9, 9) +
                               "click 1 key alt+F4 windowsize --sync " + window.id() + " 410 310\nkill -CONT $PPID\n";
    std::filesystem::permissions(dir.write("pkexec", typist), std::filesystem::perms::owner_all);

    const std::string path_before = getenv("PATH");
    setenv("PATH", (dir.path() + ':' + path_before).c_str(), true);
    EXPECT_TRUE(px_administrator_copy_file("/from", "/to"));
    setenv("PATH", path_before.c_str(), true);

    xdotool("key b");
    ASSERT_TRUE(window.wait_for(px_event_type::character));
    EXPECT_THAT(window.log, testing::Contains("character b"));
    EXPECT_THAT(window.log, testing::Not(testing::Contains("down a")));
    EXPECT_TRUE(window.events_of(px_event_type::mouse_button).empty());
    EXPECT_NE(window.get(), nullptr);
}
