#include "tests/support/program_test.h"

namespace
{

class PluginWalk : public program_test
{};

constexpr char first_plugin[] = R"(
import corvane, corvane_plugin

class SignCommand(corvane_plugin.TextCommand):
    def run(self, edit):
        self.view.run_command("insert", {"characters": " signed"})

class Signer(corvane_plugin.EventListener):
    def on_pre_save(self, view):
        view.run_command("sign")
)";

// It reaches its own command once that has been made, through the application's menu delegate.
constexpr char later_plugin[] = R"(
import corvane, corvane_plugin

class LeaveCommand(corvane_plugin.ApplicationCommand):
    def run(self):
        with open(corvane.packages_path() + "/User/left.txt", "w") as file:
            file.write(str([len(window.views()) for window in corvane.windows()]))
        corvane.run_command("exit")

def leave():
    corvane.set_timeout(leave, 50)
    corvane.run_command("leave")

corvane.set_timeout(leave, 0)
)";

TEST_F(PluginWalk, LoadsPluginsAtTheStartAndWhenTheyAreSaved)
{
    home.write(data_file("Packages/User/first.py"), first_plugin);
    home.write("a.txt", "old");
    start_editor("a.txt");
    ASSERT_TRUE(title_becomes("~/a.txt"));
    type_over("text");
    xdotool("key ctrl+s");
    ASSERT_TRUE(file_becomes("a.txt", "text signed"));

    home.write(data_file("Packages/User/later.py"), later_plugin);
    EXPECT_TRUE(file_becomes(data_file("Packages/User/left.txt"), "[1]"));
    EXPECT_TRUE(editor_ends_well());
}

} // namespace
