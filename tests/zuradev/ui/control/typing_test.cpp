#include "tests/support/text_control_fixture.h"

namespace
{

class Typing : public desktop_test
{};

TEST_F(Typing, ReplacesEverySelectionInOneUndoStep)
{
    text_control_fixture f("a| «bc»");
    f.shown.type("é");
    EXPECT_EQ(f.marked(), "aé| é|");
    EXPECT_EQ(f.buffer->lastCommand().command, "insert {\"characters\": \"é\"}");
    f.buffer->undo();
    EXPECT_EQ(f.marked(), "a| «bc»");

    f.text->toggle_overwrite();
    f.shown.type("x");
    EXPECT_EQ(f.marked(), "ax|x|");
    EXPECT_THAT(f.buffer->lastCommand().command, testing::StartsWith("overwrite "));
}

TEST_F(Typing, IsRefusedWhereItWouldDoHarm)
{
    text_control_fixture f("«a»");
    const auto takes = [&](uint32_t code_point) {
        const px_event_t event = { .type = px_event_type::character, .character = { code_point } };
        return f.text->handle_event(&event);
    };
    const auto expect_no_input = [&] {
        EXPECT_FALSE(takes('x'));
        EXPECT_FALSE(f.text->begin_prediction());
        f.text->insert_marked_text("x", { 1, 1 }, {});
        EXPECT_FALSE(f.text->has_marked_range());
    };
    for (const uint32_t no_text : { 0x0, 0xA, 0x1B, 0xD800, 0x110000 })
        EXPECT_FALSE(takes(no_text)) << no_text;

    f.buffer->setReadOnly(true);
    expect_no_input();
    f.buffer->setReadOnly(false);
    f.set("{'command_mode': true}");
    expect_no_input();
    EXPECT_EQ(f.marked(), "«a»");

    f.set("{'command_mode': false}");
    EXPECT_TRUE(takes('\t'));
}

TEST_F(Typing, ShowsTheStartOfAKeySequenceAndTakesItBack)
{
    text_control_fixture f("|");
    f.shown.bind_keys("[{'keys': ['j', 'k'], 'command': 'nothing'}]");
    f.shown.type("aj");
    EXPECT_EQ(f.marked(), "aj|");
    f.shown.type("k");
    EXPECT_EQ(f.marked(), "a|");
    f.shown.type("jx");
    EXPECT_EQ(f.marked(), "ajx|");
    EXPECT_FALSE(f.buffer->isPredicting());
}

class Composing : public desktop_test
{};

TEST_F(Composing, MarksTextAtEveryCaretUntilItIsCommitted)
{
    text_control_fixture f("a| »bc«");
    px_input_client& client = *f.text->get_input_client();
    EXPECT_EQ(client.marked_range(), px_range_t{});
    EXPECT_EQ(client.selected_range(), (px_range_t{ 2, 4 }));

    client.insert_marked_text("k", { 1, 1 }, {});
    EXPECT_EQ(f.marked(), "ak| k|");
    client.insert_marked_text("かな", { 1, 1 }, {});
    EXPECT_EQ(f.marked(), "aか|な か|な");
    client.insert_marked_text("仮名", { 0, 99 }, {});
    EXPECT_EQ(f.marked(), "a«仮名» «仮名»");
    EXPECT_EQ(client.marked_range(), (px_range_t{ 4, 6 }));

    client.clear_marked_text();
    f.shown.type("名");
    EXPECT_EQ(f.marked(), "a名| 名|");
    EXPECT_FALSE(client.has_marked_range());
}

TEST_F(Composing, EndsWithTheEmptyTextOrWithTheFocus)
{
    text_control_fixture f("«a»");
    f.text->insert_marked_text("", { 0, 0 }, {});
    f.text->clear_marked_text();
    EXPECT_EQ(f.marked(), "«a»");
    EXPECT_FALSE(f.buffer->canSoftUndo());

    const std::function<void()> endings[] = { [&] {
                                                 f.text->insert_marked_text("", { 0, 0 }, {});
                                             },
                                              [&] { f.text->release_input_focus(); } };
    for (const auto& end : endings)
    {
        f.reset("a|b");
        f.text->insert_marked_text("xy", { 1, 1 }, {});
        end();
        EXPECT_EQ(f.marked(), "a|b");
        EXPECT_FALSE(f.text->has_marked_range());
    }
}

TEST_F(Composing, ReadsAndReplacesTheSurroundingText)
{
    text_control_fixture f("one\ntwé|", "{'font_face': '#Null', 'gutter': false, 'margin': 7, 'line_padding_top': 0, "
                                        "'line_padding_bottom': 0}");
    EXPECT_EQ(f.text->get_substring({ 5, 99 }), "wé");
    EXPECT_EQ(f.text->bounds_for_range({ 5, 7 }), (rect{ 17, 20, 17, 20 }));
    EXPECT_EQ(f.text->character_index_for_point({ 18, 15 }), 5);
    f.text->insert_text("x", { 5, 99 });
    EXPECT_EQ(f.marked(), "one\ntx|");
}

} // namespace
