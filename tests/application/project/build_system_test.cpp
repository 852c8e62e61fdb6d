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

// Runs the arguments as "exec" does.
std::string output_of(const value_map& args)
{
    std::string line = "env";
    for (const auto& [name, setting] : args.at("env").as_map())
        line += ' ' + shell_word(name + '=' + setting.as_string());
    const value& cmd = args.at("cmd");
    for (const value& word : cmd.is_string() ? value_array{ "/bin/sh", "-c", cmd } : cmd.as_vector())
        line += ' ' + shell_word(word.as_string());
    return run_shell(line).output;
}

TEST(BuildSystem, LetsNoShellReadAName)
{
    const std::string name = "a  b'; echo 1 \"$(echo 2)`echo 3` * $HOME\\\né.c";
    const std::string word = '<' + name + '>';
    const struct
    {
        value cmd;
        std::string output;
    } cases[] = {
        { "printf '<%s>' $file $OWN", word },
        { R"(printf '<%s>' "$file" '$file' "it's" $file)", word + word + "<it's>" + word },
        { R"(printf '<%s>' \\' $file "\\"" '$file' \$OWN)", "<'>" + word + "<\">" + word + "<own>" },
        { R"sh(printf '<%s>' "\$(printf '%s|' $file)")sh", '<' + name + "|>" },
        { "printf '<%s>' ${folder:$file} ${file/c$/o/}", word + '<' + name.substr(0, name.size() - 1) + "o>" },
        { value_array{ "sh", "-c", "printf '<%s>' $file \"\\$0\"", "$file" }, word + word },
        { value_array{ "env", "/bin/bash", "--norc", "-ec", "printf '<%s>' \"$file\" $file" }, word + word },
    };
    for (const auto& c : cases)
    {
        const value_map contents = { { "cmd", c.cmd }, { "env", value_map{ { "OWN", "own" } } } };
        EXPECT_EQ(output_of(resolve_build(contents, "", { { "file", name } }).args.as_map()), c.output) << c.cmd;
    }
}

TEST(BuildSystem, IsMatchedByItsSelector)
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
}

} // namespace
