#include "helper/reach_editor.h"

#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/file.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

namespace
{

constexpr char editor_name[] = "corvane_text";

bool fail(const char* step)
{
    std::fprintf(stderr, "Unable to %s %s\n", step, product_name);
    return false;
}

// The editor outlives the terminal, and holds none of its pipes open. Answers an error number, or 0.
int launch(bool background, pid_t* child)
{
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    for (int stream : { STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO })
        posix_spawn_file_actions_addopen(&streams, stream, "/dev/null", O_RDWR, 0);
    posix_spawn_file_actions_addclosefrom_np(&streams, STDERR_FILENO + 1);

    const std::string beside = get_executable_path() + '/' + editor_name;
    const char* program = file_exists(beside.c_str()) ? beside.c_str() : editor_name;
    const char* arguments[] = { program, background ? "--background" : nullptr, nullptr };
    const int error = posix_spawnp(child, program, &streams, &attributes, const_cast<char**>(arguments), environ);

    posix_spawn_file_actions_destroy(&streams);
    posix_spawnattr_destroy(&attributes);
    return error;
}

} // namespace

bool reach_editor(editor_client* editor, bool background, pid_t* started)
{
    if (editor->connect())
        return true;

    // It has let us in and then given up its start, which another one would do too.
    int status = 0;
    if (*started != 0 && waitpid(*started, &status, 0) == *started && status != 0)
        return fail("launch");

    if (const int error = launch(background, started))
        return fail(error == ENOENT ? "find" : "launch");

    // One that ends well has only met another editor that was starting too.
    if (editor->connect_patiently([&] { return waitpid(*started, &status, WNOHANG) == *started && status != 0; }))
        return true;
    return fail(status != 0 ? "launch" : "connect to");
}
