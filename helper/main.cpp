// corv, the editor's companion in the terminal.

#include "base/command_line.h"
#include "base/log.h"

int main(int argc, char** argv)
{
    command_line cl;
    parse_command_line(argc, argv, &cl);
    if (answer_help_or_version(cl, "corv"))
        return 0;
    g_print_debug_output = cl.debug;
    return 0;
}
