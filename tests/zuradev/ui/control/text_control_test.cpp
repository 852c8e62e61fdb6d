#include "px/clipboard.h"
#include "tests/support/text_control_fixture.h"
#include "ui/control/context_match.h"
#include "ui/control/function_command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/editing/scoped_action.h"

namespace
{

std::string events;

class recording_handler : public zuradev_text_control::handler
{
public:
    ~recording_handler() override { events += "deleted "; }

    void create_commands(command_list* commands) override
    {
        add_command(commands, "plugged_in", [](const value&) { events += "command "; });
    }
    void on_modified() override { events += "modified "; }
    void on_selection_modified() override { events += "selection "; }
    void on_load() override { events += "load "; }
    void on_pre_save() override { events += "pre_save "; }
    void on_post_save() override { events += "post_save "; }
    void on_activated() override { events += "activated "; }
    void on_deactivated() override { events += "deactivated "; }
    bool on_query_context(const context_match* condition) override { return condition->key == "plugged_in"; }
    void on_query_completions(const std::string&, const std::vector<int64_t>&, std::vector<completion_record>*,
                              unsigned*) override
    {}
};

class TextControl : public desktop_test
{
protected:
    ~TextControl() override { g_make_text_control_handler = nullptr; }

    static std::string take_events() { return std::exchange(events, ""); }

    static void select(const SP<TextBufferView>& view, const std::string& marked)
    {
        const ScopedAction action("", view->buffer());
        view->mutableSelectionSet() = marked_text::parse(marked).selection;
    }

    static std::string desktop_selection()
    {
        string_buffer text;
        px_copy_from_clipboard(px_clipboard_t::selection, &text);
        return text.str();
    }
};

TEST_F(TextControl, TellsItsHandlerOfEveryEventUntilThatIsRemoved)
{
    g_make_text_control_handler = [](zuradev_text_control*) -> std::unique_ptr<zuradev_text_control::handler> {
        return std::make_unique<recording_handler>();
    };
    text_control_fixture f;
    EXPECT_THAT(take_events(), testing::HasSubstr("activated "));

    begin_reading_files();
    f.buffer->associate(
        std::make_unique<FileBufferSource>(fromUtf8(f.services.write("User/a.txt", "text")), FileEncoding::Undefined));
    ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
    EXPECT_THAT(take_events(), testing::HasSubstr("load "));

    f.shown.type("a");
    f.buffer->save();
    f.shown.run("plugged_in");
    f.text->release_input_focus();
    EXPECT_EQ(take_events(), "modified selection pre_save post_save command deactivated ");
    const context_match plugged_in = { "plugged_in" };
    EXPECT_TRUE(f.text->query_context(&plugged_in));

    f.text->assign_handler(nullptr);
    f.shown.type("b");
    EXPECT_EQ(take_events(), "deleted ");
    EXPECT_FALSE(f.text->query_context(&plugged_in));
}

TEST_F(TextControl, PutsTheSettingsOfASyntaxOverThePreferences)
{
    text_control_fixture f;
    f.services.write("User/Preferences.corvane-settings", "{\"a\": 1, \"b\": 1}");
    f.services.write("User/One.corvane-settings", "{\"b\": 2}");
    const SP<settings> layer = f.view->options();

    f.text->assign_syntax(layer, "Packages/Numbers/One.tmLanguage");
    EXPECT_EQ(view_setting<int>(f.view, "a"), 1);
    EXPECT_EQ(view_setting<int>(f.view, "b"), 2);
    EXPECT_TRUE(f.text->has_syntax(layer, "Packages/Numbers/One.tmLanguage"));

    f.text->assign_syntax(layer, "Packages/Numbers/Two.tmLanguage");
    EXPECT_EQ(view_setting<int>(f.view, "b"), 1);
    EXPECT_EQ(view_setting<std::string>(f.view, "syntax"), "Packages/Numbers/Two.tmLanguage");
    EXPECT_FALSE(f.text->has_syntax(layer, "Packages/Numbers/One.tmLanguage"));
}

TEST_F(TextControl, MayEndBeforeItsViewAndItsDocument)
{
    text_control_fixture f("|one\ntwo");
    SP<zuradev_text_control> clone = make_sp<zuradev_text_control>(f.buffer, text_control_init_data{});
    clone->assign_handler(std::make_unique<recording_handler>());
    const SP<TextBufferView> view = clone->view;
    view->options(f.view->options());
    clone.reset();

    EXPECT_EQ(view->control, nullptr);
    f.shown.type("a");
    f.set("{'margin': 9}");
    view->fold({ 0, 2 });
    view->setTranslation({ 0, 5 }, false);
    view->selection()->notifyAuxDataModified();
    EXPECT_EQ(f.marked(), "a|one\ntwo");
    EXPECT_EQ(take_events(), "deleted ");
}

TEST_F(TextControl, OffersTheLastSelectedTextToTheDesktop)
{
    text_control_fixture f("«one» two «three»", "{'clear_selection': false}");
    EXPECT_EQ(desktop_selection(), "one\nthree");
    select(f.view, "|");
    f.shown.type("x");
    f.buffer->undo();
    EXPECT_EQ(desktop_selection(), "one\nthree");

    for (const auto& [clear, left] : { std::pair("false", "«one» two three"), std::pair("true", "one| two three") })
    {
        f.set(std::string("{'clear_selection': ") + clear + "}");
        select(f.view, "|");
        select(f.view, "«one»");
        px_copy_to_clipboard(px_clipboard_t::selection, "other");
        drain_main_queue();
        EXPECT_EQ(f.marked(), left);
    }
}

TEST_F(TextControl, SharesTheDesktopsSelectionWithAnotherViewThatMayClose)
{
    text_control_fixture f("one two", "{'clear_selection': false}");
    SP<zuradev_text_control> clone = make_sp<zuradev_text_control>(f.buffer, text_control_init_data{});
    clone->view->options(f.view->options());
    f.area->add_child(clone);

    select(clone->view, "one «two»");
    EXPECT_EQ(desktop_selection(), "two");
    select(f.view, "«one»");
    EXPECT_EQ(desktop_selection(), "one");

    clone->acquire_input_focus();
    select(clone->view, "one «tw»");
    f.area->remove_child(clone.get());
    clone.reset();
    drain_main_queue();
    EXPECT_EQ(f.buffer->views().size(), 1u);
    EXPECT_EQ(desktop_selection(), "tw");
}

} // namespace
