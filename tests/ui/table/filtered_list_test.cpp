#include "tests/support/control_window.h"
#include "tests/support/loaded_theme.h"
#include "ui/table/filter_source.h"
#include "ui/table/table_control.h"
#include "ui/widgets/scroll_area_control.h"

namespace
{

using FilteredList = desktop_test;

bool has_pixel(const screen_picture& picture, recti area, color wanted)
{
    for (int y = area.y1; y < area.y2; ++y)
        for (int x = area.x1; x < area.x2; ++x)
            if (picture.at(x, y) == wanted)
                return true;
    return false;
}

TEST_F(FilteredList, ShowsWhatMatchesAndShortensWhatIsTooLong)
{
    const package_fixture packages({ "Theme - Default" });
    const auto look = load_theme(packages);
    auto arena = std::make_unique<memory_arena>(1024);
    std::vector<filter_entry> entries;
    for (const char* path : { "base/file.h", "base/file.cpp", "px/fill_mode.h", "ui/table/row_slots.h",
                              "a/very/long/way/down/through/many/folders/of/a/large/project/lies/filter_entry.cpp" })
        entries.push_back(make_filter_entry(path, arena.get(), true));
    filter_source source(entries, std::move(arena), "quick_panel");
    const auto table = make_sp<table_control>(&source, "quick_panel", "quick_panel_row");
    table->fit_rows_to_width = true;
    control_window shown(new scroll_area_control(table, table.get()), { 320, 240 }, look.get());

    const color match = { 0xF2, 0xD4, 0x8F, 255 };
    EXPECT_FALSE(has_pixel(shown.picture(), { 0, 0, 320, 240 }, match));
    source.update_filter("file");
    table->select_row(0, select_flags_go_to);
    EXPECT_TRUE(shown.finish_animations());
    const screen_picture picture = shown.picture();
    picture.save("filtered_list");
    EXPECT_EQ(picture, shown.repainted_picture());

    // The match lies at the end of the long path, and is in view only if the folders have made way.
    const int bottom = int((source.row_for_entry_index(4) + 1) * table->get_row_height());
    EXPECT_TRUE(has_pixel(picture, { 0, bottom - 22, 320, bottom }, match));
}

} // namespace
