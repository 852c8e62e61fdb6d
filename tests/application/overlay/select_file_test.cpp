#include "application/window/window_overlays.h"
#include "tests/application/overlay/overlay_fixture.h"

using testing::ElementsAre;

namespace
{

class SelectFile : public desktop_test
{};

TEST_F(SelectFile, PreviewsOpensAndGoesBack)
{
    overlay_fixture f;
    f.open("closed");
    f.editor->close_file();
    f.open("a");
    f.open("b");

    f.choose("prompt_select_file", [&](window& dialog, filter_window& chooser) {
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
