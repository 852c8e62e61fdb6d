#include "tests/support/log_capture.h"
#include "tests/zuradev/ui/commands/command_test.h"
#include "zuradev/ui/commands/macro.h"
#include "zuradev/ui/text/scope/completion_loader.h"

namespace
{

using testing::HasSubstr;

constexpr const char* type_x = "insert {'characters': 'x'}";
constexpr const char* left = "move {'by': 'characters', 'forward': false}";

class UndoCommands : public desktop_test
{};

TEST_F(UndoCommands, StepRepeatAndGlue)
{
    command_fixture f;
    f.expect({
        { "a|", { type_x, left, "undo" }, "a|" },
        { "a|", { type_x, left, "soft_undo" }, "ax|" },
        { "a|", { type_x, left, "soft_undo", "soft_redo" }, "a|x" },
        { "a|", { type_x, "copy", "undo", "redo" }, "ax|" },
        { "a|", { "repeat", "undo", "redo_or_repeat" }, "a|" },
        { "a|", { type_x, left, "redo_or_repeat" }, "ax|x" },
        { "a|", { type_x, "undo", "redo_or_repeat", "redo_or_repeat" }, "ax|" },
        { "a (b|c)",
          { "expand_selection {'to': 'brackets'}", "expand_selection {'to': 'brackets'}", "soft_undo" },
          "a («bc»)" },
        { "ab|",
          { "mark_undo_groups_for_gluing", left, "maybe_mark_undo_groups_for_gluing", type_x, "glue_marked_undo_groups",
            "repeat" },
          "ax|xb" },
        { "ab|", { "mark_undo_groups_for_gluing", "left_delete", type_x, "glue_marked_undo_groups", "undo" }, "ab|" },
        { "ab|",
          { "mark_undo_groups_for_gluing", "left_delete", type_x, "unmark_undo_groups_for_gluing",
            "glue_marked_undo_groups", "undo" },
          "a|" },
    });

    // Whether the two merge depends on the clock; as many as did are repeated.
    f.reset("abcdef|");
    f.run({ "left_delete", "left_delete" });
    const int merged = f.buffer->lastModifingCommand().count;
    f["repeat"].run();
    EXPECT_EQ(f.buffer->size(), 4 - merged);
}

TEST_F(UndoCommands, NameWhatTheyWouldDo)
{
    command_fixture f("a|");
    const auto captions = [&] {
        std::string all;
        for (const char* name : { "undo", "soft_undo", "redo", "repeat", "redo_or_repeat" })
            all += f[name].enabled() ? f[name].caption() + ';' : '(' + f[name].caption() + ");";
        return all;
    };
    EXPECT_EQ(captions(), "(Undo);(Soft Undo);(Redo);(Repeat);(Redo);");
    f.run({ type_x, left });
    EXPECT_EQ(captions(), "Undo Insert Characters;Undo Move;(Redo);Repeat Insert Characters;Repeat Insert Characters;");
    f["undo"].run();
    EXPECT_EQ(f.status(), "Undo: Insert Characters");
    EXPECT_EQ(captions(), "(Undo);(Soft Undo);Redo Insert Characters;(Repeat);Redo Insert Characters;");
    f["redo"].run();
    EXPECT_EQ(f.status(), "Redo: Insert Characters");
    EXPECT_THAT(captions(), testing::EndsWith(";(Redo);"));

    f.buffer->insertCharacters(0, L"by no command");
    const log_capture log;
    f.run({ "repeat", "undo" });
    EXPECT_THAT(log.text(), HasSubstr("Unknown command insertCharacters"));
    EXPECT_EQ(f.status(), "Undo");
}

class Macros : public desktop_test
{
    void TearDown() override
    {
        g_macro.clear();
        desktop_test::TearDown();
    }
};

TEST_F(Macros, AreRecordedPlayedAndSaved)
{
    command_fixture f("ab|");
    EXPECT_FALSE(f["run_macro"].enabled());
    f["toggle_record_macro"].run();
    EXPECT_EQ(f["toggle_record_macro"].caption(), "Stop Recording Macro");
    f.run({ left, left, type_x, "toggle_setting {'setting': 'x'}", "copy", "toggle_record_macro" });
    EXPECT_EQ(f.status(), "Recorded macro with 4 commands");

    // An empty recording leaves the last one.
    f.run({ "start_record_macro", type_x, "undo" });
    EXPECT_FALSE(f["run_macro"].enabled());
    f["stop_record_macro"].run();
    EXPECT_EQ(f.status(), "Stopped recording macro");

    const std::string path = f.services.write("User/Mine.corvane-macro", "");
    save_macro(path);
    EXPECT_EQ(f.status(), "Saved " + path);
    f.expect({
        { "123|", { "run_macro" }, "1x|23" },
        { "123|", { "run_macro", "undo" }, "123|" },
        { "123|", { "run_macro_file {'file': 'Packages/User/Mine.corvane-macro'}" }, "1x|23" },
        { "ab|cd\ne", { "run_macro_file {'file': 'Packages/Default/Delete to Hard EOL.corvane-macro'}" }, "ab|\ne" },
    });
    EXPECT_EQ(f["undo"].caption(), "Undo Delete to Hard EOL");

    save_macro(path + "/below a file");
    EXPECT_THAT(f.services.shown_errors(), testing::ElementsAre(HasSubstr("Unable to save " + path)));
}

TEST_F(Macros, HoldStepsThatChangedNothingWhileTheyWereRecorded)
{
    command_fixture f("|ab\ncd");
    f.run({ "start_record_macro", "move_to {'to': 'bol'}", "insert {'characters': '<'}", "move_to {'to': 'eol'}",
            "insert {'characters': '>'}", "move {'by': 'lines', 'forward': true}", "stop_record_macro" });
    EXPECT_EQ(f.status(), "Recorded macro with 5 commands");
    f.expect({ { "ab\nc|d", { "run_macro" }, "ab\n<cd>|" } });
}

TEST_F(Macros, HoldWhatTabHasDone)
{
    command_fixture f("|", "{'translate_tabs_to_spaces': false}");
    f.run({ "start_record_macro", type_x, "insert_best_completion {'default': '\t'}", type_x, "stop_record_macro" });
    f.expect({ { "|", { "run_macro" }, "x\tx|" } });

    g_completion_loader->parse_completions(
        { parsed("{'completions': [{'trigger': 'call', 'contents': 'f(${1:a})'}]}") });
    const char* const take = "commit_completion";
    const char* const open_list = "auto_complete {'disable_auto_insert': true}";
    f.reset("return |");
    f.run({ "start_record_macro", "insert {'characters': 'rtn'}", open_list, take, "insert {'characters': ' cal'}",
            open_list, take, type_x, "stop_record_macro" });
    EXPECT_EQ(f.marked(), "return return f(x|)");
    f.expect({
        { "|", { "run_macro" }, "return f(x|)" },
        { "a|b|", { "run_macro", "undo" }, "a|b|" },
        { "return re|", { open_list, take, "repeat" }, "return returnreturn|" },
    });
}

TEST_F(Macros, LeaveOutTheStepsThroughAList)
{
    command_fixture f("|\nfoobar foobaz\nother");
    f.run({ "start_record_macro", "insert {'characters': 'fo'}", "auto_complete {'disable_auto_insert': true}",
            "move {'by': 'lines', 'forward': true}", "commit_completion", type_x, "stop_record_macro" });
    EXPECT_EQ(f.marked(), "foobazx|\nfoobar foobaz\nother");
    f.expect({ { "|\nfoobar foobaz\nother", { "run_macro" }, "foobazx|\nfoobar foobaz\nother" } });
}

TEST_F(Macros, HoldWhatASeparatorTakesFromTheList)
{
    const char* const text = "|\nfoobar foobaz\nother";
    command_fixture f(text);
    f.run({ "start_record_macro", "insert {'characters': 'fo'}", "auto_complete" });
    f.shown.type("(x");
    f.run({ "stop_record_macro" });
    EXPECT_EQ(f.marked(), "foobar(x|\nfoobar foobaz\nother");
    f.expect({ { text, { "run_macro" }, "foobar(x|\nfoobar foobaz\nother" } });
}

TEST_F(Macros, ThatAreBrokenSayWhy)
{
    const std::string itself = R"({"command": "run_macro_file", "args": {"file": "Packages/User/m"}})";
    const struct
    {
        std::string file;
        const char* told;
        const char* after;
    } cases[] = {
        { R"([{"command": "nope"}, {"command": "left_delete"}])", "Unknown macro command nope", "a|" },
        { R"([7, {"command": "left_delete"}])", "Missing command name", "a|" },
        { "[\n{]", "Unable to parse macro: Expected value at 2:", "ab|" },
        { R"({"command": "left_delete"})", "", "ab|" },
        { "[" + itself + ", " + itself + R"(, {"command": "left_delete"}])", "Stopped a macro that runs itself",
          "ab|" },
    };
    command_fixture f;
    for (const auto& c : cases)
    {
        f.services.write("User/m", c.file);
        const log_capture log;
        f.expect({ { "ab|", { "run_macro_file {'file': 'Packages/User/m'}" }, c.after } });
        EXPECT_THAT(log.text() + f.status(), HasSubstr(c.told));
    }

    f["run_macro_file {'file': 'Packages/User/missing'}"].run();
    EXPECT_THAT(f.status(), testing::MatchesRegex("Unable to open .*/User/missing"));

    f.run({ "sequence {'commands': [['insert', {'characters': 'x'}], ['repeat']]}", "repeat" });
    EXPECT_EQ(f.status(), "Stopped a macro that runs itself");
    EXPECT_EQ(f.buffer->actionDepth(), 0u);
}

} // namespace
