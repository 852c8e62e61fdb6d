// corv, the editor's companion in the terminal.

#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/command_line.h"
#include "base/editor_client.h"
#include "base/log.h"

#include <cstdio>
#include <cstdlib>

namespace
{

// Returns when the running editor has the command line or, with --wait, when it has closed the files.
bool hand_over(const command_line& cl)
{
    string_buffer blob;
    serialise_command_line(&cl, &blob);

    editor_client editor(get_data_path());
    if (!editor.connect() || !editor.send({ cl.wait_for_close ? getpid() : 0, cl.background, blob.str() }))
    {
        std::fprintf(stderr, "Unable to connect to %s\n", product_name);
        return false;
    }
    return !cl.wait_for_close || editor.wait_for_closed_files(int(cl.files.size()));
}

} // namespace

int main(int argc, char** argv)
{
    command_line cl;
    parse_command_line(argc, argv, &cl);
    if (answer_help_or_version(cl, "corv"))
        return EXIT_SUCCESS;
    g_print_debug_output = cl.debug;

    return init_paths(argc, argv, product_name) && hand_over(cl) ? EXIT_SUCCESS : EXIT_FAILURE;
}
