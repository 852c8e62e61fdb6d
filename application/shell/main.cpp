// corvane_text, the editor.

#include "application/panel/log_funnel.h"
#include "application/shell/app_loader.h"
#include "application/shell/command_line_event_handler.h"
#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/calling_tool.h"
#include "base/clock.h"
#include "base/command_line.h"
#include "base/file.h"
#include "base/log.h"
#include "base/process_locale.h"
#include "px/shared_file_system.h"
#include "ui/settings/startup_cache.h"
#include "ui/settings/startup_cache_fs.h"

#include <cstdlib>
#include <iostream>
#include <unistd.h>

namespace
{

constexpr char bundle_identifier[] = "corvane_text";

bool has_option(int argc, char** argv, const_substring wanted)
{
    for (int i = 1; i < argc && const_substring(argv[i]) != "--"; ++i)
        if (argv[i] == wanted)
            return true;
    return false;
}

void log_paths()
{
    log_helper() << "executable: " << get_executable_fname();
    log_helper() << "working dir: " << get_current_directory();
    log_helper() << "packages path: " << get_packages_path();
    log_helper() << "settings path: " << get_settings_path();
}

// From here on everybody reads through the cache. It is never destroyed, since workers read until the process ends.
px_file_system* start_startup_cache(px_file_system* uncached)
{
    // These have caches of their own, or change with every run.
    const std::vector<std::string> excluded = {
        "*.tmLanguage", "*.tmLanguage.cache", "*.tmPreferences",   "*.tmPreferences.cache",
        "*.tmTheme",    "*.ctTheme",          "*.corvane_session",
    };
    init_startup_cache((get_packages_path() + "/Default/Startup.cache").c_str(), excluded);
    return g_fs = create_startup_cache_fs(uncached).release();
}

bool pass_to_running_editor(const command_line& cl, bool* reached)
{
    string_buffer blob;
    serialise_command_line(&cl, &blob);
    return px_check_already_running(blob.size(), blob.data(), cl.wait_for_close ? int(cl.files.size()) : 0, reached);
}

int run_editor(int argc, char** argv, command_line* cl)
{
    command_line_event_handler handler(cl);
    px_set_application_event_handler(&handler);

    px_file_system* fs = nullptr;
    if (!px_init(product_name, bundle_identifier, argc, argv, &fs))
    {
        std::cerr << "Unable to init px\n";
        return EXIT_FAILURE;
    }
    if (bool reached = false; cl->single_instance && pass_to_running_editor(*cl, &reached))
    {
        if (!reached)
            return EXIT_FAILURE;
        log_helper() << "Passing command line to existing instance";
        return EXIT_SUCCESS;
    }

    px_set_application_icon((get_executable_path() + "/corvane-text.png").c_str());
    app_loader loader(start_startup_cache(fs), cl);
    if (const int failure = loader.init())
    {
        log_helper() << "Unable to init: " << failure;
        return failure;
    }
    px_run_event_loop();
    log_helper() << "shutdown";
    return EXIT_SUCCESS;
}

} // namespace

int main(int argc, char** argv)
{
    g_startup = timestamp_now();
    survive_file_size_limit();
    forget_calling_tool();

    command_line cl;
    if (!parse_command_line(argc, argv, &cl))
        return EXIT_FAILURE;
    if (answer_help_or_version(cl, "corvane_text"))
        return EXIT_SUCCESS;
    g_print_debug_output = cl.debug;
    if (has_option(argc, argv, "--test"))
        return EXIT_SUCCESS;

    // Into a file too the log goes line by line: its end matters most after a crash.
    setvbuf(stdout, nullptr, _IOLBF, 0);
    init_process_locale();
    start_recording_log_history();
    log_helper() << "startup, version: " << app_build_number() << " " << platform_id << " " << architecture_name
                 << " channel: " << update_check_channel();
    if (!init_paths(argc, argv, product_name))
        return EXIT_FAILURE;
    log_paths();

    const int status = run_editor(argc, argv, &cl);

    // Other threads still use what static destructors would take from them.
    fflush(stdout);
    _exit(status);
}
