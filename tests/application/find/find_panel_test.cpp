#include "tests/application/find/find_fixture.h"
#include "tests/application/overlay/overlay_fixture.h"
#include "zuradev/ui/control/text_entry.h"

#include <gmock/gmock.h>

namespace
{

class FindPanel : public desktop_test
{};

bool status_becomes(const SP<text_sheet>& tab, const wchar_t* text)
{
    return run_until([&] { return tab->get_view()->selectionDescription() == text; });
}

bool is_highlighted(const SP<text_sheet>& tab)
{
    return tab->get_view()->selection()->findAuxSelection("find") != nullptr;
}

TEST_F(FindPanel, CommandsTakeTheirTextFromTheDocument)
{
    const struct
    {
        const char* before;
        const char* keys;
        const char* after;
    } cases[] = {
        { "a|b x ab ab", "ctrl+f3", "ab x «ab» ab" },
        { "a|b x ab ab", "ctrl+shift+f3 shift+f3", "ab x «ab» ab" },
        { "«a.» ab a.", "ctrl+e f3", "a. ab «a.»" },
        { "item a|b ab AB abc a_b ab", "ctrl+shift+l", "item «ab» «ab» AB abc a_b «ab»" },
        { "«a» ab A a", "ctrl+shift+l", "«a» ab A «a»" },
        { "a«b» ab AB abc", "ctrl+shift+l", "a«b» a«b» AB a«b»c" },
        { "a|b abc AB ab abc", "ctrl+d ctrl+d ctrl+d", "«ab» abc AB «ab» abc" },
        { "ab  |  ab", "ctrl+shift+l", "ab  |  ab" },
        { "a|b «c» d|e", "ctrl+d", "«ab» «c» «de»" },
        { "ab ab a|b ab", "ctrl+d ctrl+d ctrl+d", "«ab» ab «ab» «ab»" },
        { "ab a|b", "ctrl+d ctrl+d ctrl+d ctrl+d", "«ab» «ab»" },
        { "ab ab a|b", "ctrl+d ctrl+d ctrl+k ctrl+d", "ab «ab» «ab»" }, // the one added last is not the last
        { "«a»aa", "ctrl+d", "«a»«a»a" },
        { "«ab»c ab abc", "ctrl+d ctrl+d", "«ab»c «ab» «ab»c" }, // from a part of a word
        { "a|b cd", "ctrl+d ctrl+k ctrl+d", "«ab» cd" },
    };
    find_fixture f;
    for (int number = 0; const auto& c : cases)
    {
        f.open_marked(std::to_string(number++), c.before);
        f.keys(c.keys);
        EXPECT_EQ(f.marked(), c.after) << c.before << ": " << c.keys;
    }

    f.open_marked("pattern", "«a.» ab a.");
    f.shown.run("toggle_regex");
    f.shown.run("find_under {'select_text': false}");
    EXPECT_EQ(f.marked(), "a. ab |a.");
    EXPECT_EQ(f.state().find_string.get(), L"a\\.");
}

TEST_F(FindPanel, BeginsWithWhatIsSelectedInOneLine)
{
    const struct
    {
        const char *text, *keys;
        const wchar_t* expected;
    } cases[] = {
        { "«a.b»", "ctrl+f", L"a.b" },     { "«a.b»", "ctrl+h", L"a.b" },     { "«a.b»", "ctrl+shift+f", L"a.b" },
        { "«a\nb»", "ctrl+f", L"before" }, { "«  » a", "ctrl+f", L"before" }, { "a|b", "ctrl+f", L"before" },
    };
    find_fixture f;
    for (int number = 0; const auto& c : cases)
    {
        f.open_marked(std::to_string(number++), c.text);
        f.state().find_string.set(L"before");
        f.keys(c.keys);
        EXPECT_EQ(f.state().find_string.get(), c.expected) << c.text << ": " << c.keys;
        f.keys("escape");
    }

    f.state().regex.set(true);
    f.open_marked("pattern", "«a.b»");
    f.keys("ctrl+f");
    EXPECT_EQ(f.state().find_string.get(), L"a\\.b");
    EXPECT_EQ(f.status(), "");
    f.shown.type(".");
    for (const char* keys : { "enter ctrl+h", "escape ctrl+h", "escape f3 ctrl+f", "alt+enter ctrl+f" })
    {
        f.keys(keys);
        EXPECT_EQ(f.state().find_string.get(), L".") << "the match is not what is looked for: " << keys;
    }
}

TEST_F(FindPanel, LeavesRoomToTypeInAnyWindow)
{
    find_fixture f;
    for (const char* name : { "find", "replace", "find_in_files" })
        for (const double width : { 1100, 640, 400, 200 })
        {
            f.editor->show_panel(name, {});
            dialog_panel_control* const panel = f.editor->lookup_panel(name);
            panel->set_bounds({ 0, 0, width, 120 });
            panel->update_layout();
            EXPECT_GE(find_control<text_line_control>(panel)->clipped_window_space_bounds().width(), 160)
                << name << ' ' << width;
        }
}

TEST_F(FindPanel, AndTheOthersAreAsHighAsTheirFontNeeds)
{
    find_fixture f;
    for (const char* name : { "find", "replace", "find_in_files", "input", "console" })
    {
        f.editor->show_panel(name, {});
        dialog_panel_control* const panel = f.editor->panels().current_panel();
        const auto height_with = [&](int font_size) {
            f.prefer("{'font_size': " + std::to_string(font_size) + "}");
            f.editor->update_layout();
            const control& frame = *find_control<text_line_control>(panel);
            EXPECT_GE(frame.bounds().height(), const_cast<control&>(frame).calculate_size().min.y) << name << font_size;
            return panel->bounds().height();
        };
        const double usual = height_with(13);
        EXPECT_GT(height_with(24), usual) << name;
        EXPECT_EQ(height_with(13), usual) << name;
        EXPECT_EQ(panel->height, 0) << name << " counts as dragged";
    }
}

TEST_F(FindPanel, HidesNoLineOfWhatItSearchesFor)
{
    find_fixture f;
    f.open_marked("a", "«one\ntwo\n»three");
    const auto panel_height = [&] {
        f.shown.paint();
        return f.editor->panels().current_panel()->bounds().height();
    };
    f.keys("ctrl+f ctrl+a backspace");
    const double usual = panel_height();
    const auto& field = *find_control<find_field>(f.editor->panels().current_panel());
    f.keys("escape ctrl+e ctrl+f");
    EXPECT_EQ(panel_height(), usual + 2 * field.view->lineHeight());
    for (const int64_t line_start : { 0, 4, 8 })
        EXPECT_TRUE(field.clipped_window_space_bounds().contains(field.position_to_window(line_start))) << line_start;
    f.save_picture("find_lines");

    f.keys("backspace");
    EXPECT_EQ(panel_height(), usual);
}

TEST_F(FindPanel, FindsHighlightsAndCounts)
{
    find_fixture f;
    const SP<text_sheet> other = f.open("other", "one");
    const SP<text_sheet> tab = f.open("a", "one One ones");
    f.keys("ctrl+f");
    f.shown.type("one");
    ASSERT_TRUE(status_becomes(tab, L"3 matches"));
    f.keys("enter enter");
    EXPECT_EQ(f.marked(), "one «One» ones");
    EXPECT_TRUE(status_becomes(tab, L"2 of 3 matches"));
    EXPECT_TRUE(tab->get_view()->findResult);
    f.keys("alt+c alt+w");
    EXPECT_TRUE(status_becomes(tab, L"1 match"));
    f.keys("alt+w alt+b enter");
    EXPECT_EQ(f.marked(), "«one» One ones");

    // The highlights follow an edit, an undo and the sheet on display.
    tab->focus();
    f.shown.type("x");
    EXPECT_TRUE(status_becomes(tab, L"1 match"));
    f.keys("ctrl+z");
    EXPECT_TRUE(status_becomes(tab, L"1 of 2 matches"));
    f.editor->select_sheet(other.get());
    EXPECT_FALSE(is_highlighted(tab));
    EXPECT_TRUE(status_becomes(other, L"1 match"));

    f.keys("ctrl+f alt+r");
    f.shown.type("(");
    EXPECT_TRUE(run_until([&] { return !is_highlighted(other); }));
    f.keys("enter");
    EXPECT_THAT(f.status(), testing::HasSubstr("in regular expression ("));
    f.keys("up");
    EXPECT_TRUE(status_becomes(other, L"1 match"));
    f.shown.run("find_next {'close_panel': true}");
    EXPECT_FALSE(f.has_panel());
    EXPECT_FALSE(is_highlighted(other));
    EXPECT_FALSE(other->get_view()->findResult);
    EXPECT_TRUE(other->get_view_control()->has_input_focus());

    f.shown.run("show_panel {'panel': 'console'}");
    f.shown.run("find_next {'close_panel': true}");
    EXPECT_TRUE(f.has_panel());
}

TEST_F(FindPanel, HasItsKeysToItself)
{
    find_fixture f;
    const SP<text_sheet> tab = f.open("a", "one");
    f.keys("ctrl+f ctrl+a backspace tab alt+w");
    EXPECT_EQ(f.state().find_string.get(), L"");
    EXPECT_TRUE(f.state().whole_word.get());
    tab->focus();
    f.keys("alt+w");
    f.shown.run("show_panel {'panel': 'console'}");
    f.keys("alt+w");
    EXPECT_TRUE(f.state().whole_word.get());
}

TEST_F(FindPanel, OutlinesTheMatchesOnTheScreen)
{
    find_fixture f;
    const SP<text_sheet> tab = f.open("a", "first\n\nsome needle");
    f.keys("ctrl+f ctrl+a backspace");
    const screen_picture before = f.shown.picture();
    f.shown.type("needle");
    ASSERT_TRUE(status_becomes(tab, L"1 match"));
    const screen_picture after = f.shown.picture();

    const point start = tab->get_text_control()->position_to_window(12);
    const int y = int(start.y + tab->get_view()->lineHeight() / 2);
    int changed = 0;
    for (int x = int(start.x) - 2; x <= int(start.x) + 2; ++x)
        changed += before.at(x, y) != after.at(x, y);
    EXPECT_GT(changed, 0);
}

TEST_F(FindPanel, Replaces)
{
    find_fixture f;
    const SP<text_sheet> tab = f.open_marked("a", "cat «Cat CAT cat» cat");
    f.keys("ctrl+h");
    f.shown.type("cat");
    f.keys("tab alt+l alt+a");
    f.shown.type("dog");
    f.keys("shift+tab tab");
    f.shown.type("mouse"); // in its place
    f.keys("enter enter");
    EXPECT_EQ(f.marked(), "cat Mouse «CAT» cat cat");
    ASSERT_TRUE(status_becomes(tab, L"1 of 2 matches"));
    f.save_picture("replace_panel");
    f.click_button("Replace All");
    EXPECT_EQ(toUtf8(tab->get_buffer().str()), "cat Mouse MOUSE mouse cat");
    EXPECT_FALSE(f.has_panel());

    // Another document has no area, and a caret makes none.
    f.open("b", "cat");
    f.keys("f3");
    EXPECT_EQ(f.marked(), "«cat»");
    f.keys("right");
    f.shown.run("toggle_in_selection");
    EXPECT_FALSE(f.state().in_selection.get());
}

TEST_F(FindPanel, ReplacesOnlyWhatIsSelected)
{
    find_fixture f;
    const SP<text_sheet> tab = f.open_marked("a", "«a a» a «a» a");
    const auto text = [&] { return toUtf8(tab->get_buffer().str()); };
    f.keys("ctrl+h");
    f.shown.type("a");
    f.keys("tab alt+l");
    f.shown.type("aa");

    // The area keeps what was replaced at its edges.
    f.keys("enter enter");
    EXPECT_EQ(text(), "aa a a aa a");
    f.click_button("Replace All");
    EXPECT_EQ(text(), "aaaa aa a aaaa a");
    EXPECT_FALSE(f.state().in_selection.get());

    // Showing a panel takes the area anew, but not from a match.
    tab->get_view()->mutableSelectionSet() = SelectionSet({ 5, 9 });
    f.keys("ctrl+f");
    f.shown.type("a");
    f.keys("alt+l enter");
    EXPECT_EQ(f.marked(), "aaaa «a»a a aaaa a");
    f.keys("ctrl+h");
    f.click_button("Replace All");
    EXPECT_EQ(text(), "aaaa aaaa aa aaaa a");

    f.keys("ctrl+f alt+l");
    tab->focus();
    tab->get_view()->mutableSelectionSet() = SelectionSet({ 0, 0 });
    f.keys("ctrl+f");
    EXPECT_FALSE(f.state().in_selection.get());

    // A word says what to look for, and not where.
    f.open_marked("b", "«b\nc b»\nb");
    f.keys("ctrl+h alt+l");
    f.editor->get_selected_sheet(true)->focus();
    f.editor->get_selected_sheet(true)->get_view()->mutableSelectionSet() = SelectionSet({ 0, 1 });
    f.keys("ctrl+h tab");
    f.shown.type("d");
    f.click_button("Replace All");
    EXPECT_EQ(f.marked(), "d|\nc d\nb");

    // The area outlasts no find panel, also when another kind of panel follows.
    tab->focus();
    tab->get_view()->mutableSelectionSet() = SelectionSet({ 0, 4 });
    f.keys("alt+l ctrl+`");
    EXPECT_FALSE(f.state().in_selection.get());
}

TEST_F(FindPanel, SearchesAsTheUserTypes)
{
    find_fixture f;
    const std::string below = std::string(200, '\n') + "abc";
    const SP<text_sheet> tab = f.open_marked("a", "ab |a ab" + below);
    f.keys("ctrl+i");
    f.shown.type("a");
    EXPECT_EQ(f.marked(), "ab «a» ab" + below);
    f.shown.type("b");
    EXPECT_EQ(f.marked(), "ab a «ab»" + below);
    f.shown.type("x");
    EXPECT_EQ(f.marked(), "ab |a ab" + below);
    f.keys("backspace");
    f.shown.type("c");
    EXPECT_GT(tab->get_view()->translation().y, 0);
    f.keys("escape");
    EXPECT_EQ(f.marked(), "ab |a ab" + below);
    EXPECT_EQ(tab->get_view()->translation().y, 0);

    f.keys("ctrl+i");
    f.shown.type("b");
    f.keys("enter");
    EXPECT_EQ(f.marked(), "ab a a«b»" + below);
    EXPECT_FALSE(f.has_panel());
}

TEST_F(FindPanel, AnswersDuringALongSearch)
{
    find_fixture f;
    // The pattern begins anew at each letter, and each time reads all that follow.
    const int64_t slow = 10'000;
    const wchar_t pattern[] = L"a*b|needle";
    const SelectionRegion start(0, 0), needle(slow, slow + 6);
    const SP<text_sheet> tab = f.open("a", std::string(slow, 'a') + "needle");
    const SelectionSet& selected = tab->get_view()->selectionSet();
    const auto& notices = tab->get_view()->statusEntries;
    f.state().regex.set(true);
    f.state().find_string.set(pattern);
    f.keys("f3");
    EXPECT_EQ(notices.size(), 1u);
    EXPECT_TRUE(run_until([&] { return selected == SelectionSet(needle); }));
    EXPECT_TRUE(notices.empty());

    const std::pair<const char*, std::function<void()>> ends[] = {
        { "another text", [&] { f.state().find_string.set(L"x"); } },
        { "a motion", [&] { f.keys("right"); } },
        { "an edit", [&] { f.shown.type("x"); } },
        { "a tab", [&] { f.state().set_current_view(nullptr, false); } },
    };
    for (const auto& [name, end] : ends)
    {
        tab->get_view()->mutableSelectionSet() = SelectionSet(start);
        f.state().find_string.set(pattern);
        f.keys("f3");
        EXPECT_EQ(notices.size(), 1u) << name;
        end();
        EXPECT_TRUE(notices.empty()) << name;
        EXPECT_EQ(f.status(), "The search has been stopped") << name;
    }
    f.keys("ctrl+z");

    // As the user types, the next letter ends the search for those before. Enter does not.
    tab->get_view()->mutableSelectionSet() = SelectionSet(start);
    f.keys("ctrl+i ctrl+a backspace");
    f.shown.type(toUtf8(pattern));
    f.keys("enter");
    EXPECT_FALSE(f.has_panel());
    EXPECT_TRUE(run_until([&] { return selected == SelectionSet(needle); }));
}

TEST_F(FindPanel, ReplacesBeforeALongSearchForTheNextMatch)
{
    find_fixture f;
    const std::string slow(10'000, 'a');
    const SP<text_sheet> tab = f.open("a", "needle" + slow + "needle");
    tab->get_view()->mutableSelectionSet() = SelectionSet({ 0, 6 });
    f.state().regex.set(true);
    f.state().find_string.set(L"a*b|needle");
    f.state().replace_string.set(L"pin");
    f.keys("ctrl+shift+h");
    EXPECT_EQ(tab->get_buffer().substr({ 0, 4 }), L"pina");
    EXPECT_EQ(tab->get_view()->statusEntries.size(), 1u) << "it goes on while the window answers";
    EXPECT_TRUE(
        run_until([&] { return tab->get_view()->selectionSet() == SelectionSet(SelectionRegion(10'003, 10'009)); }));
    f.keys("ctrl+z");
    EXPECT_EQ(tab->get_view()->selectionSet(), SelectionSet(SelectionRegion(0, 6)));
}

TEST_F(FindPanel, KeysForTheTextWaitForALongSearchUntilEscape)
{
    find_fixture f;
    f.state().regex.set(true);
    f.state().find_string.set(L"a*b|needle");
    f.state().replace_string.set(L"pin");
    const SP<text_sheet> endless = f.open("endless", std::string(100'000, 'a'));
    xdotool("key F3 n o t Escape");
    EXPECT_TRUE(run_until([&] { return !f.state().is_searching(); }));
    EXPECT_FALSE(endless->get_buffer().isDirty());

    const std::string slow(10'000, 'a');
    f.open("slow", slow + "needle");
    xdotool("key ctrl+h ctrl+alt+Return y e s ctrl+s ctrl+w");
    EXPECT_TRUE(run_until([&] { return f.tabs() == "[endless]"; }));
    EXPECT_EQ(f.files.read("slow"), "yes" + slow + "pin");
}

TEST_F(FindPanel, ALongSearchMayHaveItsWindowClosed)
{
    find_fixture f;
    edit_window& other = *f.add_window().editor;
    const SP<text_sheet> slow =
        other.open_file(f.files.write("slow", std::string(10'000, 'a') + "needle"), FileEncoding::Undefined, -1, 0);
    finish_reading(other);
    find_state& state = other.finder().state;
    state.regex.set(true);
    state.find_string.set(L"a*b|needle");
    other.finder().find_helper([&] { state.find_next(); }, false);
    ASSERT_TRUE(state.is_searching());

    slow->get_buffer().addSelectionModifiedCallback(&f, [&] {
        if (f.windows.size() > 1)
            f.windows.pop_back();
    });
    EXPECT_TRUE(run_until([&] { return f.windows.size() == 1; }));
}

TEST_F(FindPanel, LeavesWholeDocumentsOutOfFieldsAndHistories)
{
    find_fixture f;
    const std::string half(20'000, 'x');
    const SP<text_sheet> tab = f.open("a", half + "\n" + half);
    f.state().find_string.set(L"before");
    const SelectionRegion first(0, 20'000);
    for (const char* key : { "ctrl+e", "ctrl+shift+e", "ctrl+f3", "ctrl+d" })
    {
        tab->get_view()->mutableSelectionSet() = SelectionSet(first);
        f.keys(key);
        EXPECT_EQ(f.state().find_string.get(), L"before") << key;
        EXPECT_EQ(f.state().replace_string.get(), L"") << key;
    }
    EXPECT_EQ(tab->get_view()->selectionSet().size(), 2u) << "it is found all the same";
}

TEST_F(FindPanel, ComesBackWithTheSessionAndSharesItsText)
{
    find_fixture f;
    f.open("a", "first second");
    f.keys("ctrl+shift+f alt+c");
    f.shown.type("second");
    f.keys("tab");
    f.shown.type("*.txt");
    f.keys("enter");
    value_map session;
    f.editor->write_session(&session, edit_window::window_only);
    f.editor->finder().set_find_pattern("first");

    editor_fixture::editor_window& second = f.add_window();
    second.editor->read_session(session);
    find_state& restored = second.editor->finder().state;
    EXPECT_TRUE(restored.case_sensitive.get());
    EXPECT_EQ(restored.find_string.get(), L"second");
    value_map again;
    second.editor->write_session(&again, edit_window::window_only);
    EXPECT_EQ(again["find_in_files"].as_map()["location_history"], value(value_array{ "*.txt" }));

    // Without a sheet there is nothing to search.
    second.shown.key("ctrl+f");
    second.shown.key("enter");
    EXPECT_EQ(restored.find_string.get(), L"first");
}

TEST_F(FindPanel, GoesOnFromAWordOfGotoAnything)
{
    find_fixture f;
    f.open("a", "x needle y needle");
    f.shown.run("show_overlay {'overlay': 'goto_anything', 'text': '#need'}");
    f.keys("enter f3");
    EXPECT_EQ(f.marked(), "x needle y «needle»");
}

} // namespace
