#pragma once

// Takes out of the environment what git and make have set for the command that they run, when one of them has started
// this process. It would send the git commands of later builds and plugins to the wrong repository, and their makes to
// the wrong variables. What the user sets for all commands stays. Call it before other threads start.
void forget_calling_tool();
