#include "tests/support/program_test.h"

#include "base/build_info.h"
#include "tests/support/shell.h"

namespace
{

constexpr auto patience = std::chrono::seconds(90);
constexpr char edited_mark[] = " •";

std::string focused_title()
{
    return run_shell("xdotool getactivewindow getwindowname").output;
}

} // namespace

std::unique_ptr<process> program_test::launch(const std::string& program, const std::string& arguments) const
{
    const std::string folder = shell_word(home.path());
    return std::make_unique<process>("env -C " + folder + " HOME=" + folder + " " +
                                     shell_word(CORVANE_PROGRAMS_DIR "/" + program) + " " + arguments);
}

void program_test::start_editor(const std::string& arguments)
{
    editor = launch("corvane_text", "--debug " + arguments);
    const auto has_started = [&] { return editor->output().find("startup time") != std::string::npos; };
    if (!run_until([&] { return has_started() || !editor->is_running(); }, patience) || !has_started())
        throw std::runtime_error("the editor has not started:\n" + editor->output());
}

testing::AssertionResult program_test::title_becomes(const std::string& text) const
{
    if (run_until([&] { return focused_title().find(text) != std::string::npos; }, patience))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "the title is " << focused_title() << (editor ? editor->output() : "");
}

testing::AssertionResult program_test::file_becomes(const std::string& name, const std::string& contents) const
{
    std::string found;
    const auto matches = [&] { return read_file((home / name).c_str(), &found, INT_MAX) && found == contents; };
    if (run_until(matches, patience))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << name << " holds \"" << found << "\"\n" << (editor ? editor->output() : "");
}

testing::AssertionResult program_test::editor_ends_well() const
{
    if (editor->exit_status() == 0)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << editor->output();
}

void program_test::type_over(const std::string& text, const std::string& selecting_key) const
{
    const auto takes_keys = [] {
        run_shell("xdotool key x");
        return focused_title().find(edited_mark) != std::string::npos;
    };
    if (!run_until(takes_keys, patience))
        throw std::runtime_error("the document takes no keys: " + focused_title());
    xdotool("key " + selecting_key + " type " + shell_word(text));
}

std::string program_test::data_file(const std::string& name)
{
    return std::string(".config/") + product_name + '/' + name;
}
