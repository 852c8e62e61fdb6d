#include "base/calling_tool.h"
#include "tests/support/fresh_process.h"

#include <cstdlib>

TEST(CallingTool, LeavesNothingInTheEnvironmentButWhatTheUserHasSet)
{
    in_fresh_process([] {
        struct
        {
            const char *mark, *tools_own, *users;
        } cases[] = {
            { "GIT_PREFIX", "GIT_INDEX_FILE", "GIT_EDITOR" },
            { "GIT_PREFIX", "GIT_AUTHOR_DATE", "GIT_SSH_COMMAND" },
            { "MAKELEVEL", "MAKEFLAGS", "CFLAGS" },
        };
        for (const auto& c : cases)
        {
            SCOPED_TRACE(c.tools_own);
            unsetenv(c.mark);
            setenv(c.tools_own, "x", 1);
            setenv(c.users, "x", 1);
            forget_calling_tool();
            EXPECT_TRUE(getenv(c.tools_own)) << "from a profile";

            setenv(c.mark, "", 1);
            forget_calling_tool();
            EXPECT_FALSE(getenv(c.tools_own) || getenv(c.mark));
            EXPECT_TRUE(getenv(c.users));
        }
    });
}
