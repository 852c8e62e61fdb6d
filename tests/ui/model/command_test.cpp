#include "ui/model/command.h"

#include "tests/support/value_literal.h"

#include <gtest/gtest.h>

TEST(CommandString, IsWrittenAndReadBack)
{
    struct
    {
        value args;
        const char* text;
    } cases[] = {
        { {}, "move" },
        { value_map(), "move {}" },
        { parsed("{'by': 'a b', 'amount': [1, 2.5]}"), R"(move {"amount": [1, 2.5], "by": "a b"})" },
    };
    for (auto& c : cases)
    {
        string_buffer used("what it held");
        EXPECT_EQ(make_command_string("move", c.args, &used), c.text);
        EXPECT_EQ(make_command_string("move", c.args), c.text);

        const_substring name;
        value args;
        EXPECT_TRUE(parse_command(c.text, &name, &args));
        EXPECT_EQ(name, "move");
        EXPECT_EQ(args, c.args);
    }
}

TEST(CommandString, IsSplitAtTheFirstBlank)
{
    struct
    {
        const char* text;
        bool ok;
        const char* name;
        value args;
    } cases[] = {
        { "", false, "", "given" }, { "a\t1", true, "a\t1", "given" }, { " 1", true, "", 1 },
        { "a ", false, "a", {} },   { "a {", false, "a", {} },
    };
    for (auto& c : cases)
    {
        const_substring name = "unset";
        value args = "given";
        EXPECT_EQ(parse_command(c.text, &name, &args), c.ok) << c.text;
        EXPECT_EQ(name, c.name) << c.text;
        EXPECT_EQ(args, c.args) << c.text;
    }
}

TEST(Command, HasACaptionAndIsHiddenOnOtherPlatforms)
{
    struct : command
    {
        const char* name() const override { return "goto__lINE_é"; }
        void run(const value&) override {}
    } plain;

    string_buffer caption("Undo ");
    EXPECT_STREQ(plain.description({}, &caption), "Undo Goto  LINE é");

    for (const char* args : { "null", "{}", "{'platform': 'Linux'}", "{'platform': 1}" })
        EXPECT_TRUE(plain.is_visible(parsed(args))) << args;
    for (const char* args : { "{'platform': 'OSX'}", "{'platform': 'linux'}" })
        EXPECT_FALSE(plain.is_visible(parsed(args))) << args;
}
