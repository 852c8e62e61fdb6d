#include "base/path.h"
#include "px/dialogs.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/macro.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/files/file_manager.h"

namespace
{

constexpr const char* macro_extension = "corvane-macro";

std::string real_path(const std::wstring& package_path)
{
    return toUtf8(zevur::FileManager::instance()->getRealPath(package_path));
}

void toggle_record_macro_command(const command_call& call)
{
    if (call.buffer().isRecordingMacro())
        stop_record_macro(call.view);
    else
        start_record_macro(call.view);
}

std::string record_caption(const command_call& call)
{
    return call.buffer().isRecordingMacro() ? "Stop Recording Macro" : "Record Macro";
}

void run_macro_command(const command_call& call)
{
    runLastMacro(call.control);
}

void save_macro_command(const command_call& call)
{
    px_window_t* parent = call.control->get_px_window();
    if (!parent || g_macro.empty())
        return;
    const px_file_filters filters = { { "Macro", { macro_extension } } };
    std::string path;
    if (px_show_save_dialog(parent, filters, real_path(L"Packages/User/"), "", macro_extension, &path))
        save_macro(path);
}

void run_macro_file_command(const command_call& call)
{
    const auto file = call.arg<std::wstring>("file");
    if (!file)
        return;
    if (const std::string path = real_path(*file); !path.empty())
        run_macro(path, call.control);
    else
        show_status("Unable to open " + toUtf8(*file));
}

std::string macro_file_caption(const command_call& call)
{
    return base_name(call.arg("file", const_substring())).str();
}

constexpr command_row rows[] = {
    // A recording begins outside of all groups, or the command that begins it would be the first step.
    {
        .name = "start_record_macro",
        .run = on_view<start_record_macro>,
        .undo = undo_group::none,
        .in_widgets = false,
    },
    { .name = "stop_record_macro", .run = on_view<stop_record_macro>, .in_widgets = false },
    {
        .name = "toggle_record_macro",
        .run = toggle_record_macro_command,
        .undo = undo_group::none,
        .in_widgets = false,
        .description = record_caption,
    },
    { .name = "run_macro", .run = run_macro_command, .in_widgets = false, .is_enabled = on_view<hasMacro> },
    { .name = "save_macro", .run = save_macro_command, .undo = undo_group::none, .in_widgets = false },
    { .name = "run_macro_file", .run = run_macro_file_command, .description = macro_file_caption },
};

} // namespace

constinit const command_table macro_commands = rows;
