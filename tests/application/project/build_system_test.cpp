#include "application/project/build_system.h"
#include "tests/support/package_fixture.h"
#include "tests/support/shell.h"
#include "tests/support/value_literal.h"

#include <gtest/gtest.h>

namespace
{

TEST(BuildSystem, ResolvesIntoTheArgumentsOfItsTarget)
{
    const struct
    {
        const char *contents, *variant, *target, *args;
    } cases[] = {
        { "{'cmd': ['cc', '$file', [{'k': '$file_name'}], 1, 's/a$//'], 'working_dir': '${folder:/tmp}', 'x': '$file'}",
          "", "exec",
          "{'cmd': ['cc', '/d/a b.c', [{'k': 'a b.c'}], 1, 's/a$//'], 'working_dir': '/tmp', 'x': '$file'}" },
        { "{'name': 'n', 'selector': 's', 'save_untitled_files': true, 'osx': {'a': 1}, 'windows': {'a': 2}}", "",
          "exec", "{'name': 'n'}" },
        { "{'a': 1, 'b': 1, 'variants': [{'name': 'V', 'a': 2, 'target': 't'}, {'name': 'W', 'b': 3}, 7]}", "V", "t",
          "{'a': 2, 'b': 1}" },
        { "{'a': 1, 'variants': [{'name': '', 'a': 2}]}", "", "exec", "{'a': 1}" },
        { "{'a': 1, 'variants': [{'name': 'V', 'a': 2}], 'linux': {'a': 3, 'linux': 0}}", "V", "exec", "{'a': 3}" },
        { "{'variants': [{'name': 'V', 'linux': {'a': 2}}], 'linux': {'a': 3, 'b': 3}}", "V", "exec", "{'a': 2}" },
        { "{'target': 't', 'cmd': 'cc $file'}", "", "t", "{'cmd': 'cc /d/a b.c'}" }, // no shell's business
        { "{'cmd': ['sh', '$file', '-c']}", "", "exec", "{'cmd': ['sh', '/d/a b.c', '-c']}" },
        { "{'cmd': 'echo $', 'env': {'A': 'a'}}", "", "exec", "{'cmd': 'echo $', 'env': {'A': 'a'}}" },
        { "['$file']", "V", "exec", "['$file']" },
    };
    for (const auto& c : cases)
    {
        const build_request request =
            resolve_build(parsed(c.contents), c.variant, { { "file", "/d/a b.c" }, { "file_name", "a b.c" } });
        EXPECT_EQ(request.target, c.target) << c.contents;
        EXPECT_EQ(request.args, parsed(c.args)) << c.contents;
    }
}

// Runs a "cmd" as "exec" does, with each shell.
void expect_output(const value& cmd, const std::map<std::string, std::string>& variables, const std::string& expected)
{
    const value args = resolve_build(value_map{ { "cmd", cmd } }, "", variables).args;
    const value& resolved = args.as_map().at("cmd");
    for (const char* shell : { "dash", "bash" })
    {
        std::string line = "OWN=own";
        for (const value& word : resolved.is_string() ? value_array{ shell, "-c", resolved } : resolved.as_vector())
            line += ' ' + shell_word(word.as_string());
        EXPECT_EQ(run_shell(line + " 2>/dev/null").output, expected) << shell << ": " << cmd;
    }
}

TEST(BuildSystem, LetsNoShellReadAName)
{
    const std::string name = "a  b'; echo 1 \"$(echo 2)`echo 3` * $HOME\\\né.c";
    const std::string word = '<' + name + '>', word_without_suffix = '<' + name.substr(0, name.size() - 2) + '>';
    const std::pair<value, std::string> cases[] = {
        { "printf '<%s>' $file ${file} \"$file\" '$file'", word + word + word + word },
        { R"(printf '<%s>' \' $file "it's" '$file' \$file)", "<'>" + word + "<it's>" + word + "<$file>" },
        { "# don't\nprintf '<%s>' $file '$file'", word + word },
        { "printf '<%s>' ${folder:$file} ${file/.c$//} \"${file%.c}\"",
          word + word_without_suffix + word_without_suffix },
        { "sh -c 'printf \"<%s>\" $file'; xargs -0 printf '<%s>' <<E\n$file\nE\n", word + '<' + name + "\n>" },
        { value_array{ "sh", "-c", "printf '<%s>' $file \"$0\"", "$file" }, word + word },
        { value_array{ "env", "-i", "/bin/bash", "--norc", "-eo", "pipefail", "-c", "printf '<%s>' $file" }, word },
    };
    for (const auto& [cmd, output] : cases)
        expect_output(cmd, { { "file", name } }, output);
}

TEST(BuildSystem, LeavesTheShellWhatIsItsOwn)
{
    const std::pair<value, std::string> cases[] = {
        { "echo $(echo $file) `echo $OWN` ${OWN%n} ${NONE:-$file_name} $files $((1 + 1)) a$",
          "/a/é.c own ow é.c 2 a$\n" },
        { value_array{ "sh", "-c", "echo $1 $file", "-", "1" }, "1 /a/é.c\n" },
        { value_array{ "echo", "sh", "run.sh", "-c", "$file_name" }, "sh run.sh -c é.c\n" },
    };
    for (const auto& [cmd, output] : cases)
        expect_output(cmd, { { "file", "/a/é.c" }, { "file_name", "é.c" } }, output);
}

// Or "rm -rf $file_path/build" would remove /build.
TEST(BuildSystem, NeverLosesAPathOnItsWay)
{
    const char* const elsewhere = "env -i sh -c 'echo $file_path/build' || echo stopped";
    expect_output(elsewhere, { { "file_path", "/a" } }, "/a/build\n");
    expect_output(elsewhere, { { "file_path", "/a b" } }, "stopped\n");
    expect_output("echo $project_path/build", {}, "");
}

TEST(BuildSystem, IsFoundByItsSelectorOrItsPath)
{
    package_fixture f;
    f.write("A/first.corvane-build", R"({"selector": "source.a, source.b, source.c string"})");
    f.write("B/last.corvane-build", R"({"selector": "source.a"})");
    f.write("B/broken.corvane-build", R"({"selector": "text")");
    f.write("B/manual.corvane-build", R"({"selector": ""})");
    const value project = parsed("{'build_systems': [{'selector': 'text'}, {'name': 'P', 'selector': 'source.a'},"
                                 "{'name': 'P', 'selector': 'source.b, source.c'}]}");
    const std::pair<const char*, std::string> cases[] = {
        { "source.a ", f.folder / "B/last.corvane-build" },
        { "source.b ", "P" },
        { "source.c string.quoted ", f.folder / "A/first.corvane-build" },
        { "text.plain ", "" },
    };
    for (const auto& [scope, expected] : cases)
        EXPECT_EQ(match_build_system(scope, project, *f.packages()), expected) << scope;

    value contents;
    EXPECT_TRUE(read_build_system("Packages/B/last.corvane-build", project, *f.packages(), &contents, nullptr));
    EXPECT_FALSE(read_build_system("Packages/A/../B/last.corvane-build", project, *f.packages(), &contents, nullptr));
}

} // namespace
