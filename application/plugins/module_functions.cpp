#include "application/plugins/binding.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/plugin_loader.h"
#include "application/plugins/python_call.h"
#include "application/window/edit_window.h"
#include "base/app_paths.h"
#include "base/build_info.h"
#include "px/clipboard.h"
#include "px/dialogs.h"
#include "px/menu.h"
#include "ui/model/command.h"
#include "ui/settings/settings_loader.h"
#include "ui/window/window.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/macro.h"
#include "zuradev/ui/control/results.h"
#include "zuradev/ui/text/encoding/line_ending.h"
#include "zuradev/ui/text/scope/scope_selector.h"

#include <boost/python/def.hpp>

namespace
{

void run_command_with(const utf8_text& name, const bp::object& args)
{
    px_menu_delegate* const delegate = px_get_menu_delegate();
    if (!delegate)
        return;
    const std::string text = make_command_string(name, make_value(args));
    run_command_for_plugin([&] { delegate->run(text.c_str(), nullptr); });
}

void run_command(const utf8_text& name)
{
    run_command_with(name, {});
}

void set_timeout(const bp::object& callback, int delay)
{
    px_set_timeout([handle = new bp::object(callback)] { callpy(handle); }, std::max(delay, 0));
}

void status_message(const wide_text& text)
{
    NotificationManager::instance()->statusMessage(static_cast<const std::wstring&>(text));
}

void error_message(const utf8_text& text)
{
    if (is_main_thread())
        notify_blocking_api_call();
    reportError(text);
}

void message_dialog(const utf8_text& text)
{
    notify_blocking_api_call();
    px_show_message(nullptr, text.c_str());
}

bool ok_cancel_dialog_with(const utf8_text& text, const utf8_text& ok_title)
{
    notify_blocking_api_call();
    return px_show_message_ok_cancel(nullptr, text.c_str(), "", ok_title.c_str());
}

bool ok_cancel_dialog(const utf8_text& text)
{
    return ok_cancel_dialog_with(text, { "OK" });
}

bp::object installed_packages_path()
{
    return convert_string(get_data_path() + "/Installed Packages");
}

bp::object packages_path()
{
    return convert_string(get_packages_path());
}

void set_clipboard(const utf8_text& text)
{
    px_copy_to_clipboard(px_clipboard_t::general, text);
}

std::wstring get_clipboard()
{
    string_buffer bytes;
    px_copy_from_clipboard(px_clipboard_t::general, &bytes);
    std::wstring text = fromUtf8(bytes);
    normaliseNewlines(text);
    return text;
}

bp::list get_macro()
{
    return list_of(g_macro, copy_value);
}

bp::list windows()
{
    return list_of(g_plugin_loader->open_windows(), wrap_window);
}

bp::object active_window()
{
    edit_window* last = nullptr;
    for (const window* top_level : window::get_windows())
        if (edit_window* const root = edit_window::of(top_level))
            last = root;
    return wrap_window(last);
}

const char* settings_file_name(const std::string& name)
{
    const bool is_alias = name == "Base File.corvane-settings" || name == "Global.corvane-settings";
    return is_alias ? "Preferences.corvane-settings" : name.c_str();
}

SP<settings> load_settings(const utf8_text& name)
{
    return g_plugin_settings_loader->load_mutable_settings(settings_file_name(name));
}

void save_settings(const utf8_text& name)
{
    g_plugin_settings_loader->flush_mutable_settings(settings_file_name(name));
}

template <bool& flag>
void set_flag(bool on)
{
    flag = on;
}

uint64_t score_selector(const utf8_text& scope, const utf8_text& selector)
{
    return parse_selector(selector.c_str())->match(scope_segments(scope));
}

void define_for_any_thread()
{
    bp::def("set_timeout", set_timeout);
    bp::def("version", app_build_number);
    bp::def("channel", update_check_channel);
    bp::def(
        "platform", +[] { return +platform_id; });
    bp::def(
        "arch", +[] { return +architecture_name; });
    bp::def("error_message", error_message);
    bp::def("installed_packages_path", installed_packages_path);
    bp::def("packages_path", packages_path);
    bp::def("log_commands", set_flag<g_log_commands>);
    bp::def("log_input", set_flag<g_log_input>);
    bp::def("log_result_regex", set_flag<g_log_result_regex>);
}

void define_for_main_thread()
{
    const auto def = [](const char* name, auto* function) { bp::def(name, function, main_thread_only()); };
    def("run_command", run_command);
    def("run_command", run_command_with);
    def("status_message", status_message);
    def("message_dialog", message_dialog);
    def("ok_cancel_dialog", ok_cancel_dialog);
    def("ok_cancel_dialog", ok_cancel_dialog_with);
    def("set_clipboard", set_clipboard);
    def("get_clipboard", get_clipboard);
    def("get_macro", get_macro);
    def("windows", windows);
    def("active_window", active_window);
    def("load_settings", load_settings);
    def("save_settings", save_settings);
    def("score_selector", score_selector);
}

} // namespace

void define_module_functions()
{
    define_for_any_thread();
    define_for_main_thread();
}
