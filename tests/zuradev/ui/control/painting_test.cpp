#include "tests/support/minimap_fixture.h"
#include "tests/support/random_input.h"
#include "zuradev/ui/control/caret_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/file_reader.h"

namespace
{

const std::string cpp_syntax = "{'syntax': 'Packages/C++/C++.tmLanguage'}";

std::string sample_code(int functions)
{
    std::string text;
    for (int i = 0; i < functions; i++)
        text += "// Counts the gray wings, in a comment that is long enough to wrap in a narrow window.\n"
                "int count(const bird* flock, int size)\n{\n\tint wings = 0;\n\tfor (int i = 0; i < size; i++)\n\t{\n"
                "\t\tif (flock[i].name == \"Åjg\")\n\t\t\twings += 2; /* a pair */\n\n\t}\n\treturn wings;\n}\n\n";
    return text;
}

// Lies over a control, and notes which parts of that are painted.
struct paint_spy final : control
{
    static SP<paint_spy> over(control* watched)
    {
        const auto spy = make_sp<paint_spy>();
        spy->set_bounds(watched->clipped_window_space_bounds());
        watched->get_window()->get_root_control()->add_child(spy);
        return spy;
    }

    // The height of all that was painted since the last call.
    double take_height()
    {
        double height = 0;
        for (const rect& area : std::exchange(areas, {}))
            height += area.height();
        return height;
    }

    void draw(px_render_context*, rect area) override { areas.push_back(area); }
    bool hit_test(point) override { return false; }

    std::vector<rect> areas;
};

// After a repaint of everything, the first change repaints everything too. This is that change.
void prime(text_control_fixture& f)
{
    f.shown.picture();
    f.text->mark_changes_dirty();
    f.shown.picture();
}

std::vector<rect> caret_bounds(const text_control_fixture& f)
{
    std::vector<rect> found;
    for (const SP<control>& child : f.text->children())
        if (dynamic_cast<caret_control*>(child.get()))
            found.push_back(child->window_space_bounds());
    return found;
}

// A read that goes on until the test ends it.
struct endless_source final : BufferSource
{
    const std::wstring& description() const override { return name; }
    const std::wstring& shortDescription() const override { return name; }
    FileEncoding encoding() const override { return FileEncoding::Undefined; }
    void setEncoding(FileEncoding) override {}
    void beginRead(TextBuffer*, std::shared_ptr<ReadData> begun) override
    {
        begun->totalBytes = 2;
        begun->bytesRead = 1;
        storage = std::move(begun->text.storage);
    }
    bool holdsUnreadBytes() const override { return false; }
    void noteUnreadBytes(bool) override {}
    ForeignChange noteChange() override { return ForeignChange::None; }
    void forgetRead() override {}
    std::string newFolder() const override { return {}; }
    bool isGone() const override { return false; }
    std::unique_ptr<OutStream> write() override { return nullptr; }
    void select() override {}

    std::wstring name = L"slow";
    std::unique_ptr<TokenStorage> storage;
};

class Painting : public desktop_test
{};

TEST_F(Painting, ShowsTextCaretAndMinimap)
{
    minimap_fixture f(sample_code(1) + "int |main()\n{\n\treturn «0»;\n}\n" + sample_code(30), cpp_syntax, { "C++" },
                      { 900, 560 });
    f.shown.move_mouse({ 20, 100 });
    const screen_picture seen = f.shown.picture();
    seen.save("text_control");

    const ViewStyle& style = f.view->style();
    const point caret = f.text->position_to_window(f.view->selectionSet().front().b);
    EXPECT_EQ(seen.at(int(caret.x), int(caret.y) + 5), color(style.caret));
    EXPECT_EQ(seen.at(600, int(caret.y) + 5 + int(f.view->lineHeight())), color(style.background));
    EXPECT_NE(seen.at(600, int(caret.y) + 5), color(style.background)) << "the caret's line";

    const int map_edge = int(f.minimap->bounds().x2) - 3, box_bottom = int(f.minimap->viewport_box().y2);
    EXPECT_NE(seen.at(map_edge, box_bottom - 2), color(style.background));
    EXPECT_EQ(seen.at(map_edge, box_bottom), color(style.background));
}

TEST_F(Painting, ShadesTheEdgesBeyondWhichTextGoesOn)
{
    text_control_fixture f(std::string(100, '\n') + std::string(200, 'x'),
                           "{'word_wrap': false, 'highlight_line': false}");
    const color background(f.view->style().background);
    const auto shaded = [&](double x) { return f.shown.picture().at(int(x), 100) != background; };
    const double left = calc_gutter_width(f.view), right = f.area->get_view_size().x - 1;

    EXPECT_FALSE(shaded(left));
    EXPECT_TRUE(shaded(right));
    f.area->scroll_to({ 1e6, 0 }, false, true);
    EXPECT_TRUE(shaded(calc_gutter_width(f.view)));
    EXPECT_FALSE(shaded(right));
    f.set("{'draw_shadows': false}");
    EXPECT_FALSE(shaded(left));
}

TEST_F(Painting, ShowsTheHintWhileThereIsNoText)
{
    text_control_fixture f("", "{'gutter': false, 'highlight_line': false}");
    const auto ink_width = [&] { return f.shown.picture().ink_bounds(color(f.view->style().background)).width(); };
    f.text->hint_text = L"Open files and folders";
    prime(f);
    EXPECT_GT(ink_width(), 100);
    f.shown.type("a");
    EXPECT_LT(ink_width(), 20);
}

TEST_F(Painting, AKeyRepaintsOnlyItsRow)
{
    minimap_fixture f(sample_code(1) + "int a|b;\n" + sample_code(10), cpp_syntax, { "C++" }, { 900, 560 });
    const SP<paint_spy> text = paint_spy::over(f.text.get()), map = paint_spy::over(f.minimap.get());
    prime(f);

    const auto heights_after = [&](const std::function<void()>& action) {
        text->take_height();
        map->take_height();
        action();
        f.shown.picture();
        return std::pair(text->take_height(), map->take_height());
    };
    const double few_rows = 3 * f.view->lineHeight();
    const double few_and_the_typed_one = few_rows + f.view->lineHeight(); // which is shown early and then again
    using testing::_, testing::AllOf, testing::Gt, testing::Lt, testing::Pair;
    for (int i = 0; i < 3; i++)
        EXPECT_THAT(heights_after([&] { f.shown.type("c"); }),
                    Pair(AllOf(Gt(0), Lt(few_and_the_typed_one)), Lt(few_rows + 16)));
    EXPECT_THAT(heights_after([&] { f.shown.key("left"); }), Pair(Lt(few_rows), 0));
    EXPECT_THAT(heights_after([&] { f.shown.run("insert {'characters': '/*'}"); }), Pair(Gt(2 * few_rows), _));
}

TEST_F(Painting, MarkingOnlyChangesGivesTheWholePicture)
{
    const char* const commands[] = {
        "insert {'characters': 'x'}",
        "insert {'characters': 'Å'}",
        "insert {'characters': '\\n'}",
        "insert {'characters': '/*'}",
        "insert {'characters': '{'}",
        "insert {'characters': '\\t'}",
        "left_delete",
        "undo",
        "toggle_overwrite",
        "toggle_bookmark",
        "single_selection",
        "expand_selection {'to': 'word'}",
        "move {'by': 'characters', 'forward': true}",
        "move {'by': 'lines', 'forward': true}",
        "move {'by': 'lines', 'forward': false, 'extend': true}",
        "move_to {'to': 'eol', 'extend': true}",
        "select_lines {'forward': true}",
    };
    const char* const looks[] = {
        "{'word_wrap': true}",     "{'word_wrap': false}",         "{'draw_centered': true}",
        "{'rulers': [20]}",        "{'fade_fold_buttons': false}", "{'draw_white_space': 'all'}",
        "{'line_padding_top': 0}", "{'line_padding_bottom': -3}",  "{'draw_centered': false}",
    };

    minimap_fixture f(sample_code(12), cpp_syntax, { "C++" }, { 520, 420 });
    const SP<paint_spy> spy = paint_spy::over(f.text.get());
    random_input random(6);
    const auto anywhere = [&] { return point{ double(random.below(400)), double(random.below(400)) }; };
    int partial_frames = 0;
    std::string steps;
    do
    {
        prime(f);
        for (int i = 0; i < 3; i++)
        {
            spy->take_height();
            if (random.one_in(4))
                f.shown.click(anywhere(), px_button_t::left, 1 + int(random.below(2)));
            else if (random.one_in(20))
                f.shown.scroll(anywhere(), { 0, double(random.below(3)) - 1 });
            else if (random.one_in(20))
                f.set(random.pick(looks));
            else
            {
                const char* command = random.pick(commands);
                steps += std::string(command) + '\n';
                f.shown.run(command);
            }
            ASSERT_TRUE(f.shown.finish_animations());
            f.shown.picture();
            partial_frames += spy->take_height() < spy->bounds().height() / 2;
        }
        const screen_picture marked = f.shown.picture(), whole = f.shown.repainted_picture();
        if (marked != whole)
        {
            marked.save("marked");
            whole.save("whole");
            FAIL() << "after\n" << steps;
        }
    } while (random.has_time() || partial_frames < 10);
}

TEST_F(Painting, AnActionThatIsPaintedWhileItIsOpenLeavesNoOldRows)
{
    text_control_fixture f("|\n\n\n\n");
    prime(f);
    f.shown.type("a");
    f.shown->pre_sleep(); // marks the first row
    f.buffer->beginAction("");
    f.buffer->insertCharacters(4, std::wstring(L"b"), true);
    f.shown.picture();
    f.buffer->endAction(false, false);
    const screen_picture marked = f.shown.picture();
    EXPECT_EQ(marked, f.shown.repainted_picture());
}

TEST_F(Painting, WaitsForTheProgressBarWhileADocumentIsRead)
{
    text_control_fixture f("|");
    const SP<paint_spy> spy = paint_spy::over(f.text.get());
    prime(f);
    spy->take_height();

    auto source = std::make_unique<endless_source>();
    endless_source& read = *source;
    f.buffer->associate(std::move(source));
    f.text->mark_changes_dirty();
    ASSERT_TRUE(run_until([&] { return spy->take_height() > 100; }));
    EXPECT_GE(f.buffer->readElapsedSeconds(), 0.49);

    const color fill(f.view->style().selectionStyle.background), background(f.view->style().background);
    ASSERT_TRUE(run_until([&] { return f.buffer->readElapsedSeconds() > 0.5; }));
    const screen_picture loading = f.shown.repainted_picture();
    EXPECT_EQ(loading.at(100, 150), fill);
    EXPECT_THAT(loading.at(300, 150), testing::Not(testing::AnyOf(fill, background)));
    EXPECT_THAT(caret_bounds(f), testing::IsEmpty());

    read.storage->insertCharacters(0, std::wstring(L"done"));
    f.buffer->readFinished(ReadText{ std::move(read.storage) });
    const screen_picture loaded = f.shown.picture();
    EXPECT_EQ(loaded.at(100, 150), background);
    EXPECT_EQ(loaded, f.shown.repainted_picture());
    EXPECT_THAT(caret_bounds(f), testing::SizeIs(1));
}

TEST_F(Painting, ShowsTheOldTextAgainWhenAReloadFails)
{
    text_control_fixture f("old|");
    f.buffer->runFileLoadedCallbacks();
    const screen_picture before = f.shown.picture();

    f.buffer->softAssociate(std::make_unique<endless_source>());
    f.buffer->revert();
    drain_main_queue();
    ASSERT_NE(f.shown.repainted_picture(), before);
    f.buffer->readFailed("Input/output error");
    EXPECT_EQ(f.shown.picture(), before);
}

TEST_F(Painting, SetsTextApartWhileItIsComposed)
{
    text_control_fixture f("|");
    f.shown.type("ab");
    const screen_picture typed = f.shown.picture();
    f.reset("|");
    f.text->insert_marked_text("ab", { 2, 2 }, {});
    ASSERT_EQ(f.marked(), "ab|");
    EXPECT_NE(f.shown.picture(), typed);

    f.text->clear_marked_text();
    f.shown.type("ab");
    EXPECT_EQ(f.shown.picture(), typed);
}

TEST_F(Painting, OnlyCaretsNearSightHaveControls)
{
    std::string lines;
    for (int i = 0; i < 5000; i++)
        lines += "ab|c\n";
    text_control_fixture f(lines);
    EXPECT_THAT(caret_bounds(f).size(), testing::AllOf(testing::Ge(15), testing::Lt(600)));

    f.area->scroll_to({ 0, 2500 * f.view->lineHeight() }, false, true);
    const point top = f.text->position_to_window(2500 * 4 + 2);
    EXPECT_THAT(caret_bounds(f), testing::Contains(rect{ top.x, 0, top.x + 2, f.view->lineHeight() }));

    const auto other = make_sp<control>();
    f.area->add_child(other);
    other->acquire_input_focus();
    EXPECT_THAT(caret_bounds(f), testing::IsEmpty());
}

TEST_F(Painting, ACaretFillsItsRow)
{
    text_control_fixture f("a\n|b", "{'line_padding_top': 3, 'line_padding_bottom': 2}");
    const double x = f.text->position_to_window(2).x, height = f.view->lineHeight();
    EXPECT_THAT(caret_bounds(f), testing::ElementsAre(rect{ x, height, x + 2, 2 * height }));
}

TEST_F(Painting, AnOverwritingCaretUnderlinesItsCharacter)
{
    text_control_fixture f;
    f.text->toggle_overwrite();
    for (const auto& [marked, position] : { std::pair("a|bc", 1), { "a«bc»d", 2 }, { "a»bc«d", 1 }, { "ab|", 2 } })
    {
        f.reset(marked);
        const point from = { f.text->position_to_window(position).x, f.view->lineHeight() - 1 };
        const double width = f.text->position_to_window(1).x - f.text->position_to_window(0).x;
        EXPECT_THAT(caret_bounds(f), testing::ElementsAre(rect{ from.x, from.y, from.x + width + 1, from.y + 2 }))
            << marked;
    }
}

TEST_F(Painting, ABlinkingCaretRepaintsOnlyItself)
{
    text_control_fixture f("ab|c", "{'caret_style': 'blink', 'caret_blink_interval': 0.1}");
    const SP<paint_spy> spy = paint_spy::over(f.text.get());
    prime(f);
    spy->areas.clear();
    ASSERT_TRUE(run_until([&] { return spy->areas.size() >= 3; }));
    EXPECT_THAT(spy->areas, testing::Each(caret_bounds(f).at(0)));

    f.set("{'caret_style': 'solid'}");
    EXPECT_TRUE(f.shown.finish_animations());
}

TEST(CaretBlink, FollowsItsStyle)
{
    using enum CaretStyle;
    const struct
    {
        CaretStyle style;
        double period, elapsed;
        int alpha;
    } cases[] = {
        { Blink, 1, 0.49, 255 }, { Blink, 1, 0.5, 0 },     { Blink, 1, 1.1, 255 },  { Blink, 0, 0.7, 255 },
        { Solid, 1, 0.7, 255 },  { Smooth, 1, 0.24, 255 }, { Smooth, 1, 0.75, 0 },  { Smooth, 1, 0.29, 240 },
        { Smooth, 1, 0.5, 32 },  { Phase, 1, 0.5, 160 },   { Phase, 1, 1.25, 255 },
    };
    for (const auto& c : cases)
        EXPECT_EQ((caret_blink{ c.style, c.period, 10 }.calculate_alpha(10 + c.elapsed)), c.alpha)
            << int(c.style) << " at " << c.elapsed;
}

} // namespace
