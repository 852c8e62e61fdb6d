#include "base/calling_tool.h"

#include <cstdlib>
#include <vector>

void forget_calling_tool()
{
    // The first of each is always there, and in nobody's profile. Those of git are what `git rev-parse
    // --local-env-vars` names, but for GIT_CONFIG_COUNT, which only users set; then what "commit" and "rebase" tell
    // their own commands.
    static const std::vector<const char*> tools[] = {
        {
            "GIT_PREFIX",
            "GIT_ALTERNATE_OBJECT_DIRECTORIES",
            "GIT_COMMON_DIR",
            "GIT_CONFIG",
            "GIT_CONFIG_PARAMETERS",
            "GIT_DIR",
            "GIT_GRAFT_FILE",
            "GIT_IMPLICIT_WORK_TREE",
            "GIT_INDEX_FILE",
            "GIT_INTERNAL_SUPER_PREFIX",
            "GIT_NO_REPLACE_OBJECTS",
            "GIT_OBJECT_DIRECTORY",
            "GIT_REPLACE_REF_BASE",
            "GIT_SHALLOW_FILE",
            "GIT_WORK_TREE",
            "GIT_AUTHOR_DATE",
            "GIT_AUTHOR_EMAIL",
            "GIT_AUTHOR_NAME",
            "GIT_CHERRY_PICK_HELP",
            "GIT_COMMITTER_DATE",
            "GIT_REFLOG_ACTION",
        },
        { "MAKELEVEL", "MAKEFLAGS", "MAKEOVERRIDES", "MFLAGS" },
    };
    for (const std::vector<const char*>& variables : tools)
        if (std::getenv(variables.front()))
            for (const char* name : variables)
                unsetenv(name);
}
