#include "tests/support/shell.h"
#include "tests/support/source_tree.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

TEST(CheckLayers, RefusesWithFileAndLine)
{
    const struct
    {
        std::string file, line;
        bool allowed;
    } cases[] = {
        { "ui/a.h", R"(#include "ui/settings/b.h")", true },
        { "px/gtk/a.h", "#include <gtk/gtk.h>", true },
        { "base/a b.h", R"(#include <vector> // of "names")", true },
        { "application/window/a.h", R"(#include "application/find/b.h")", true },
        { "ui/settings/a.h", R"(#include "ui/b.h")", false },
        { "zuradev/ui/text/a.cpp", "#\tinclude <zuradev/ui/b.h>", false },
        { "application/sheet/a.cpp", R"(#include "application/plugins/b.h")", false },
        { "helper/a.cpp", R"(#include "px/b.h")", false },
        { "ui/a.h", R"(#include "px/gtk/b.h")", false },
        { "px/a.h", "#include <gtk/gtk.h>", false },
        { "px/a.h", "#include <gdk-pixbuf/gdk-pixbuf.h>", false },
        { "base/a.h", R"(#include "b.h")", false },
        { "base/a.h", "#include <base/../px/b.h>", false },
        { "base/a.h", "#include <tests/support/b.h>", false },
        { "elsewhere/a.h", "#include <vector>", false },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(c.file + ": " + c.line);
        const temp_dir tree;
        tree.write(c.file, "\n" + c.line + "\n");
        const shell_result result =
            run_shell(shell_word(source_tree_path("tools/check-layers")) + " " + shell_word(tree.path()));
        EXPECT_EQ(result.exit_status == 0, c.allowed) << result.output;
        EXPECT_EQ(result.output.starts_with(c.file + ":2: "), !c.allowed) << result.output;
    }
}
