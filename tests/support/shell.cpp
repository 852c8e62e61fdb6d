#include "tests/support/shell.h"

#include <cstdio>
#include <stdexcept>
#include <sys/wait.h>

shell_result run_shell(const std::string& command)
{
    FILE* pipe = popen(("exec 2>&1 </dev/null; " + command).c_str(), "r");
    if (!pipe)
        throw std::runtime_error("cannot run " + command);

    std::string output;
    for (int c = 0; (c = std::fgetc(pipe)) != EOF;)
        output += char(c);
    const int status = pclose(pipe);
    return { WIFEXITED(status) ? WEXITSTATUS(status) : -1, output };
}

std::string shell_word(const std::string& text)
{
    std::string word = "'";
    for (char c : text)
        word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}
