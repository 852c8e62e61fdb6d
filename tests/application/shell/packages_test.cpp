#include "application/shell/global_settings.h"
#include "application/shell/ignored_package_list.h"
#include "application/shell/package_order.h"
#include "base/file.h"
#include "tests/support/application_test.h"
#include "tests/support/menu_text.h"
#include "tests/support/value_literal.h"
#include "ui/input/binding_map.h"
#include "ui/input/pointer_binding_map.h"
#include "ui/settings/settings_loader.h"
#include "ui/theme/theme.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace
{

class Packages : public application_test
{
protected:
    bool is_bound(const char* command) const { return windows().get_bindings()->binding_for_command(command); }
    bool is_listed(const std::string& name) const
    {
        return windows().services().packages->find_file(data_path("Packages/" + name));
    }

    static std::string menu(const char* placeholder) { return captions_of(dynamic_menu(*g_menu_loader, placeholder)); }
};

} // namespace

TEST_F(Packages, DamagedFilesAreNamedAndTheEditorStarts)
{
    write_data("Installed Packages/Broken.corvane-package", "no archive");
    write_data("Packages/User/Default.corvane-keymap", "[{");
    prefer("{'font_size': ");
    start();

    EXPECT_THAT(dialogs.shown,
                UnorderedElementsAre(HasSubstr("Broken.corvane-package"), HasSubstr("User/Default.corvane-keymap"),
                                     HasSubstr("User/Preferences.corvane-settings")));
    EXPECT_EQ(tabs(), "[(untitled)]");
    EXPECT_TRUE(is_bound("save"));
}

TEST_F(Packages, KeysFollowTheirFilesUnlessOneIsBroken)
{
    start();
    const char* key_map = "Packages/User/Default.corvane-keymap";
    write_data(key_map, "[{'keys': ['f20'], 'command': 'mine'}]");
    ASSERT_TRUE(run_until([&] { return is_bound("mine"); }));

    write_data(key_map, "[{'keys': ");
    ASSERT_TRUE(run_until([&] { return !dialogs.shown.empty(); }));
    EXPECT_TRUE(is_bound("mine"));

    delete_file(data_path(key_map).c_str());
    ASSERT_TRUE(run_until([&] { return !is_bound("mine"); }));
    EXPECT_TRUE(is_bound("save"));
}

TEST_F(Packages, MouseButtonsFollowTheirFiles)
{
    start();
    const auto command_of = [&](int button) {
        const button_binding* bound = windows().get_pointer_bindings()->match_binding(button, 1, 0);
        return bound ? bound->press_command : "";
    };
    write_data("Packages/User/Default.corvane-mousemap", "[{'button': 'button9', 'press_command': 'mine'}]");
    EXPECT_TRUE(run_until([&] { return command_of(9) == "mine"; }));
    EXPECT_THAT(command_of(1), HasSubstr("drag_select"));
}

TEST_F(Packages, MenusAndTheThemeFollowTheirFiles)
{
    start();
    EXPECT_THAT(menu("$color_schemes"), HasSubstr("Rookery Night"));
    EXPECT_THAT(menu("$file_types"), HasSubstr("Python"));
    EXPECT_EQ(menu("$macros"), "");
    write_data("Packages/User/Mine.corvane-macro", "[]");
    EXPECT_TRUE(run_until([&] { return menu("$macros") == "Mine"; }));

    const auto rules = [&] { return editor().get_theme()->rules().size(); };
    const size_t shipped = rules();
    const std::string rule = "[{'class': 'label_control', 'color': [1, 2, 3]}]";
    write_data("Packages/User/Default.corvane-theme", rule);
    EXPECT_TRUE(run_until([&] { return rules() == shipped + 1; }));
    delete_file(data_path("Packages/User/Default.corvane-theme").c_str());
    EXPECT_TRUE(run_until([&] { return rules() == shipped; }));

    write_data("Packages/User/Bare.corvane-theme", rule);
    write_data("Packages/User/Widget - Bare.corvane-settings", "{'own': true}");
    ASSERT_TRUE(run_until([&] { return is_listed("User/Widget - Bare.corvane-settings"); }));
    prefer("{'theme': 'Bare.corvane-theme'}");
    EXPECT_TRUE(run_until([&] { return rules() == 1; }));
    EXPECT_TRUE(windows().services().loader->load_settings("Widget - Theme.corvane-settings")->has("own"));
    EXPECT_THAT(dialogs.shown, IsEmpty());
}

TEST_F(Packages, ABrokenThemeIsNamedOnceAndLeavesTheOneBeforeIt)
{
    const auto rules = [&] { return editor().get_theme()->rules().size(); };
    const auto says = [&](const char* text) {
        return run_until([&] { return !dialogs.shown.empty(); }) &&
               dialogs.shown.back().find(text) != std::string::npos;
    };
    prefer("{'theme': 'Mine.corvane-theme'}");
    start();
    ASSERT_TRUE(says("Mine.corvane-theme"));
    EXPECT_GT(rules(), 1u) << "starts with the default one";

    const char* mine = "Packages/User/Mine.corvane-theme";
    write_data(mine, "[{'class': 'label_control', 'color': [1, 2, 3]}]");
    ASSERT_TRUE(run_until([&] { return rules() == 1; }));

    dialogs.shown.clear();
    write_data(mine, "[{'class': x}]");
    ASSERT_TRUE(says("User/Mine.corvane-theme:1:"));
    EXPECT_EQ(rules(), 1u);

    prefer("{'theme': 'Mine.corvane-theme', 'other': true}");
    ASSERT_TRUE(run_until([&] { return windows().services().preferences->has("other"); }));
    prefer("{'theme': 'Missing.corvane-theme'}");
    ASSERT_TRUE(run_until([&] { return dialogs.shown.size() > 1; }));
    EXPECT_THAT(dialogs.shown, ElementsAre(testing::_, HasSubstr("Missing.corvane-theme")));
    EXPECT_EQ(rules(), 1u);
}

TEST_F(Packages, MistakesInFilesThatAreReadLaterAreShownWhenTheyAreSaved)
{
    start();
    for (const std::string name : { "Context.corvane-menu", "Mine.corvane-macro", "Mine.corvane-completions" })
    {
        dialogs.shown.clear();
        write_data("Packages/User/" + name, "[{]");
        ASSERT_TRUE(run_until([&] { return !dialogs.shown.empty(); })) << name;
        EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("User/" + name + ":1:3")));
        delete_file(data_path("Packages/User/" + name).c_str());
        ASSERT_TRUE(run_until([&] { return !is_listed("User/" + name); }));
    }
}

TEST_F(Packages, OnlyTheIgnoredPackageLeavesTheCatalogue)
{
    write_data("Packages/Extra/file", "");
    write_data("Packages/User/Extra/file", "");
    prefer("{'ignored_packages': ['Extra', 'default', '', 'USER']}");
    start();

    ASSERT_TRUE(run_until([&] { return !is_listed("Extra/file"); }));
    EXPECT_TRUE(is_listed("User/Extra/file"));
    EXPECT_EQ(home.read(".config/Corvane Text 2/Packages/Default/Ignored Packages.cache"), "[\"Extra\"]");

    prefer("{}");
    EXPECT_TRUE(run_until([&] { return is_listed("Extra/file"); }));
}

TEST(IgnoredPackages, TheCacheServesTheFirstScanAndALoopIsStopped)
{
    const temp_dir packages;
    packages.write("Default/Ignored Packages.cache", "[\"A\", 5]");
    scripted_dialogs dialogs;
    ignored_package_list list(packages.path());
    list.read_cache();
    EXPECT_THAT(list.folder_filter().exclude, ElementsAre(parse_pattern(packages / "A")));

    const auto update = [&](const std::string& name, double time) {
        return list.update(*make_sp<settings>(parsed("{'ignored_packages': ['" + name + "']}").as_map()), time);
    };
    EXPECT_FALSE(update("A", 100));
    for (int change = 1; change <= 13; change++)
        EXPECT_EQ(update(std::to_string(change), 100 + change), change <= 12) << change;
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("trying to ignore itself")));
    EXPECT_TRUE(update("later", 116));
}

TEST(PackageOrder, DefaultComesFirstAndUserLast)
{
    std::vector<std::string> names = { "User", "zeta", "default", "Default", "Alpha" };
    std::ranges::sort(names, [](const auto& a, const auto& b) { return compare_package_names(a, b) < 0; });
    EXPECT_THAT(names, ElementsAre("Default", "Alpha", "default", "zeta", "User"));
}

TEST(SettingsMigration, JoinsTheOldFilesOnlyWhenItCan)
{
    const struct
    {
        const char *preferences, *base_file, *global, *expected; // null for a file that is not there
    } cases[] = {
        { nullptr, R"({"a": 1})", R"({"a": 2, "b": 3})", "{'a': 1, 'b': 3}" },
        { nullptr, nullptr, R"({"b": 3})", "{'b': 3}" },
        { nullptr, "[]", R"({"b": 3})", nullptr },
        { nullptr, nullptr, nullptr, nullptr },
        { R"({"mine": 1})", R"({"a": 1})", nullptr, "{'mine': 1}" },
    };
    for (const auto& c : cases)
    {
        const temp_dir packages;
        packages.make_dir("User");
        for (const auto& [name, text] :
             { std::pair("Preferences", c.preferences), { "Base File", c.base_file }, { "Global", c.global } })
            if (text)
                packages.write(std::string("User/") + name + ".corvane-settings", text);

        migrate_user_settings(packages.path());
        const std::string result = "User/Preferences.corvane-settings";
        if (c.expected)
            EXPECT_EQ(parsed(packages.read(result)), parsed(c.expected));
        else
            EXPECT_FALSE(file_exists((packages / result).c_str()));
    }
}
