#include "tests/zuradev/ui/commands/command_test.h"
#include "ui/table/filter_label_control.h"
#include "ui/table/table_control.h"
#include "ui/table/table_row.h"
#include "ui/window/window.h"
#include "zuradev/ui/completion/completion_popup.h"
#include "zuradev/ui/text/scope/completion_loader.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

namespace
{

using testing::ElementsAre;
using texts = std::vector<std::string>;

constexpr const char* open_popup = "auto_complete {'disable_auto_insert': true}";
constexpr const char* tab = "insert_best_completion {'default': '\t'}";
constexpr const char* loose_tab = "insert_best_completion {'default': '\t', 'exact': false}";
constexpr const char* down = "move {'by': 'lines', 'forward': true}";

template <class Control>
void collect(control* root, std::vector<Control*>* out)
{
    if (auto* found = dynamic_cast<Control*>(root))
        out->push_back(found);
    for (const SP<control>& child : root->children())
        collect(child.get(), out);
}

// The list of the popup that is showing, or null.
table_control* popup_table()
{
    std::vector<table_control*> tables;
    for (window* open : window::get_windows())
        collect(open->get_root_control(), &tables);
    return tables.empty() ? nullptr : tables.front();
}

// Its rows in view, each with its hint in brackets.
texts rows()
{
    texts shown;
    const table_control* table = popup_table();
    for (int row = 0; table && table->get_row_control(row); ++row)
    {
        std::vector<filter_label_control*> labels;
        collect(table->get_row_control(row), &labels);
        shown.push_back(labels[0]->text.str() + (labels.size() > 1 ? " (" + labels[1]->text.str() + ")" : ""));
    }
    return shown;
}

class AutoComplete : public desktop_test
{
protected:
    static void add_snippets()
    {
        SnippetManager::instance()->attachSnippets({
            { L"1", makeSnippet({ L"loop", L"for (${1:i})", L"1", L"for" }) },
            { L"2", makeSnippet({ L"first", L"one", L"2", L"two" }) },
            { L"3", makeSnippet({ L"", L"another", L"file", L"two" }) },
            { L"4", makeSnippet({ L"arrow", L"→", L"4", L"=>" }) },
            { L"5", makeSnippet({ L"broken", L"${1:", L"5", L"bad" }) },
        });
    }
};

TEST_F(AutoComplete, InsertsAClearWinnerAtOnce)
{
    command_fixture f("", "{'translate_tabs_to_spaces': false}");
    add_snippets();
    f.expect({
        { "alpha al|", { "auto_complete" }, "alpha alpha|" },
        { "alpha al| al|", { "auto_complete" }, "alpha alpha| alpha|" },
        { "alpha al| al|", { "auto_complete", "undo" }, "alpha al| al|" },
        { "alpha al| a|", { "auto_complete" }, "alpha al| a|" },
        { "my-name --my-n|", { "auto_complete" }, "my-name --my-name|" },
        { "alpha al|", { "auto_complete {'api_completions_only': true}" }, "alpha al|" },
        { "for|", { tab }, "for («i»)" },
        { "fo|", { tab }, "fo\t|" },
        { "a =>|", { tab }, "a →|" },
        { "bad|", { tab }, "bad|" },
        { "alpha al|", { tab }, "alpha al\t|" },
        { "alpha al|", { loose_tab }, "alpha alpha|" },
        { "alpha |", { loose_tab, "repeat" }, "alpha \t\t|" },
        { "|", { loose_tab }, "\t|" },
        { "alpha al|", { loose_tab, "replace_completion_with_tab" }, "alpha al\t|" },
        { "abc1 abc2 ab|", { loose_tab }, "abc1 abc2 abc2|" },
        { "abc1 abc2 ab|", { loose_tab, "replace_completion_with_next_completion" }, "abc1 abc2 abc1|" },
        { "abc1 abc2 ab|", { loose_tab, "replace_completion_with_prev_completion" }, "abc1 abc2 abc2|" },
        { "abc1 abc2 ab|",
          { loose_tab, "replace_completion_with_next_completion", "replace_completion_with_next_completion" },
          "abc1 abc2 abc2|" },
        { "alpha zz|", { "auto_complete" }, "alpha zz|" },
    });
    EXPECT_EQ(f.status(), "No available completion");
    EXPECT_FALSE(f.text->auto_complete);
    EXPECT_FALSE(f["replace_completion_with_next_completion"].enabled());

    f.expect({ { "two|", { tab }, "two|" } });
    EXPECT_THAT(rows(), ElementsAre("two (first)", "two (file)"));
    f.run({ "auto_complete_prev", tab });
    EXPECT_EQ(f.marked(), "another|");
}

TEST_F(AutoComplete, ASecondTabKeepsAnExactCompletionAndIsTyped)
{
    command_fixture f("", "{'translate_tabs_to_spaces': false, 'auto_complete_commit_on_tab': true}");
    add_snippets();
    constexpr const char* second_tab = "replace_completion_with_next_completion";
    f.expect({
        { "alpha al|", { open_popup, tab, tab }, "alpha alpha\t|" },
        { "a =>|", { tab, second_tab }, "a →\t|" },
        { "a =>|", { tab, "replace_completion_with_prev_completion" }, "a →|" },
    });
}

TEST_F(AutoComplete, ListsItsSourcesInOrder)
{
    command_fixture f("", "{'auto_complete_commit_on_tab': false}");
    add_snippets();
    g_completion_loader->parse_completions({ parsed("{'completions': ['fob', {'trigger': 'fod', 'contents': 'D'}]}") });
    scripted_handler& plugin = scripted_handler::install(f.text.get());
    const auto listed = [&](std::vector<completion_record> answer, unsigned inhibit) {
        plugin.completions = std::move(answer);
        plugin.inhibit = inhibit;
        f.text->hide_auto_complete_window();
        f.reset("fob fox fo|");
        f[open_popup].run();
        return rows();
    };

    EXPECT_THAT(listed({ { "foe\thint" } }, 0), ElementsAre("for (loop)", "foe (hint)", "fob", "fod", "fox"));
    EXPECT_THAT(listed({ { "foe", "shown" } }, INHIBIT_WORD_COMPLETIONS),
                ElementsAre("for (loop)", "shown", "fob", "fod"));
    EXPECT_THAT(listed({}, INHIBIT_EXPLICIT_COMPLETIONS), ElementsAre("for (loop)", "fox", "fob"));
    EXPECT_THAT(listed({ { "$foo" } }, 0), ElementsAre("for (loop)", "$foo"));
}

TEST_F(AutoComplete, InsertsATriggerWithoutContentsAsItStands)
{
    command_fixture f;
    g_completion_loader->parse_completions({ parsed("{'completions': ['$name']}") });
    f.expect({ { "$na|", { "auto_complete" }, "$name|" }, { "na|", { "auto_complete" }, "$name|" } });

    scripted_handler::install(f.text.get()).completions = { { "$foo\thint" }, { "call", "", "call(${1:x})" } };
    f.expect({ { "$fo|", { "auto_complete" }, "$foo|" }, { "ca| ca|", { "auto_complete" }, "call(«x») call(«x»)" } });
}

TEST_F(AutoComplete, FollowsTypingAndRemembersTheChoice)
{
    command_fixture f(
        "abcd1 abcd2 abxy\n|\nlast",
        "{'auto_complete': true, 'auto_complete_selector': 'text', 'auto_complete_commit_on_tab': false}");
    f.shown.type("ab");
    ASSERT_TRUE(run_until([&] { return bool(f.text->auto_complete); }));
    EXPECT_THAT(rows(), testing::UnorderedElementsAre("abcd1", "abcd2", "abxy"));
    f.shown.type("c");
    EXPECT_THAT(rows(), ElementsAre("abcd2", "abcd1"));
    f.shown.key("down");
    f.shown.type("d");
    f.shown.key("enter");
    EXPECT_EQ(f.marked(), "abcd1 abcd2 abxy\nabcd1|\nlast");
    EXPECT_FALSE(popup_table());

    f.expect({ { "abcd1 abcd2 ab|", { open_popup, "commit_completion" }, "abcd1 abcd2 abcd1|" } });

    // Only a popup that was asked for is committed by a separator.
    for (const auto& [request, after] : { std::pair("auto_complete", "xy1 xy2 xy2,|"), { open_popup, "xy1 xy2 x,|" } })
    {
        f.expect({ { "xy1 xy2 x|", { request }, "xy1 xy2 x|" } });
        f.shown.type(",");
        EXPECT_EQ(f.marked(), after);
    }
}

TEST_F(AutoComplete, ClosesWhenItIsOfNoMoreUse)
{
    const std::pair<texts, bool> cases[] = {
        { { "insert {'characters': 'b'}" }, true },
        { { down }, true },
        { { "auto_complete", "auto_complete", "auto_complete_prev" }, true },
        { { down, down }, false },
        { { "insert {'characters': 'z'}" }, false },
        { { "insert {'characters': 'bc1'}" }, false },
        { { "left_delete" }, false },
        { { "move_to {'to': 'bof'}" }, false },
        { { "select_lines {}" }, false },
        { { "hide_auto_complete" }, false },
    };
    command_fixture f;
    for (const auto& [commands, stays] : cases)
    {
        f.text->hide_auto_complete_window();
        f.reset("abc1 abc2 a|\nnext");
        f[open_popup].run();
        ASSERT_TRUE(f.text->auto_complete);
        f.run(commands);
        drain_main_queue();
        EXPECT_EQ(bool(f.text->auto_complete), stays) << testing::PrintToString(commands);
        EXPECT_EQ(bool(f.view->selection()->findAuxSelection("auto_complete")), stays);
    }
}

TEST_F(AutoComplete, SurvivesAPluginThatActsWhileItIsAsked)
{
    command_fixture f;
    scripted_handler& plugin = scripted_handler::install(f.text.get());
    for (const texts& actions : { texts{ "auto_complete" }, { "commit_completion" }, { "select_all", "left_delete" } })
    {
        plugin.when_asked = [&] { f.run(actions); };
        f.reset("abc1 abc2 a|");
        f.run({ open_popup, "commit_completion" });
        EXPECT_THAT(f.marked(), testing::AnyOf("abc1 abc2 abc2|", "abc1 abc2 a|", "|"));
        EXPECT_FALSE(popup_table());
    }
}

TEST_F(AutoComplete, StandsAtTheCaretAndCommitsAClickedRow)
{
    const std::string below(9, '\n');
    command_fixture f("format forward formula\nfo|" + below, "{}", {}, { 500, 300 });
    add_snippets();
    f[open_popup].run();
    table_control* table = popup_table();
    ASSERT_TRUE(table);
    px_window_t* popup = table->get_px_window();
    const point main_corner = px_window_position(f.shown->px_window());
    const point caret = main_corner + f.text->position_to_window(f.view->selectionSet().back().b);
    EXPECT_NEAR(px_window_position(popup).x, caret.x + 4, 1);
    EXPECT_EQ(px_window_position(popup).y, main_corner.y + 2 * f.view->lineHeight()) << "below the second row";

    f.shown.picture().save("completion_popup");

    const double four_rows = px_window_size(popup).y;
    f.shown.type("rm");
    EXPECT_TRUE(run_until([&] { return px_window_size(popup).y == four_rows - 2 * table->get_row_height(); }));

    // The theme's highlight is left out of a row that is too low for it.
    const auto colour_of_row = [&](int index) {
        const rect area = table->get_row_control(index)->window_space_bounds();
        const point p = px_window_position(popup) - main_corner + point{ area.x2 - 30, (area.y1 + area.y2) / 2 };
        return f.shown.picture().at(int(p.x), int(p.y));
    };
    EXPECT_TRUE(run_until([&] { return colour_of_row(0) != colour_of_row(1); }));

    const std::string second = rows().at(1);
    const rect row = table->get_row_control(1)->window_space_bounds();
    const point target = px_window_position(popup) + point{ row.x1 + 20, row.y1 + 5 };
    // Some click twice. The second one is not for the text behind the list.
    xdotool("mousemove " + std::to_string(int(target.x)) + " " + std::to_string(int(target.y)) +
            " click --repeat 2 --delay 100 1");
    EXPECT_TRUE(run_until([&] { return !f.text->auto_complete; }));
    EXPECT_EQ(f.marked(), "format forward formula\n" + second + "|" + below);
}

TEST_F(AutoComplete, KeysForThePopupCountAlsoJustBeforeItOpens)
{
    const struct
    {
        const char *typed, *keys, *after;
    } cases[] = {
        { "ite", "tab", "item items items|" },
        { "ite", "down tab", "item items item|" },
        { "item", "enter", "item items item\n|" },
        { "ite", "home tab", "\t|item items ite" }, // it was for another place
    };
    text_control_fixture f("", "{'auto_complete': true, 'auto_complete_selector': ''}");
    for (const auto& c : cases)
    {
        f.reset("item items |");
        f.shown.type(c.typed);
        std::istringstream keys(c.keys);
        for (std::string key; keys >> key;)
            f.shown.key(key);
        EXPECT_EQ(f.marked(), c.after) << c.typed << ' ' << c.keys;
    }
}

TEST_F(AutoComplete, ShowsThePopupWhereTheUserTypes)
{
    const std::string lines(100, '\n');
    command_fixture f("abc1 abc2 a|" + lines + "a|");
    f.area->smooth_scrolling = true;
    const point bottom = f.view->maximumTranslation();
    f.area->scroll_to(bottom, false, true);
    f[open_popup].run();
    EXPECT_TRUE(f.text->auto_complete);
    EXPECT_EQ(f.view->translation(), bottom);

    // Out of sight there is none, unless it was asked for. That one waits where the scrolling ends.
    f.text->hide_auto_complete_window();
    f.area->scroll_to({}, false, true);
    f[open_popup].run();
    EXPECT_FALSE(f.text->auto_complete);
    f["auto_complete"].run();
    ASSERT_TRUE(f.shown.finish_animations());
    f.shown.paint();
    ASSERT_TRUE(f.text->auto_complete);
    const point caret = px_window_position(f.shown->px_window()) + f.text->position_to_window(f.buffer->size());
    EXPECT_NEAR(px_window_position(popup_table()->get_px_window()).y, caret.y + f.view->lineHeight(), 1);
}

TEST(PopupPlacement, KeepsToTheScreenAndDoesNotJump)
{
    const std::vector<px_screen_t> screens = { { { 0, 0, 1000, 800 } } };
    const struct
    {
        point caret, size, expected;
    } steps[] = {
        { { 100, 100 }, { 300, 200 }, { 104, 110 } },
        { { 900, 700 }, { 300, 200 }, { 700, 500 } }, // above, and at the right edge
        { { 900, 700 }, { 300, 20 }, { 700, 680 } },  // stays above, although it would fit below
        { { 900, 10 }, { 1200, 20 }, { -200, 20 } },
    };
    popup_placement placement;
    for (const auto& [caret, size, expected] : steps)
        EXPECT_EQ(placement.window_position_for_size(size, caret, 10, screens), expected);
}

} // namespace
