#include "tests/support/log_capture.h"
#include "tests/ui/window/window_fixture.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace
{

// Takes typed characters into its text, and can take them back.
struct field : probe
{
    using probe::probe;

    bool handle_event(const px_event_t* event) override
    {
        if (event->type == px_event_type::character)
            text += char(event->character.code_point);
        return event->type == px_event_type::character;
    }
    bool begin_prediction() override { return before = text, predicts; }
    bool commit_prediction() override { return note("commit"), true; }
    bool rollback_prediction() override { return note("rollback"), text = before, true; }

    bool predicts = true;
    std::string text, before;
};

struct WindowKeys : window_fixture
{
    void SetUp() override
    {
        window_fixture::SetUp();
        root->command_names = { "go" };
        typed_in = root->add<field>("f");
        typed_in->acquire_input_focus();
        probe::journal();
    }

    field* typed_in;
};

} // namespace

TEST_F(WindowKeys, RealKeysFindTheirCommands)
{
    typed_in->set_theme_class_name("field");
    shown->bind_keys("[{'keys': ['ctrl+k', '<character>'], 'command': 'go', 'args': {'n': 1},"
                     "  'context': [{'key': 'control', 'operand': 'field'}]},"
                     " {'keys': ['ctrl+k'], 'command': 'no', 'context': [{'key': 'control', 'operand': 'other'}]}]");
    xdotool("key a ctrl+k x b");
    ASSERT_TRUE(run_until([&] { return typed_in->text.ends_with('b'); }));
    EXPECT_EQ(typed_in->text, "ab");
    EXPECT_EQ(probe::journal(), R"(r:go {"character": "x", "n": 1})");
}

TEST_F(WindowKeys, PressesThatTypeAreLeftToTheInputMethod)
{
    const std::pair<std::string, bool> cases[] = {
        { "shift+a", false },    { "space", false }, { "alt+e", true },
        { "shift+space", true }, { "alt+a", true },  { "f5", true },
    };
    for (const auto& [key, bound] : cases)
    {
        shown->bind_keys("[{'keys': ['" + key + "'], 'command': 'go'}]");
        EXPECT_EQ(shown->key(key), bound) << key;
        EXPECT_EQ(probe::journal(), bound ? "r:go" : "") << key;
    }

    root->on_pre_event = [](const px_event_t&) { return true; };
    EXPECT_TRUE(shown->key("f5"));
    EXPECT_EQ(probe::journal(), "");
}

TEST_F(WindowKeys, CharactersOfASequenceShowAtOnceAndNoneIsLostOrDoubled)
{
    shown->bind_keys("[{'keys': ['a', 'b', 'c'], 'command': 'go'}, {'keys': ['ctrl+k', 'z'], 'command': 'go'}]");
    const struct
    {
        bool predicts;
        const char *first_key, *typed, *text, *journal;
    } cases[] = {
        { true, "f1", "ab", "ab", "" },
        { true, "f1", "abc", "", "f:rollback r:go" },
        { true, "f1", "abx", "abx", "f:commit" },
        { true, "f1", "abab", "abab", "f:commit" },
        { true, "f1", "aabc", "a", "f:commit f:rollback r:go" },
        { true, "ctrl+k", "abx", "abx", "f:commit" }, // the sequence begins with the character that breaks another
        { false, "f1", "ab", "", "" },
        { false, "f1", "abx", "abx", "" },
    };
    for (const auto& c : cases)
    {
        typed_in->predicts = c.predicts;
        shown->key(c.first_key);
        shown->type(c.typed);
        EXPECT_EQ(typed_in->text, c.text) << c.typed;
        EXPECT_EQ(probe::journal(), c.journal) << c.typed;
        shown->get()->clear_input_state();
        typed_in->text.clear();
        probe::journal();
    }
}

TEST_F(WindowKeys, ASequenceEndsWithSilenceAClickOrAnotherFocus)
{
    shown->bind_keys("[{'keys': ['a', 'b'], 'command': 'go'}]");
    probe* other = root->add("other");
    const std::function<void()> interruptions[] = {
        [&] { run_for(1600ms); },
        [&] {
            shown->click({ 1, 1 });
        },
        [&] { other->acquire_input_focus(), typed_in->acquire_input_focus(); },
    };
    for (const auto& interrupt : interruptions)
    {
        shown->type("a");
        interrupt();
        shown->type("b");
        EXPECT_EQ(std::exchange(typed_in->text, ""), "ab");
        EXPECT_THAT(probe::journal(), testing::StartsWith("f:commit"));
    }
}

TEST_F(WindowKeys, ACommandMayDeleteItsControlItsKeyMapAndItsWindow)
{
    struct wrecker : probe
    {
        using probe::probe;
        void create_commands(command_list* commands) override { add_command(commands, "wreck", wreck); }
        function_command::action wreck;
    };
    wrecker* doomed = root->add<wrecker>("doomed");
    doomed->wreck = [&](const value&) {
        doomed->remove_from_parent();
        shown->keys.clear();
        px_destroy_window(shown->get()->px_window());
    };
    doomed->acquire_input_focus();
    // The second character is still to be delivered when the command of the first runs.
    shown->bind_keys("[{'keys': ['a'], 'command': 'wreck'}, {'keys': ['a', 'b'], 'command': 'go'}]");
    shown->type("ax");
    EXPECT_EQ(shown->get(), nullptr);
    EXPECT_EQ(root->get_window(), nullptr);
}

TEST_F(WindowKeys, TheLogTellsOfInputAndOfBrokenCommands)
{
    shown->bind_keys("[{'keys': ['ctrl+shift+up'], 'command': 'go'}]");
    const log_capture log;
    g_log_commands = g_log_input = true;
    shown->key("ctrl+shift+up");
    shown->type("é");
    g_log_commands = g_log_input = false;
    EXPECT_FALSE(shown->run("go {"));
    EXPECT_FALSE(shown->run("unknown"));
    EXPECT_TRUE(shown->run("go"));
    EXPECT_THAT(log.lines(), ElementsAre("key evt: shift+control+up", "command: go", "chr evt: é (0xe9)",
                                         "Unable to parse command: go {"));
}

TEST_F(WindowKeys, TheFocusTellsThoseWhoGainAndLoseIt)
{
    probe* panel = root->add("panel");
    probe* a = panel->add("a");
    probe* b = panel->add("b");

    a->acquire_input_focus(panel);
    EXPECT_EQ(probe::journal(), "");
    EXPECT_TRUE(typed_in->has_input_focus());

    panel->acquire_input_focus();
    EXPECT_EQ(probe::journal(), "f:lost r:gained panel:gained a:gained");
    b->acquire_input_focus(panel);
    EXPECT_EQ(probe::journal(), "a:lost panel:gained b:gained");

    {
        const control_window other(make_sp<control>());
        ASSERT_TRUE(run_until([&] { return !b->has_input_focus(); }));
        EXPECT_EQ(probe::journal(), "r:lost panel:lost b:lost");
        EXPECT_THAT(window::get_windows(), ElementsAre(shown->get(), other.get()));
        b->acquire_input_focus();
        ASSERT_TRUE(run_until([&] { return b->has_input_focus(); }));
        EXPECT_EQ(probe::journal(), "r:gained panel:gained b:gained");
        EXPECT_THAT(window::get_windows(), ElementsAre(other.get(), shown->get()));
    }

    panel->remove_from_parent();
    EXPECT_EQ(probe::journal(), "b:lost panel:lost");
    EXPECT_EQ(root->focused_child(), nullptr);
}
