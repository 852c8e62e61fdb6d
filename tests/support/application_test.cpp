#include "tests/support/application_test.h"

#include "application/shell/app_loader.h"
#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/process_locale.h"
#include "px/menu.h"

namespace
{

const std::string data_folder = std::string(".config/") + product_name + '/';

} // namespace

application_test::application_test()
{
    if (!get_data_path().empty())
        throw std::logic_error("the application has run in this process already");
    init_process_locale();
    setenv("HOME", home.path().c_str(), 1);
    if (!init_paths(0, nullptr, product_name))
        throw std::runtime_error("no data directory");
}

application_test::~application_test() = default;

// The windows borrow from the loader, and so do the loads that are under way.
void application_test::TearDown()
{
    drain_main_queue();
    desktop_test::TearDown();
    drain_main_queue();
    loader.reset();
}

std::string application_test::data_path(const std::string& name) const
{
    return home / (data_folder + name);
}

void application_test::write_data(const std::string& name, std::string text) const
{
    std::ranges::replace(text, '\'', '"');
    home.write(data_folder + name, text);
}

void application_test::start()
{
    loader = std::make_unique<app_loader>(start_main_loop(), &arguments);
    if (loader->init() != 0 || !run_until([] { return g_window_list != nullptr; }))
        throw std::runtime_error("the application has not started:\n" + log.text());
    finish_work();
}

void application_test::run(std::string command)
{
    std::ranges::replace(command, '\'', '"');
    const window* last = windows().get_last_window();
    px_get_menu_delegate()->run(command.c_str(), last ? last->px_window() : nullptr);
    finish_work();
}

void application_test::finish_work() const
{
    drain_main_queue();
    for (const edit_window* each : windows().editors())
        finish_reading(*each);
    settle();

    // A focus that arrived later would change which window is the last.
    const auto has_focus = [&] {
        const window* last = windows().get_last_window();
        return !last || px_has_input_focus(last->px_window());
    };
    if (!run_until(has_focus))
        throw std::runtime_error("the last window has not got the focus");
}

std::string application_test::tabs() const
{
    std::string text;
    for (const edit_window* each : windows().editors())
        text += (text.empty() ? "" : " / ") + describe_tabs(*each);
    return text;
}
