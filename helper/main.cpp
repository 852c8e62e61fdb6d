// corv, the editor's companion in the terminal.

#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/command_line.h"
#include "base/file.h"
#include "base/log.h"
#include "helper/active_window.h"
#include "helper/reach_editor.h"
#include "helper/stdin_file.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <optional>

namespace
{

// Returns when the editor has the command line or, with --wait, when it has closed the files.
bool hand_over(const command_line& cl)
{
    string_buffer blob;
    serialise_command_line(&cl, &blob);
    const editor_request request = { cl.wait_for_close ? getpid() : 0, cl.background, blob.str() };

    editor_client editor(get_data_path());
    pid_t started = 0;
    for (int left = hand_over_attempts; left > 0; --left)
    {
        if (!reach_editor(&editor, cl.background, &started))
            return false;
        if (editor.send(request))
            return !cl.wait_for_close || editor.wait_for_closed_files(int(cl.files.size()));
    }
    std::fprintf(stderr, "Unable to connect to %s\n", product_name);
    return false;
}

bool hand_over_and_come_back(const command_line& cl)
{
    std::optional<active_window> terminal;
    if (cl.wait_for_close && !cl.stay)
        terminal.emplace();

    const bool done = hand_over(cl);
    if (terminal)
        terminal->activate();
    return done;
}

bool run(command_line cl)
{
    if (!isatty(STDIN_FILENO) && cl.files.empty() && cl.projects.empty() && cl.commands.empty())
        cl.files.push_back("-");
    const auto from_stdin = std::ranges::find(cl.files, "-");
    if (from_stdin == cl.files.end())
        return hand_over_and_come_back(cl);

    cl.wait_for_close = true;
    *from_stdin = write_stdin_file();
    if (from_stdin->empty())
        return false;
    if (hand_over_and_come_back(cl) && deliver_stdin_file(*from_stdin))
        return true;
    name_kept_stdin_file(*from_stdin);
    return false;
}

} // namespace

int main(int argc, char** argv)
{
    survive_file_size_limit();
    command_line cl;
    if (!parse_command_line(argc, argv, &cl))
        return EXIT_FAILURE;
    if (answer_help_or_version(cl, "corv"))
        return EXIT_SUCCESS;
    g_print_debug_output = cl.debug;

    return init_paths(argc, argv, product_name) && run(std::move(cl)) ? EXIT_SUCCESS : EXIT_FAILURE;
}
