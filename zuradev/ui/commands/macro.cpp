#include "zuradev/ui/commands/macro.h"

#include "base/file.h"
#include "base/log.h"
#include "ui/model/command.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/string_util.h"
#include "zuradev/ui/commands/command_row.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

std::vector<value> g_macro;

namespace
{

// Counts the macros that are playing inside each other. Beyond the limit the outer ones stop too: a macro that runs
// itself twice would otherwise reach it four thousand million times.
class playback
{
public:
    playback()
    {
        if (++depth <= max_depth)
            return;
        stopped = true;
        show_status("Stopped a macro that runs itself");
    }

    playback(const playback&) = delete;

    ~playback()
    {
        if (--depth == 0)
            stopped = false;
    }

    bool goes_on() const { return !stopped; }

private:
    static constexpr int max_depth = 32;
    static inline int depth = 0;
    static inline bool stopped = false;
};

} // namespace

value macro_step(const_substring name, value args)
{
    return value_map{ { "command", name }, { "args", std::move(args) } };
}

void start_record_macro(const SP<TextBufferView>& view)
{
    show_status("Starting to record macro...");
    view->buffer()->beginRecordMacro();
}

void stop_record_macro(const SP<TextBufferView>& view)
{
    if (!view->buffer()->isRecordingMacro())
        return;
    const std::vector<std::string> recorded = view->buffer()->endRecordMacro();
    if (recorded.empty())
        return show_status("Stopped recording macro");

    g_macro.clear();
    for (const std::string& text : recorded)
    {
        const_substring name;
        value args;
        if (parse_command(text, &name, &args))
            g_macro.push_back(macro_step(name, std::move(args)));
        else
            log_helper() << "Unable to parse command";
    }
    show_status("Recorded macro with " + zevur::counted(recorded.size(), "command", "commands"));
}

bool hasMacro(const SP<TextBufferView>& view)
{
    return !g_macro.empty() && !view->buffer()->isRecordingMacro();
}

void runMacro(zuradev_text_control* control, std::vector<value> commands)
{
    const playback playing;
    for (size_t i = 0; i < commands.size() && playing.goes_on(); ++i)
    {
        const_substring name;
        value args;
        get_child(commands[i], "args", &args);
        if (!get_child(commands[i], "command", &name))
            log_helper() << "Missing command name";
        else if (command* found = control->find_command(name); !found)
            log_helper() << "Unknown macro command " << name;
        else if (found->is_enabled(args))
            found->run(args);
    }
}

void runLastMacro(zuradev_text_control* control)
{
    if (control->buffer()->isRecordingMacro())
        return;
    show_status("Running macro with " + zevur::counted(g_macro.size(), "command", "commands"));
    runMacro(control, g_macro);
}

void run_macro(const std::string& path, zuradev_text_control* control)
{
    std::string text;
    if (!read_file(path.c_str(), &text, max_settings_file_size))
        return show_status("Unable to open " + path);

    value macro;
    int line = 0, column = 0;
    const char* message = "";
    if (!parse_value(text, &macro, &line, &column, &message))
        log_helper() << "Unable to parse macro: " << message << " at " << line + 1 << ':' << column + 1;
    else if (macro.is_array())
        runMacro(control, std::move(macro.as_vector()));
}

void save_macro(const std::string& path)
{
    string_buffer text;
    write_pretty_value(value(g_macro), &text);
    if (std::string reason; !write_file(path.c_str(), text.data(), text.size(), &reason))
        reportError("Unable to save " + path + ": " + reason);
    else
        show_status("Saved " + path);
}
