// The least program that starts, is reached and ends as the editor does. It prints what happens to it, and obeys the
// commands "close" (the oldest file), "refuse" (the next request to quit), "dialog", "reveal" (a file) and "quit".
// Any other command is opened as a URL.
#include "base/app_paths.h"
#include "base/command_line.h"
#include "base/path.h"
#include "px/application.h"
#include "px/dialogs.h"
#include "px/gtk/application_state.h"
#include "px/main_queue.h"
#include "px/system_services.h"

#include <deque>
#include <iostream>
#include <unistd.h>
#include <utility>

namespace
{
void say(const std::string& line)
{
    std::cout << line << (background_requested() ? " in the background" : "") << std::endl;
}

class application : public px_application_event_handler
{
public:
    bool can_quit() override
    {
        say(refuses ? "refused" : "agreed");
        return !std::exchange(refuses, false);
    }

    void handle_command_line_blob(size_t size, const char* data, void (*on_file_closed)(void*), void* argument) override
    {
        command_line arguments;
        if (!deserialise_command_line(size, data, &arguments))
            return say("rubbish");
        for (const std::string& file : arguments.files)
        {
            say("opened " + leaf_name(file).str() + (on_file_closed ? " for a waiter" : ""));
            if (on_file_closed)
                closers.push_back([=] { on_file_closed(argument); });
        }
        for (const std::string& command : arguments.commands)
            obey(command);
    }

    void open_files(const std::vector<const char*>&) override {}
    void new_file() override {}

private:
    void obey(const std::string& command)
    {
        say(command);
        if (command == "close")
        {
            closers.front()();
            closers.pop_front();
        }
        else if (command == "refuse")
            refuses = true;
        else if (command == "dialog")
            say(px_show_message_ok_cancel(nullptr, "Go on?", "", nullptr) ? "confirmed" : "cancelled");
        else if (command == "quit")
            px_exit_event_loop();
        else if (command == "reveal")
            px_open_dir(get_settings_path().c_str(), "a #b");
        else
            px_open_url(command.c_str());
    }

    std::deque<std::function<void()>> closers;
    bool refuses = false;
};

int run(int argc, char** argv)
{
    constexpr char name[] = "Small Application";
    application handler;
    px_set_application_event_handler(&handler);
    if (!init_paths(argc, argv, name) || !px_init(name, "", argc, argv, nullptr))
        return 1;

    command_line arguments;
    parse_command_line(argc, argv, &arguments);
    string_buffer blob;
    serialise_command_line(&arguments, &blob);
    const int wait_count = arguments.wait_for_close ? int(arguments.files.size()) : 0;
    if (arguments.single_instance && px_check_already_running(blob.size(), blob.data(), wait_count))
        return 0;

    px_set_timeout(
        [&] {
            px_set_application_event_handler(&handler);
            say(px_owns_data_directory() ? "started" : "started as a guest");
        },
        0);
    px_run_event_loop();
    say("ended");
    return 0;
}
} // namespace

int main(int argc, char** argv)
{
    _exit(run(argc, argv));
}
