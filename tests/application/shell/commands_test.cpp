#include "application/panel/status_bar.h"
#include "base/app_paths.h"
#include "px/main_queue.h"
#include "px/menu.h"
#include "tests/support/application_test.h"
#include "ui/control/scroll_animation.h"

using testing::HasSubstr;

namespace
{

class ApplicationCommands : public application_test
{
protected:
    // As "Caption", with what differs from a plain item behind it.
    std::string menu_item(std::string command, const char* caption = "") const
    {
        std::ranges::replace(command, '\'', '"');
        menu_state_t state = { .caption = caption };
        string_buffer buffer;
        px_get_menu_delegate()->update(command.c_str(), editor().get_px_window(), &state, &buffer);
        return state.caption + std::string(state.enabled ? "" : " disabled") + (state.visible ? "" : " hidden") +
               (state.checked ? " checked" : "") + (state.keys.empty() ? "" : " with keys");
    }

    void run_without_window(const char* command)
    {
        px_get_menu_delegate()->run(command, nullptr);
        finish_work();
    }
};

} // namespace

TEST_F(ApplicationCommands, MenuItemsShowTheStateOfTheirCommand)
{
    write_data("Settings/Session.corvane_session", "{'folder_history': ['" + home / "work" + "']}");
    start();
    const std::string tab_size = "set_user_setting {'file': 'Preferences.corvane-settings', 'setting': 'tab_size'";
    const struct
    {
        std::string command;
        const char* shown;
    } cases[] = {
        { "exit", "Quit with keys" },
        { "select_all", "Select All with keys" },
        { "select_all {'other': 1}", "Select All" },
        { "open_file {'file': ''}", "Open File" }, // the window's, which comes first
        { "open_recent_folder {'index': 0}", "~/work" },
        { "open_recent_folder {'index': 1}", " hidden" },
        { "open_recent_folder {'index': 0, 'platform': 'Windows'}", "~/work hidden" },
        { tab_size + ", 'value': 4}", "Set User Setting checked" },
        { tab_size + ", 'value': 8}", "Set User Setting" },
        { tab_size + "}", "Set User Setting" },
        { "no_such_thing", "No Such Thing disabled" },
        { "this_or_that", "This disabled" },
        { "toggle_this", "This disabled" },
        { "no_such_thing {'index': 0.5}", "No Such Thing disabled hidden" },
        { "exit {", "exit { disabled hidden" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(menu_item(c.command), c.shown) << c.command;
    EXPECT_EQ(menu_item("exit", "Leave"), "Leave with keys");
}

TEST_F(ApplicationCommands, AUserSettingIsWrittenAndTakesEffect)
{
    prefer("{\n    // mine\n    'tab_size': 3\n}");
    start();
    run("set_user_setting {'file': 'Preferences.corvane-settings', 'setting': 'scroll_speed', 'value': 3}");

    EXPECT_EQ(g_scroll_speed, 3.0);
    const std::string written = home.read(".config/Corvane Text 2/Packages/User/Preferences.corvane-settings");
    EXPECT_THAT(written, HasSubstr("\"scroll_speed\": 3"));
    EXPECT_THAT(written, HasSubstr("// mine"));
}

TEST_F(ApplicationCommands, TheTitleFollowsItsPreferenceAtOnce)
{
    arguments.files = { home.write("a.txt", "") };
    start();
    ASSERT_EQ(window_title(editor()), "~/a.txt");
    run("set_user_setting {'file': 'Preferences.corvane-settings', 'setting': 'show_full_path', 'value': false}");
    EXPECT_EQ(window_title(editor()), "a.txt");
}

TEST_F(ApplicationCommands, TheStatusBarsMenusActOnTheDocumentWhileAPanelHasTheKeys)
{
    prefer("{'translate_tabs_to_spaces': false}");
    start();
    status_bar& bar = editor().get_status_bar();
    const auto choose = [&](size_t label, const std::string& keys) {
        run("show_panel {'panel': 'console'}");
        editor().update_layout();
        const rect area = bar.first_child()->children().at(label)->window_space_bounds();
        px_event_t press = { .type = px_event_type::mouse_button,
                             .mouse_button = { area.x1 + 2, area.y1 + 2, px_button_t::left, px_button_action_t(1) } };
        px_set_timeout([keys] { xdotool("key " + keys); }, 0);
        editor().get_window()->handle_event(&press);
        finish_work();
    };
    choose(1, "8");
    EXPECT_EQ(bar.get_texts().at(1), "Tab Size: 8");
    choose(2, "End Return Escape Escape"); // a submenu in that place must not keep the test waiting
    EXPECT_NE(bar.get_texts().at(2), "Plain Text");
}

TEST_F(ApplicationCommands, WithoutAWindowFilesOpenInNewOnes)
{
    prefer("{'create_window_at_startup': false}");
    start();
    dialogs.answers = { "cancel", home.write("a", "") + "\n" + home.write("b", "") };
    for (const char* command : { "prompt_open_file", "open_file {\"file\": \"\"}", "open_file", "no_such_thing" })
        run_without_window(command);
    EXPECT_EQ(tabs(), "");

    run_without_window("prompt_open_file");
    run_without_window("new_file");
    run_without_window("open_file {\"file\": \"${packages}/User/x\"}");
    EXPECT_EQ(tabs(), "a [b] / [untitled] / [x]");
    EXPECT_EQ(windows().editors().back()->get_sheets()[0]->get_file_path(), get_packages_path() + "/User/x");
}

TEST_F(ApplicationCommands, AChosenFolderGetsAWindowOfItsOwn)
{
    start();
    const std::string folder = home.make_dir("folder");
    dialogs.answers = { home.write("a", ""), folder + "\n" + home.write("b", ""), folder };
    for (const char* command : { "prompt_open", "prompt_open", "prompt_open_folder" })
        run(command);
    EXPECT_EQ(tabs(), "[a] / [b] / [(untitled)]");
    EXPECT_EQ(menu_item("open_recent_folder {'index': 0}"), "~/folder");
}

TEST_F(ApplicationCommands, EscapeClosesTheAboutWindow)
{
    start();
    px_set_timeout(
        [] {
            px_window_t* about = window::get_windows().back()->px_window();
            ASSERT_TRUE(run_until([&] { return px_has_input_focus(about); }));
            xdotool("key a Return");
            ASSERT_EQ(window::get_windows().size(), 2u);
            const point corner = px_window_position(about);
            screen_picture({ int(corner.x), int(corner.y), int(corner.x) + 325, int(corner.y) + 130 }).save("about");
            xdotool("key Escape");
        },
        0);
    run("show_about_window");
    EXPECT_EQ(window::get_windows().size(), 1u);
}
