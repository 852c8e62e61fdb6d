#include "application/panel/output_panel.h"
#include "application/window/panel_host.h"
#include "tests/application/window/window_test.h"
#include "ui/control/context_match.h"
#include "ui/control/function_command.h"

namespace
{

class Panels : public desktop_test
{};

class field final : public control
{
public:
    bool want_input_focus() override { return true; }
};

// Writes down what it is told. It wants to be 40 high, and at least 20.
class recording_panel final : public dialog_panel_control
{
public:
    recording_panel(std::string name, lines* calls, int num_fields) : name(std::move(name)), calls(calls)
    {
        const auto box = make_sp<control>();
        add_child(box);
        while (num_fields-- > 0)
            box->add_child(fields.emplace_back(make_sp<field>()));
    }

    void show(sheet*, const value&) override
    {
        note("show");
        fields.front()->acquire_input_focus();
    }
    bool show_again(const value&) override { return note("show_again"); }
    void sheet_changed(sheet* shown) override { note("sheet " + shown->get_name()); }
    void cancel() override { note("cancel"); }
    void hide() override { note("hide"); }
    control_size calculate_size() override { return { .min = { 0, 20 }, .preferred = { 0, 40 } }; }

    std::vector<SP<control>> fields;

private:
    bool note(const std::string& call)
    {
        calls->push_back(name + ' ' + call);
        return false;
    }

    const std::string name;
    lines* const calls;
};

struct panel_fixture : editor_fixture
{
    panel_fixture()
    {
        editor->panels().add("one", one);
        editor->panels().add("three", three);
        open_tabs(*this, { "a", "b" });
    }

    lines calls;
    const SP<recording_panel> one = make_sp<recording_panel>("one", &calls, 1);
    const SP<recording_panel> three = make_sp<recording_panel>("three", &calls, 3);
};

} // namespace

TEST_F(Panels, AreShownOneAtATime)
{
    panel_fixture f;
    const struct
    {
        const char* command;
        lines calls;
        bool text_has_focus;
    } steps[] = {
        { "hide_panel", {}, true },
        { "show_panel {'panel': 'unknown'}", {}, true },
        { "show_panel {'panel': 'one', 'toggle': true}", { "one show" }, false },
        { "show_panel {'panel': 'one'}", { "one show_again" }, false },
        { "select_by_index {'index': 0}", { "one sheet a" }, true },
        { "show_panel {'panel': 'one', 'toggle': true}", { "one show" }, false },
        { "show_panel {'panel': 'one', 'toggle': true}", { "one hide" }, true },
        { "show_panel {'panel': 'one'}", { "one show" }, false },
        { "show_panel {'panel': 'three'}", { "one hide", "three show" }, false },
        { "hide_panel {'cancel': true}", { "three cancel", "three hide" }, true },
        { "show_panel {'panel': 'one'}", { "one show" }, false },
        { "show_panel {'panel': 'output.build'}", { "one hide" }, true },
    };
    f.editor->get_output_panel("build");
    for (const auto& step : steps)
    {
        f.shown.run(step.command);
        EXPECT_EQ(std::exchange(f.calls, {}), step.calls) << step.command;
        EXPECT_EQ(f.editor->get_selected_sheet(true)->get_view_control()->has_input_focus(), step.text_has_focus)
            << step.command;
    }
}

TEST_F(Panels, AnswerKeyBindings)
{
    using enum context_operator;
    const struct
    {
        context_match condition;
        bool hidden, shown;
    } cases[] = {
        { { "panel_visible" }, false, true },
        { { "panel_has_focus", not_equal }, true, false },
        { { "panel", equal, "one" }, false, true },
        { { "panel", not_equal, "three" }, true, true },
        { { "panel", equal, "unknown" }, true, false },
        { { "panel", not_equal, 1 }, false, false },
        { { "panel", regex_match, "one" }, false, false },
    };
    panel_fixture f;
    for (const auto& c : cases)
    {
        EXPECT_EQ(f.editor->query_context(&c.condition), c.hidden) << c.condition.key << ' ' << c.condition.operand;
        f.editor->show_panel("one", {});
        EXPECT_EQ(f.editor->query_context(&c.condition), c.shown) << c.condition.key << ' ' << c.condition.operand;
        f.shown.key("escape");
    }
}

TEST_F(Panels, TabWalksThroughTheFields)
{
    panel_fixture f;
    f.editor->show_panel("three", {});
    for (const auto& [key, focused] : { std::pair("shift+tab", 2), { "tab", 0 }, { "tab", 1 } })
    {
        f.shown.key(key);
        EXPECT_TRUE(f.three->fields[focused]->has_input_focus()) << key;
    }
    const px_event_t tab = { .type = px_event_type::key, .key = { true, px_key_tab } };
    EXPECT_FALSE(f.one->pre_handle_event(&tab));
}

TEST_F(Panels, LeaveTheDocumentItsCommandsButNotTheKeys)
{
    panel_fixture f;
    int application_runs = 0;
    add_command(&f.application_commands, "exit", [&](const value&) { application_runs++; });
    add_command(&f.application_commands, "new_file", [&](const value&) { application_runs++; });
    f.shown.type("x");
    f.editor->show_panel("one", {});

    f.shown.type("y");
    for (const char* command : { "save", "exit", "new_file" })
        f.shown.run(command);
    EXPECT_EQ(f.files.read("b"), "x");
    EXPECT_EQ(f.tabs(), "a b [untitled]");
    EXPECT_EQ(application_runs, 1);
}

TEST_F(Panels, KeepTheHeightThatTheUserDragsThemTo)
{
    panel_fixture f;
    const auto shown_height = [&](const char* name) {
        f.editor->show_panel(name, {});
        f.editor->update_layout();
        return f.editor->lookup_panel(name)->bounds().height();
    };
    EXPECT_EQ(shown_height("one"), 40);
    const rect first = f.one->bounds();
    f.shown.click({ 300, first.y1 });
    EXPECT_EQ(f.one->height, 0);
    f.shown.drag({ 300, first.y1 }, { 300, first.y1 - 60 });
    EXPECT_EQ(shown_height("three"), 40);
    EXPECT_EQ(shown_height("one"), 100);
    f.shown.click({ 300, f.one->bounds().y1 }, px_button_t::left, 2);
    EXPECT_EQ(shown_height("one"), 40);
    EXPECT_EQ(f.one->height, 0) << "it does not follow the font again";

    f.editor->read_session(parsed("{'one': {'height': 9000}, 'three': {'height': 'tall'}}").as_map());
    EXPECT_EQ(shown_height("one"), std::floor(first.y2 * 0.8));
    EXPECT_EQ(shown_height("three"), 40);
}

TEST_F(Panels, DoNotCoverTheCaret)
{
    panel_fixture f;
    std::string text;
    for (int line = 0; line < 100; line++)
        text += "line\n";
    const SP<text_sheet> tab = f.open("long", text);
    zuradev_text_control& control = *tab->get_text_control();
    f.shown.paint();
    const auto height_left = [&] { return control.clipped_window_space_bounds().y2; };
    const auto show_panel_with_caret_at = [&](double y) {
        f.editor->hide_panel();
        f.shown.paint();
        tab->get_view()->setTranslation({ 0, 200 }, false);
        f.shown.paint();
        f.shown.click({ 100, y });
        f.editor->show_panel("one", {});
        f.shown.paint();
        EXPECT_TRUE(f.shown.finish_animations());
        const int64_t caret = tab->get_view()->selectionSet().front().b;
        return control.position_to_window(caret).y + tab->get_view()->lineHeight();
    };
    const double bottom = height_left();
    const double last_line = show_panel_with_caret_at(bottom - 10);
    EXPECT_LE(last_line, height_left());
    EXPECT_GT(last_line, height_left() - tab->get_view()->lineHeight()) << "it has moved too far";

    show_panel_with_caret_at(bottom / 2);
    EXPECT_EQ(tab->get_view()->translation().y, 200);
}

TEST_F(Panels, AnOutputPanelFindsItsHeightHoweverLateItIsMade)
{
    editor_fixture f;
    f.editor->read_session(parsed("{'output.made': {'height': 70}, 'output.never': {'height': 80}}").as_map());
    output_panel* made = f.editor->get_output_panel("made");
    EXPECT_EQ(made->height, 70);
    EXPECT_EQ(f.editor->get_output_panel("made"), made);

    made->height = 75;
    value_map written;
    f.editor->write_session(&written, edit_window::window_only);
    EXPECT_EQ(written["output.made"], parsed("{'height': 75.0}"));
    EXPECT_EQ(written["output.never"], parsed("{'height': 80}"));
}
