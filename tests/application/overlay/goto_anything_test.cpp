#include "application/pane/grid_layout.h"
#include "application/window/goto_files.h"
#include "application/window/panel_host.h"
#include "application/window/window_folders.h"
#include "application/window/window_overlays.h"
#include "px/dialogs.h"
#include "tests/application/overlay/overlay_fixture.h"
#include "tests/support/value_literal.h"

using testing::ElementsAre;

namespace
{

class GotoAnything : public desktop_test
{};

std::string order_of_use(const editor_fixture& f)
{
    std::string names;
    for (const sheet* tab : f.editor->sheets().get_sheets_in_group_by_mru(0))
        names += tab->get_name();
    return names;
}

TEST_F(GotoAnything, PreviewsTabsWithoutCountingThemAsUsed)
{
    overlay_fixture f;
    for (const char* name : { "c", "b", "a" })
        f.open(name);

    f.shown.key("ctrl+p");
    EXPECT_THAT(f.rows(), ElementsAre("[b]", "c", "a"));
    EXPECT_EQ(f.tabs(), "c b [a]");
    f.shown.key("down");
    EXPECT_EQ(f.tabs(), "[c] b a");
    f.shown.picture().save("goto_anything");
    f.keys({ "ctrl+p", "escape" }); // shown a second time, it still ends once
    EXPECT_EQ(f.tabs(), "c b [a]");
    EXPECT_EQ(order_of_use(f), "abc");

    f.keys({ "ctrl+p", "enter" });
    EXPECT_EQ(f.tabs(), "c [b] a");
    EXPECT_EQ(order_of_use(f), "bac");
    EXPECT_TRUE(f.text_has_focus());

    // A click beside it keeps what it shows.
    f.keys({ "ctrl+p", "down" });
    f.shown.click({ 400, 450 });
    ASSERT_TRUE(run_until([&] { return !f.overlay(); }));
    EXPECT_EQ(order_of_use(f), "cba");

    // So does another way to a file, which takes the keys.
    f.shown.key("ctrl+p");
    f.shown.run("new_file");
    ASSERT_TRUE(run_until([&] { return !f.overlay(); }));
    EXPECT_EQ(f.tabs(), "c [untitled] b a");
    EXPECT_TRUE(f.text_has_focus());
}

TEST_F(GotoAnything, StaysWhileOneTypesOverFilesThatWereNeverOpened)
{
    overlay_fixture f;
    for (const char* name : { "p/a", "p/ab", "p/abc", "p/x", "p/xy", "p/xyz" })
        f.files.write(name, "text");
    f.editor->folders().add_folder(f.files / "p", true);
    f.open("main", "text");

    const auto type_and_choose = [&](const std::string& query, bool slowly) {
        f.shown.key("ctrl+p");
        for (const char letter : query)
        {
            f.shown.type({ letter });
            if (slowly)
                finish_reading(*f.editor);
        }
        finish_reading(*f.editor);
        ASSERT_THAT(f.rows(), ElementsAre("[" + query + "]"));
        EXPECT_EQ(f.tabs(), "main [(" + query + ")]");
        f.shown.key("enter");
        EXPECT_EQ(f.tabs(), "main [" + query + "]");
        EXPECT_TRUE(f.text_has_focus());
        f.editor->close_file();
    };
    type_and_choose("abc", true);
    type_and_choose("xyz", false);
}

TEST_F(GotoAnything, PassesUnsavedFilesOfAnotherColumnWithoutOpeningThem)
{
    overlay_fixture f;
    for (const char* name : { "p/a", "p/b", "p/c" })
    {
        f.open(name, "text");
        f.shown.type("typed ");
    }
    f.editor->folders().add_folder(f.files / "p", true);
    f.shown.run("set_layout {'cols': [0.0, 0.5, 1.0], 'rows': [0.0, 1.0], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}");
    f.editor->focus_group(1);
    ASSERT_TRUE(run_until([&] { return f.editor->folders().list()->row_for_file(f.files / "p/c") >= 0; }));

    f.keys({ "ctrl+p", "down" });
    // As a plugin does that finds out how the text is indented.
    f.editor->get_selected_sheet(true)->get_view()->notifySettingsChanged();
    f.shown.key("down");
    EXPECT_EQ(f.tabs(), "a* b* [c*] | [(c*)]");
    f.shown.key("escape");
    EXPECT_EQ(f.tabs(), "a* b* [c*] | ");

    f.keys({ "ctrl+p", "down" });
    f.editor->focus_group(1);
    f.shown.type("more ");
    EXPECT_EQ(f.tabs(), "a* b* [c*] | [b*]");
}

TEST_F(GotoAnything, LeavesTheKeysToAPanelUnlessAFileIsChosen)
{
    overlay_fixture f;
    for (const char* name : { "b", "a" })
        f.open(name, "text");
    f.shown.run("show_panel {'panel': 'find'}");
    const control* const panel = f.editor->panels().current_panel();
    for (const char* list : { "ctrl+p", "ctrl+g", "ctrl+shift+p" })
    {
        f.keys({ list, "down", "escape" });
        EXPECT_TRUE(panel->has_input_focus()) << list;
        EXPECT_EQ(f.tabs(), "b [a]");
    }
    f.keys({ "ctrl+p", "enter" });
    EXPECT_EQ(f.tabs(), "[b] a");
    EXPECT_TRUE(f.text_has_focus());
}

TEST_F(GotoAnything, StaysBehindAMessageUnlessThatOpensAFile)
{
    overlay_fixture f;
    for (const char* name : { "bb", "a" })
        f.open(name);
    f.shown.key("ctrl+p");
    f.shown.type("bb");
    f.dialogs.meanwhile = [&] {
        const control_window message(make_sp<control>());
        drain_main_queue();
    };
    px_show_message(f.editor->get_px_window(), "Done");
    EXPECT_TRUE(run_until([&] { return f.overlay() && f.overlay()->has_input_focus(); }));
    EXPECT_THAT(f.rows(), ElementsAre("[bb]"));

    f.dialogs.meanwhile = [&] {
        const control_window message(make_sp<control>());
        drain_main_queue();
        f.editor->new_file("");
    };
    px_show_message(f.editor->get_px_window(), "Made a file");
    EXPECT_TRUE(run_until([&] { return !f.overlay(); }));
}

TEST_F(GotoAnything, GoesToPlacesInTheDocument)
{
    const std::string start = "int alpha() { return beta|; }\nint beta() { return alpha() + alphabet; }\n// end";
    struct
    {
        const char* typed;
        const char* marked; // null: nothing is found
    } cases[] = {
        { ":2", "int alpha() { return beta; }\n|int beta() { return alpha() + alphabet; }\n// end" },
        { ":0", "|int alpha() { return beta; }\nint beta() { return alpha() + alphabet; }\n// end" },
        { ":99999999999", "int alpha() { return beta; }\nint beta() { return alpha() + alphabet; }\n|// end" },
        { ":", nullptr },
        { ":2x", nullptr },
        { "@be", "int alpha() { return beta; }\nint «beta»() { return alpha() + alphabet; }\n// end" },
        { "@bez", nullptr },
        { "#alpha", "int alpha() { return beta; }\nint beta() { return «alpha»() + alphabet; }\n// end" },
        { "#end", "int alpha() { return beta; }\nint beta() { return alpha() + alphabet; }\n// «end»" },
    };

    overlay_fixture f({ "C++" });
    std::string text = start;
    std::erase(text, '|');
    const SP<text_sheet> document = f.open("a.c", text);
    document->set_row_col(0, int(start.find('|')));

    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.typed);
        f.shown.key("ctrl+p");
        f.shown.type(c.typed);
        EXPECT_EQ(f.marked(), c.marked ? c.marked : start);
        f.shown.key("escape");
        EXPECT_EQ(f.marked(), start);
        if (!c.marked)
            continue;

        f.shown.key("ctrl+p");
        f.shown.type(c.typed);
        f.shown.key("enter");
        EXPECT_EQ(f.marked(), c.marked);
        EXPECT_TRUE(f.text_has_focus());
        document->get_buffer().softUndo();
        ASSERT_EQ(f.marked(), start);
    }
}

TEST_F(GotoAnything, FindsTheWordsBesideTheCaret)
{
    const struct
    {
        const char* before;
        const char* after;
    } cases[] = {
        { "a omega\n|", "a «omega»\n" },
        { "|omega", "«omega»" },
        { "a om|ega b", "a «omega» b" },
        { "(|) omega", "() «omega»" },
    };
    overlay_fixture f;
    for (int number = 0; const auto& c : cases)
    {
        std::string text = c.before;
        const size_t caret = text.find('|');
        const SP<text_sheet> tab = f.open(std::to_string(number++), text.erase(caret, 1));
        tab->get_view()->mutableSelectionSet() = SelectionSet({ int64_t(caret), int64_t(caret) });
        f.shown.key("ctrl+;");
        f.shown.type("omega");
        f.shown.key("enter");
        EXPECT_EQ(f.marked(), c.after) << c.before;
    }
}

TEST_F(GotoAnything, EscapeAndAnotherListBringBackTheScrollPosition)
{
    overlay_fixture f;
    const SP<TextBufferView> view = f.open("long", std::string(500, '\n'))->get_view();
    view->setTranslationY(300, false);

    for (const char* way_back : { "escape", "ctrl+shift+o", "ctrl+p" })
    {
        f.shown.key("ctrl+g");
        f.shown.type("400");
        EXPECT_THAT(f.rows(), ElementsAre("[Line 400]"));
        EXPECT_GT(view->translation().y, 1000);
        f.shown.key(way_back);
        EXPECT_EQ(view->translation().y, 300) << way_back;
    }
    EXPECT_THAT(f.rows(), ElementsAre("[long]"));
}

TEST_F(GotoAnything, OpensAFoldForGoodOnlyWhereItEnds)
{
    overlay_fixture f;
    const SP<TextBufferView> view = f.open("long", std::string(500, '\n'))->get_view();
    const SelectionRegion around_4 = { 2, 5 }, around_40 = { 30, 45 };
    view->fold({ around_4, around_40 });
    const SelectionSet folds = view->foldedRegions();

    f.shown.key("ctrl+g");
    for (const char* digit : { "4", "0", "0" })
    {
        f.shown.type(digit);
        EXPECT_EQ(view->isFolded(around_4), f.rows()[0] != "[Line 4]");
        EXPECT_EQ(view->isFolded(around_40), f.rows()[0] != "[Line 40]");
    }
    f.shown.key("backspace");
    f.shown.key("escape");
    EXPECT_EQ(view->foldedRegions(), folds);

    f.shown.key("ctrl+g");
    f.shown.type("40");
    f.shown.key("enter");
    EXPECT_EQ(view->foldedRegions(), SelectionSet(around_4));
}

TEST_F(GotoAnything, WaitsForADocumentThatIsBeingRead)
{
    overlay_fixture f({ "C++" });
    const auto begin_reading = [&](const char* name) {
        f.editor->open_file(f.files.write(name, "int one() {}\nint two() {}"), FileEncoding::Undefined, -1, 0);
    };

    begin_reading("a.c");
    f.shown.key("ctrl+shift+o");
    finish_reading(*f.editor);
    EXPECT_THAT(f.rows(), ElementsAre("[one]", "two"));
    EXPECT_EQ(f.marked(), "|int one() {}\nint two() {}");
    f.shown.key("escape");

    begin_reading("b.c");
    f.shown.key("ctrl+g");
    f.shown.type("2");
    f.shown.key("enter");
    finish_reading(*f.editor);
    EXPECT_EQ(f.marked(), "int one() {}\n|int two() {}");
}

TEST_F(GotoAnything, ListsNoWordsThatAreTooLongToShow)
{
    overlay_fixture f;
    f.open("a", std::string(1'001, 'x') + " xylophone");
    f.shown.key("ctrl+p");
    f.shown.type("#x");
    EXPECT_THAT(f.rows(), ElementsAre("[xylophone]"));
}

TEST_F(GotoAnything, CopesWithWhatIsMissingOrGoes)
{
    overlay_fixture f;
    for (const char* typed : { "x", ":1", "@x", "#x" })
    {
        f.shown.key("ctrl+p");
        f.shown.type(typed);
        f.keys({ "down", "enter", "escape" });
        EXPECT_FALSE(f.overlay()) << typed;
    }

    // Escape does not bring back a tab that has been closed.
    f.open("a");
    f.open("b");
    f.shown.key("ctrl+p");
    f.editor->close_file();
    f.shown.key("escape");
    EXPECT_EQ(f.tabs(), "[a]");

    // The order of use thaws when the overlay's group goes.
    f.shown.run("set_layout {'cols': [0.0, 0.5, 1.0], 'rows': [0.0, 1.0], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}");
    f.editor->focus_group(1);
    f.shown.key("ctrl+p");
    f.editor->set_layout(grid_layout());
    f.open("c");
    EXPECT_EQ(order_of_use(f), "ca");

    // The window closes with it showing.
    f.shown.key("ctrl+g");
}

TEST_F(GotoAnything, ListsEachFileOnceByItsPlaceInTheFolders)
{
    overlay_fixture f;
    f.files.write("project/src/closed.c", "");
    f.open("project/open.c");
    f.open("outside.c");
    f.editor->new_file("");
    const auto folder =
        make_sp<catalogue>(f.services.file_system(), f.files / "project", include_exclude_filter(),
                           include_exclude_filter(), std::vector<parsed_pattern>(), default_file_compare, nullptr, 0);
    ASSERT_TRUE(run_until([&] { return !folder->is_scanning(); }));

    struct
    {
        bool several;
        const char* name;
        std::string prefix;
    } cases[] = { { false, "Named", "" }, { true, "", "project/" }, { true, "Named", "Named/" } };
    for (const auto& c : cases)
    {
        folder_files folders{ .several_folders = c.several };
        folder->root()->for_each_file([&](const catalogue::file* file) { folders.files.emplace_back(file, c.name); });
        memory_arena arena(4096);
        std::vector<goto_anything_file_handler::file_entry> entries;
        list_goto_files(f.editor->sheets().get_sheets_in_group_by_mru(0), folders, &entries, &arena);

        using row = std::tuple<std::string, std::string, bool>;
        std::vector<row> rows;
        for (const auto& entry : entries)
            rows.emplace_back(entry.display.str(), entry.path.str(), bool(entry.open_sheet));
        EXPECT_THAT(rows,
                    ElementsAre(row(f.files / "outside.c", f.files / "outside.c", true),
                                row(c.prefix + "open.c", f.files / "project/open.c", true), row("untitled", "", true),
                                row(c.prefix + "src/closed.c", f.files / "project/src/closed.c", false)));
    }
}

TEST_F(GotoAnything, ItsChoicesComeBackWithTheSession)
{
    overlay_fixture f;
    f.editor->read_session(parsed("{'select_file': {'width': 'wide'}, 'select_in_project': "
                                  "{'width': 500, 'height': 300, 'selected_items': [['b', 'b.c']]}}")
                               .as_map());
    value_map session;
    f.editor->write_session(&session, edit_window::window_only);
    EXPECT_EQ(session["select_file"], parsed("{'width': 500.0, 'height': 300.0, 'selected_items': [['b', 'b.c']]}"));
    EXPECT_EQ(session["command_palette"], parsed("{'width': 0.0, 'height': 0.0, 'selected_items': []}"));
}

} // namespace
