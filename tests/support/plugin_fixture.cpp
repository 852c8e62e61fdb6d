#include "tests/support/plugin_fixture.h"

#include "application/plugins/console_line.h"
#include "application/plugins/conversions.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/python_call.h"
#include "application/plugins/python_runtime.h"
#include "base/path.h"
#include "tests/support/source_tree.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <sanitizer/lsan_interface.h>

#include <fstream>

namespace
{

// Forgets the plugins of an earlier test in this process.
constexpr char fresh_modules[] = R"(
for name in [name for name in sys.modules if name.startswith(("corvane_p", "plugin_testing"))]:
    del sys.modules[name]
)";

// Boost.Python keeps the names of types in a table, and at the exit destroys the table but not the names.
void check_for_leaks_before_type_names_go()
{
#ifdef __SANITIZE_ADDRESS__
    bp::type_id<bool>().name();
    std::atexit(__lsan_do_leak_check);
#endif
}

void start_python()
{
    check_for_leaks_before_type_names_go();
    python_init("", source_tree_path("application/python").c_str());
    enter_python([] { borrow(PySys_GetObject("path")).attr("append")(source_tree_path("tests/support")); });
}

std::unique_ptr<plugin_loader> start_plugins(const std::map<std::string, std::string>& files,
                                             editing_services& services)
{
    static std::once_flag started;
    std::call_once(started, start_python);
    enter_python([] { PyRun_SimpleString(fresh_modules); });
    for (const auto& [name, contents] : files)
        services.write(name, contents);
    auto plugins = std::make_unique<plugin_loader>();
    plugins->init(services.loader());
    return plugins;
}

std::string read_test_file(const std::string& file)
{
    std::ifstream in(source_tree_path("tests/" + file));
    return { std::istreambuf_iterator<char>(in), {} };
}

// One function of a test file. It runs from step to step, and between them the editor is left to itself.
class plugin_test final : public desktop_test
{
public:
    plugin_test(std::string file, std::string function, std::vector<std::string> shipped)
        : file(std::move(file)), function(std::move(function)), shipped(std::move(shipped))
    {}

    void TestBody() override
    {
        plugin_fixture f(shipped, { { "User/" + leaf_name(file).str(), read_test_file(file) } });
        running = &f;
        start(f);
        for (value request = step(); request.is_array(); request = step())
            if (!perform(f, request.as_vector()))
                break;
        const std::string rest = f.printed();
        EXPECT_TRUE(passed && rest.find("Traceback") == std::string::npos) << rest;
    }

private:
    static bp::object harness() { return adopt(PyImport_ImportModule("plugin_testing")); }

    void start(plugin_fixture& f)
    {
        static PyMethodDef printed = {
            "printed", [](PyObject*, PyObject*) { return PyUnicode_FromString(running->printed().c_str()); },
            METH_NOARGS
        };
        enter_python([&] {
            harness().attr("start")(base_name(file).str(), function, wrap_window(f.editor), f.files.path(),
                                    f.services.folder.path(), adopt(PyCFunction_New(&printed, nullptr)));
        });
    }

    // The next request. After the last one true, or null for a failure.
    value step()
    {
        value request;
        enter_python([&] { request = make_value(harness().attr("step")(copy_value(std::exchange(reply, {})))); });
        passed = request.is_bool();
        return request;
    }

    bool condition_holds()
    {
        bool holds = true;
        enter_python([&] { holds = bool(harness().attr("condition")()); });
        return holds;
    }

    bool perform(plugin_fixture& f, const value_array& request)
    {
        const auto text = [&](size_t i) { return request.at(i).as_string(); };
        const std::map<std::string, std::function<void()>> actions = {
            { "wait", [&] { EXPECT_TRUE(run_until([this] { return condition_holds(); })) << "waited in vain"; } },
            { "key", [&] { f.shown.key(text(1)); } },
            { "type", [&] { f.shown.type(text(1)); } },
            { "bind", [&] { f.shown.bind_keys(text(1)); } },
            { "write", [&] { f.services.write(text(1), text(2)); } },
            { "remove", [&] { f.services.remove(text(1)); } },
            { "answer", [&] { f.dialogs.answers.push_back(text(1)); } },
            { "dialogs", [&] { reply = value_array(f.dialogs.shown.begin(), f.dialogs.shown.end()); } },
            { "marked", [&] { reply = f.marked(); } },
            { "tabs", [&] { reply = f.tabs(); } },
            { "add_window", [&] { f.add_window(); } },
            { "drop_window", [&] { f.windows.pop_back(); } },
        };
        actions.at(text(0))();
        drain_main_queue();
        return !HasFailure();
    }

    static inline plugin_fixture* running = nullptr;

    const std::string file;
    const std::string function;
    const std::vector<std::string> shipped;
    value reply;
    bool passed = false;
};

} // namespace

std::string console_output::printed()
{
    const std::scoped_lock guard(lock);
    return std::exchange(unread, {});
}

void console_output::on_message_logged(log_header header, const char* text)
{
    const std::scoped_lock guard(lock);
    unread.append(text).append(header.partial ? "" : "\n");
}

plugin_fixture::plugin_fixture(const std::vector<std::string>& shipped,
                               const std::map<std::string, std::string>& package_files)
    : editor_fixture(shipped, { 800, 500 }, std::bind_front(start_plugins, package_files))
{}

std::string plugin_fixture::console(const std::string& line)
{
    const sheet* const on_display = editor->get_selected_sheet(true);
    exec_string_with_context(line, editor, on_display ? on_display->get_view() : nullptr);
    return printed();
}

plugin_tests::plugin_tests(const std::string& file, const std::vector<std::string>& shipped)
{
    const std::string suite = base_name(file).str();
    std::istringstream lines(read_test_file(file));
    if (lines.view().empty())
        throw std::runtime_error("Unable to read " + file);
    for (std::string line; std::getline(lines, line);)
    {
        if (!line.starts_with("def test_"))
            continue;
        const std::string function = line.substr(0, line.find('(')).substr(std::strlen("def "));
        testing::RegisterTest(suite.c_str(), function.c_str(), nullptr, nullptr, file.c_str(), 0,
                              [=]() -> desktop_test* { return new plugin_test(file, function, shipped); });
    }
}
