#include "application/window/window_overlays.h"
#include "tests/application/overlay/overlay_fixture.h"
#include "ui/model/command.h"

using testing::ElementsAre;

namespace
{

class SelectFile : public desktop_test
{};

TEST_F(SelectFile, PreviewsOpensAndGoesBack)
{
    overlay_fixture f;
    command* const choose = f.editor->find_command("prompt_select_file");
    EXPECT_FALSE(choose->is_enabled({}));
    f.open("closed");
    f.editor->close_file();
    EXPECT_TRUE(choose->is_enabled({}));
    f.open("a");
    f.open("b");

    px_window_t* const parent = f.editor->get_px_window();
    px_set_window_position(parent, { 90, 80 }, false);
    f.choose("prompt_select_file", [&](window& dialog, filter_window& chooser) {
        const point beside = px_window_size(parent) - px_window_size(dialog.px_window());
        EXPECT_EQ(px_window_position(dialog.px_window()) - px_window_position(parent),
                  (point{ std::max(0.0, beside.x / 2), std::max(0.0, beside.y / 2) }));
        EXPECT_THAT(rows_of(chooser), ElementsAre(f.files / "a", '[' + f.files / "b" + ']', f.files / "closed"));
        f.press(dialog, px_key_down);
        finish_reading(*f.editor);
        EXPECT_EQ(f.tabs(), "a b [(closed)]");
        f.press(dialog, px_key_escape);
    });
    EXPECT_EQ(f.tabs(), "a [b]");
    EXPECT_EQ(f.editor->overlays().select_file_state.width, 600);

    f.choose("prompt_select_file", [&](window& dialog, filter_window&) {
        f.press(dialog, px_key_up);
        EXPECT_EQ(f.tabs(), "[a] b");
        dialog.close();
    });
    EXPECT_EQ(f.tabs(), "a [b]");

    f.choose("prompt_select_file", [&](window& dialog, filter_window&) {
        f.press(dialog, px_key_down);
        f.press(dialog, px_key_enter);
        f.press(dialog, px_key_escape); // before the dialog has closed
    });
    EXPECT_EQ(f.tabs(), "a b [closed]");
    EXPECT_TRUE(f.text_has_focus());
}

TEST_F(SelectFile, CancellingLeavesAnEmptyGroupEmpty)
{
    overlay_fixture f;
    f.open("closed");
    f.editor->close_file();
    const std::string before = f.tabs();

    f.choose("prompt_select_file", [&](window& dialog, filter_window&) {
        f.press(dialog, px_key_down);
        f.press(dialog, px_key_escape);
    });
    EXPECT_EQ(f.tabs(), before);
}

} // namespace
