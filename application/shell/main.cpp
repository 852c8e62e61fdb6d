// corvane_text, the editor.

#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/clock.h"
#include "base/command_line.h"
#include "base/file.h"
#include "base/log.h"
#include "base/process_locale.h"

#include <cstdlib>

// When the program began; start-up times are measured from it.
uint64_t g_startup = 0;

namespace
{

bool has_argument(int argc, char** argv, const_substring wanted)
{
    return argc > 1 && std::any_of(argv + 1, argv + argc, [&](const char* argument) { return argument == wanted; });
}

void log_paths()
{
    log_helper() << "executable: " << get_executable_fname();
    log_helper() << "working dir: " << get_current_directory();
    log_helper() << "packages path: " << get_packages_path();
    log_helper() << "settings path: " << get_settings_path();
}

} // namespace

int main(int argc, char** argv)
{
    g_startup = timestamp_now();

    command_line cl;
    parse_command_line(argc, argv, &cl);
    if (answer_help_or_version(cl, "corvane_text"))
        return EXIT_SUCCESS;
    g_print_debug_output = cl.debug;
    if (has_argument(argc, argv, "--test"))
        return EXIT_SUCCESS;

    init_process_locale();
    log_helper() << "startup, version: " << app_build_number() << " " << platform_id << " " << architecture_name
                 << " channel: " << update_check_channel();
    if (!init_paths(argc, argv, product_name))
        return EXIT_FAILURE;
    log_paths();
    return EXIT_SUCCESS;
}
