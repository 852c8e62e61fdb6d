#include "application/panel/dialog_panel_control.h"
#include "application/panel/status_bar.h"
#include "application/sheet/text_sheet.h"
#include "application/window/window_folders.h"
#include "base/file.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"
#include "px/menu.h"
#include "tests/support/plugin_fixture.h"
#include "tests/support/source_tree.h"
#include "tests/support/value_literal.h"
#include "ui/model/command.h"
#include "zuradev/ui/control/text_control_handler.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace
{

const plugin_tests events_tests("application/plugins/events_test.py");
const plugin_tests loading_tests("application/plugins/loading_test.py");
const plugin_tests module_tests("application/plugins/module_test.py");
const plugin_tests window_tests("application/plugins/window_test.py");

class PluginHost : public desktop_test
{};

bool is_panel(const SP<control>& child)
{
    return dynamic_cast<dialog_panel_control*>(child.get());
}

const std::string imports = "import corvane\nfrom corvane_plugin import *\n";

TEST_F(PluginHost, LoadsTheTopFilesOfPackagesInOrderAndOnce)
{
    plugin_fixture f({}, { { "a/z.py", "print('<a/z>')" },
                           { "B/b.py", "from . import c\nprint('<B/b>')" },
                           { "B/c.py", "print('<B/c>')" },
                           { "B/a.py", "def (" },
                           { "B/lib/d.py", "print('<B/lib/d>')" } });
    std::istringstream lines(f.printed());
    std::string order;
    for (std::string line; std::getline(lines, line);)
        if (line.starts_with('<'))
            order += line;
    EXPECT_EQ(order, "<B/c><B/b><a/z>");
}

TEST_F(PluginHost, AWindowHasOnePanelWhateverTheFocusSetsOff)
{
    plugin_fixture f({},
                     { { "P/p.py", imports + "class ShowsAnother(EventListener):\n"
                                             "    def on_deactivated(self, view):\n"
                                             "        window = corvane.active_window()\n"
                                             "        window.run_command('show_panel', {'panel': 'console'})\n" } });
    f.open("a.txt");
    for (const char* panel : { "find", "replace", "find_in_files" })
    {
        f.shown.run(std::string("show_panel {'panel': '") + panel + "'}");
        EXPECT_EQ(std::ranges::count_if(f.editor->children(), is_panel), 1) << panel;
    }
}

TEST_F(PluginHost, ImportsFromAnEgg)
{
    plugin_fixture f({}, { { "P/lib/d.egg", "" }, { "P/damaged.egg", "rubbish" } });
    f.console("import zipfile");
    f.console("with zipfile.ZipFile(sys.zippath['d.egg'] + '/d.egg', 'w') as z: z.writestr('yolk.py', 'n = 7')");
    f.console("sys.path_importer_cache.clear()");
    EXPECT_EQ(f.console("__import__('yolk').n"), "7\n");
}

TEST_F(PluginHost, ListsTheFoldersOfAWindow)
{
    plugin_fixture f;
    f.printed();
    EXPECT_EQ(f.console("window.folders()"), "[]\n");
    for (const char* name : { "b", "a" })
        f.editor->folders().add_folder(f.files.make_dir(name), false);
    EXPECT_EQ(f.console("window.folders()"), "['" + f.files / "b" + "', '" + f.files / "a" + "']\n");
}

TEST_F(PluginHost, RunsTheLinesOfTheConsole)
{
    plugin_fixture f;
    f.printed();
    EXPECT_EQ(f.console("view, window.id(), corvane.arch()"), "(None, 1, 'x64')\n");
    EXPECT_EQ(f.console("peek = lambda: print(view, window)"), "");
    EXPECT_EQ(f.console("for n in 1, 2: print(n)"), "1\n2\n");
    EXPECT_THAT(f.console("raise SystemExit"), HasSubstr("SystemExit"));
    EXPECT_THAT(f.console("1 +"), HasSubstr("SyntaxError"));
    f.console("corvane.set_timeout(peek, 0)");
    drain_main_queue();
    EXPECT_EQ(f.printed(), "None None\n");

    f.open("a.txt");
    f.shown.run("show_panel {'panel': 'console'}");
    f.shown.type("view.window().id() + 41");
    f.shown.key("enter");
    EXPECT_THAT(f.printed(), HasSubstr("42\n"));
}

TEST_F(PluginHost, GivesPluginsAnEmptyStandardInput)
{
    int terminal[2];
    ASSERT_TRUE(pipe(terminal) == 0 && write(terminal[1], "typed\n", 6) == 6 && dup2(terminal[0], 0) == 0);
    plugin_fixture f;
    f.printed();
    EXPECT_THAT(f.console("input()"), HasSubstr("EOFError"));
    EXPECT_THAT(f.console("help()"), HasSubstr("leaving help"));
}

TEST_F(PluginHost, LetsOtherThreadsRunWhileAPluginShowsADialog)
{
    plugin_fixture f;
    const std::string ticks = f.files / "ticks";
    f.console("import threading, time");
    f.console("log = open('" + ticks + "', 'w')");
    f.console("tick = lambda: any(print('.', file=log, flush=True) or time.sleep(0.001) for _ in iter(int, 1))");
    f.console("threading.Thread(target=tick, daemon=True).start()");
    bool has_ticked = false;
    f.dialogs.meanwhile = [&] {
        const int64_t before = file_size(ticks.c_str());
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        run_loop_until([&] {
            px_set_timeout([] {}, 1);
            has_ticked = file_size(ticks.c_str()) > before + 1;
            return has_ticked || std::chrono::steady_clock::now() > deadline;
        });
    };
    f.console("corvane.message_dialog('')");
    EXPECT_TRUE(has_ticked);
}

TEST_F(PluginHost, ShowsTheCaretThatAPluginHasMoved)
{
    plugin_fixture f;
    f.open("a.txt", "one\ntwo");
    status_bar& bar = f.editor->get_status_bar();
    EXPECT_EQ(bar.get_texts()[0], "Line 1, Column 1");
    f.console("view.sel().clear(), view.sel().add(5)");
    EXPECT_EQ(bar.get_texts()[0], "Line 2, Column 2");
}

TEST_F(PluginHost, AsksCommandsAboutThemselves)
{
    plugin_fixture f({}, { { "User/commands.py", imports + R"(
class OpenHTMLFile2Command(ApplicationCommand): pass
class WithArgumentsCommand(ApplicationCommand):
    def is_enabled(self, n=0): return n
    def is_visible(self): return []
    def is_checked(self, **args): return 'event' in args
    def description(self, n=0): return f'é {n}'
class Rubbish(ApplicationCommand):
    def __bool__(self): raise KeyError
    def is_enabled(self): return self
    def is_visible(self): return 1 / 0
    def description(self): return 5
)" } });
    const struct
    {
        const char *name, *args, *expected;
    } cases[] = {
        { "open_html_file2", "{'n': 1}", "Open Html File2: enabled visible" },
        { "open_html_file2", "{'platform': 'Windows'}", "Open Html File2: enabled" },
        { "with_arguments", "{'platform': 'Linux'}", "é 0:" },
        { "with_arguments", "null", "é 0:" },
        { "with_arguments", "{'n': 2, 'event': {}}", "é 2: enabled checked" },
        { "with_arguments", "[1]", "With Arguments:" },
        { "rubbish", "null", "Rubbish:" },
    };
    for (const auto& c : cases)
    {
        command* const found = f.editor->find_command(c.name);
        ASSERT_TRUE(found) << c.name;
        const value args = parsed(c.args);
        string_buffer buffer;
        EXPECT_EQ(found->description(args, &buffer) + std::string(":") + (found->is_enabled(args) ? " enabled" : "") +
                      (found->is_visible(args) ? " visible" : "") + (found->is_checked(args) ? " checked" : ""),
                  c.expected);
    }
    EXPECT_FALSE(f.editor->find_command("Rubbish"));
}

TEST_F(PluginHost, RunsCommandsOfEachKind)
{
    plugin_fixture f({}, { { "User/commands.py", imports + R"(
class NewFileCommand(WindowCommand):
    def run(self): print('hidden by the built-in one')
class WindowIdCommand(WindowCommand):
    def run(self, plus): print(self.window.id() + plus)
class HalfWayCommand(TextCommand):
    def run(self, edit):
        self.view.run_command('insert', {'characters': 'a'})
        self.view.run_command('insert_snippet', {'contents': 'b'})
        raise KeyError
class CloseCommand(TextCommand):
    def name(self): return 'close_own_view'
    def run(self, edit): self.view.window().run_command('close_file')
class EndlessCommand(TextCommand):
    def run(self, edit): self.view.run_command('endless'), self.view.run_command('endless')
)" } });
    f.printed();
    f.shown.run("new_file");
    f.shown.run("window_id {'plus': 2}");
    EXPECT_EQ(f.printed(), "3\n");

    f.shown.run("endless");
    EXPECT_THAT(f.printed(), HasSubstr("RecursionError"));
    f.shown.run("half_way");
    EXPECT_THAT(f.printed(), HasSubstr("KeyError"));
    EXPECT_EQ(f.marked(), "ab|");
    f.shown.run("undo");
    EXPECT_EQ(f.marked(), "|");

    f.shown.run("close_own_view");
    EXPECT_EQ(f.tabs(), "");
    EXPECT_THAT(f.printed(), Not(HasSubstr("Traceback")));
}

TEST_F(PluginHost, HandsTheModulesCommandsToTheMenuDelegate)
{
    struct : px_menu_delegate
    {
        void update(const char*, px_window_t*, menu_state_t*, string_buffer*) override {}
        void run(const char* command, px_window_t*) override { commands.push_back(command); }
        std::vector<std::string> commands;
    } delegate;
    plugin_fixture f;
    px_set_menu_delegate(&delegate);
    f.console("corvane.run_command('bare'), corvane.run_command('none', None), corvane.run_command('full', {'a': 1})");
    px_set_menu_delegate(nullptr);
    EXPECT_THAT(delegate.commands, testing::ElementsAre("bare", "none", R"(full {"a": 1})"));
}

// The dialog is a built-in command's, which ends with the plugins' commands.
TEST_F(PluginHost, KeepsCommandsWhileOneShowsADialog)
{
    plugin_fixture f;
    f.dialogs.meanwhile = [&] {
        f.services.write("User/late.py", imports + "class LateCommand(WindowCommand): pass");
        EXPECT_FALSE(f.editor->find_command("late"));
    };
    px_set_timeout([&] { f.shown.run("prompt_open_file"); }, 0);
    EXPECT_TRUE(run_until([&] { return f.editor->find_command("late"); }));
}

TEST_F(PluginHost, RunsTheExampleOfItsGuide)
{
    std::string guide;
    ASSERT_TRUE(read_file(source_tree_path("docs/plugins.md").c_str(), &guide, UINT64_MAX));
    const std::string code = guide.substr(guide.find("import corvane\n"));
    plugin_fixture f({}, { { "User/reverse_lines.py", code.substr(0, code.find("```")) } });
    f.open("a.txt", "1\n2\n3");
    for (const auto& [selected, result] : { std::pair("0, 4", "«2\n1\n»3"), std::pair("0, 3", "«1\n2»\n3") })
    {
        f.console("view.sel().clear()");
        f.console(std::string("view.sel().add(corvane.Region(") + selected + "))");
        f.console("view.run_command('reverse_lines')");
        EXPECT_EQ(f.marked(), result);
    }
}

TEST_F(PluginHost, JoinsCompletions)
{
    plugin_fixture f({}, { { "User/completions.py", imports + R"(
import __main__
class First(EventListener):
    def on_query_completions(self, view, prefix, locations): return __main__.answer
class Second(EventListener):
    def on_query_completions(self, view, prefix, locations): return [(prefix, str(locations))], 16
)" } });
    const completion_record second = { "é", "", "[1, 5]" };
    const struct
    {
        const char* answer;
        std::vector<completion_record> completions;
        unsigned flags = 16;
    } cases[] = {
        { "None", { second } },
        { "[('a', 'b'), ['c\\thint', 'd', 'e']]", { { "a", "", "b" }, { "c\thint", "d", "e" }, second } },
        { "[('é', '[1, 5]')], 8", { second }, 24 },
        { "[('a',), ('b', 5), ('c', 'd'), 'ef', ('g', '\\ud800')]", { { "c", "", "d" }, second } },
        { "[('a', 'b')], 2**32", { second } },
        { "[('a', 'b')], -1", { second } },
        { "'rubbish'", { second } },
    };
    auto* const handler = f.open("a.txt")->get_text_control()->get_handler();
    for (const auto& c : cases)
    {
        f.console(std::string("answer = ") + c.answer);
        std::vector<completion_record> completions;
        unsigned flags = 0;
        handler->on_query_completions("é", { 1, 5 }, &completions, &flags);
        EXPECT_EQ(completions, c.completions) << c.answer;
        EXPECT_EQ(flags, c.flags) << c.answer;
    }
}

} // namespace
