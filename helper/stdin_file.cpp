#include "helper/stdin_file.h"

#include "base/file.h"

#include <csignal>
#include <cstdlib>
#include <fcntl.h>

namespace
{

bool copy_all(int from, int to)
{
    for (char chunk[64 * 1024];;)
    {
        const int64_t count = read_fully(from, chunk, sizeof chunk);
        if (count < 0 || !write_fully(to, chunk, size_t(count)))
            return false;
        // A terminal would go on after the end that the user has typed.
        if (size_t(count) < sizeof chunk)
            return true;
    }
}

} // namespace

std::string write_stdin_file()
{
    constexpr int suffix_length = 4;
    std::string path = "/tmp/corv stdin XXXXXX.txt";
    unique_fd file(mkostemps(path.data(), suffix_length, O_CLOEXEC));
    const bool created = bool(file);
    if (created && copy_all(STDIN_FILENO, file.get()) && file.close())
        return path;

    std::fprintf(stderr, "Unable to write %s: %s\n", path.c_str(), system_error_text(errno).c_str());
    if (created)
        delete_file(path.c_str());
    return "";
}

bool deliver_stdin_file(const std::string& path)
{
    // A reader that has gone must not end the helper before it has named the file.
    std::signal(SIGPIPE, SIG_IGN);

    if (!isatty(STDOUT_FILENO))
    {
        uint64_t size = 0;
        const unique_fd file = open_regular_file(path.c_str(), &size);
        if (!file || !copy_all(file.get(), STDOUT_FILENO))
        {
            std::fprintf(stderr, "Unable to pass on %s: %s\n", path.c_str(), system_error_text(errno).c_str());
            return false;
        }
    }
    delete_file(path.c_str());
    return true;
}

void name_kept_stdin_file(const std::string& path)
{
    std::fprintf(stderr, "The text as last saved is kept in %s\n", path.c_str());
}
