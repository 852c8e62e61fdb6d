#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/text/editing/bookmarks.h"

namespace
{

std::string set_name(const command_call& call)
{
    return call.arg<std::string>("name", "bookmarks");
}

template <auto operation>
void on_bookmarks(const command_call& call)
{
    operation(call.view, set_name(call));
}

// A menu has a fixed row of "select_bookmark" items, of which only those with a bookmark show. The first always does.

int bookmark_index(const command_call& call)
{
    return call.arg("index", -1);
}

bool bookmark_exists(const command_call& call)
{
    return hasBookmark(call.view, set_name(call), bookmark_index(call));
}

void select_bookmark_command(const command_call& call)
{
    if (bookmark_exists(call))
        gotoBookmark(call.view, set_name(call), bookmark_index(call));
}

bool bookmark_is_listed(const command_call& call)
{
    return bookmark_index(call) == 0 || bookmark_exists(call);
}

std::string bookmark_caption(const command_call& call)
{
    if (bookmark_index(call) == 0 && !bookmark_exists(call))
        return "(No Bookmarks)";
    return bookmarkDesc(call.view, set_name(call), bookmark_index(call));
}

constexpr command_row rows[] = {
    { .name = "toggle_bookmark", .run = on_bookmarks<toggleBookmark>, .in_widgets = false },
    { .name = "next_bookmark", .run = on_bookmarks<nextBookmark>, .in_widgets = false },
    { .name = "prev_bookmark", .run = on_bookmarks<prevBookmark>, .in_widgets = false },
    { .name = "clear_bookmarks", .run = on_bookmarks<clearBookmarks>, .in_widgets = false },
    { .name = "select_all_bookmarks", .run = on_bookmarks<selectAllBookmarks>, .in_widgets = false },
    {
        .name = "select_bookmark",
        .run = select_bookmark_command,
        .in_widgets = false,
        .is_enabled = bookmark_exists,
        .is_visible = bookmark_is_listed,
        .description = bookmark_caption,
    },
};

} // namespace

constinit const command_table bookmark_commands = rows;
