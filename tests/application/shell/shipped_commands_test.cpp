#include "application/shell/menu_delegate.h"
#include "base/file.h"
#include "tests/support/application_test.h"
#include "ui/settings/catalogue.h"
#include "ui/settings/value_parser.h"

#include <set>

using testing::ContainsRegex;
using testing::IsEmpty;
using testing::Not;

namespace
{

using ShippedFiles = application_test;

void collect_commands(const value& tree, std::set<std::string>* names)
{
    if (tree.is_array())
        for (const value& element : tree.as_vector())
            collect_commands(element, names);
    if (!tree.is_map())
        return;

    for (const auto& [key, member] : tree.as_map())
    {
        // "$" begins the name of a list of items.
        if ((key == "command" || key == "press_command") && member.is_string() && !member.as_string().starts_with('$'))
            names->insert(member.as_string());
        else if (key == "children")
            collect_commands(member, names);
    }
}

} // namespace

TEST_F(ShippedFiles, NameOnlyCommandsThatExistAndLoadWithoutComplaint)
{
    start();
    EXPECT_THAT(dialogs.shown, IsEmpty());
    EXPECT_THAT(log.text(), Not(ContainsRegex("[Ee]rror|Unable|[Uu]nknown|[Ii]nvalid|[Mm]issing|Traceback|Expected")));

    const corvane_menu_delegate lookup(&windows(), nullptr);
    for (const char* kind : { "keymap", "mousemap", "menu", "macro", "commands" })
    {
        std::vector<const catalogue::file*> files;
        windows().services().packages->scan(std::string("*.corvane-") + kind, &files);
        EXPECT_THAT(files, Not(IsEmpty())) << kind;
        for (const catalogue::file* file : files)
        {
            string_buffer path;
            std::string text;
            value contents;
            ASSERT_TRUE(read_file(file->full_path(&path).str().c_str(), &text, INT_MAX) && parse_value(text, &contents))
                << file->name;

            std::set<std::string> names;
            collect_commands(contents, &names);
            const auto exists = [&](const std::string& name) {
                return !lookup.find_commands(name, editor().get_px_window()).empty();
            };
            std::erase_if(names, exists);
            editor().show_panel("find_in_files", {}); // which has a command of its own
            std::erase_if(names, exists);
            editor().hide_panel();
            EXPECT_THAT(names, IsEmpty()) << file->name << " names commands that do not exist";
        }
    }
}

TEST_F(ShippedFiles, KeepTheTabsOfAMakefileWhateverTheUserPrefers)
{
    prefer("{'translate_tabs_to_spaces': true}");
    arguments.files = { home.write("Makefile", "") };
    start();

    run(R"(insert {'characters': '\t'})");
    run("save");
    EXPECT_EQ(home.read("Makefile"), "\t");
}
