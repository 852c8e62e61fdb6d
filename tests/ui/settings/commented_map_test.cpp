#include "ui/settings/commented_map.h"

#include "tests/support/random_input.h"
#include "tests/support/value_literal.h"

#include <gtest/gtest.h>

namespace
{

// In both texts ' stands for ".
std::string edited(std::string text, const value_map& members)
{
    std::ranges::replace(text, '\'', '"');
    string_buffer out;
    write_edited_map(text, members, &out);
    text = out.str();
    std::ranges::replace(text, '"', '\'');
    return text;
}

TEST(CommentedMap, ChangesOnlyWhatDiffers)
{
    const struct
    {
        const char *what, *text, *members, *expected;
    } cases[] = {
        { "order and spelling stay", "// top\n{ 'z':1.50, /* x */ 'a':[ 1 ] } // end", "{'a': [1], 'z': 1.5}",
          "// top\n{ 'z':1.50, /* x */ 'a':[ 1 ] } // end" },
        { "changed", "{\n  // size\n  'a': 1, // small\n  'b': 2\n}\n", "{'a': 3, 'b': 2}",
          "{\n  // size\n  'a': 3, // small\n  'b': 2\n}\n" },
        { "added", "{\n\t'b': 1 // one\n}\n", "{'a': [2], 'b': 1}",
          "{\n\t'b': 1, // one\n\t'a':\n\t[\n\t\t2\n\t]\n}\n" },
        { "added to none", "{\n\t// 'a': 0\n}", "{'a': 1, 'b': 2}", "{\n\t// 'a': 0\n\t'a': 1,\n\t'b': 2\n}" },
        { "first and last removed", "{\n\t'a': 1,\n\t'b': 2, // two\n\t'c': 3\n}", "{'b': 2}",
          "{\n\t'b': 2 // two\n}" },
        { "comments inside", "{\n\t'a': [1 /* one */],\n\t'b': [ // none\n\t]\n}", "{'a': 0}",
          "{\n\t/* one */\n\t'a': 0\n\t// none\n}" },
        { "no comment, but a string", "{'url': 'http://host/*', '//': 1}", "{'url': 2}", "{'url': 2 }" },
        { "a key twice", "{'a': 1, 'a': 2}", "{'a': 1}", "{'a': 1, 'a': 1}" },
        { "line endings", "{\r\n\t'a': 1\r\n}\r\n", "{'b': []}", "{\r\n\t'b':\r\n\t[\r\n\t]\r\n}\r\n" },
    };
    for (auto& c : cases)
        EXPECT_EQ(edited(c.text, parsed(c.members).as_map()), c.expected) << c.what;
}

TEST(CommentedMap, KeepsEveryCommentWhereverItStands)
{
    for (random_input random(0.5); random.has_time();)
    {
        std::string text;
        std::vector<std::string> comments;
        const auto add = [&](const std::string& token) {
            text += token;
            for (size_t gaps = random.below(3); gaps > 0; --gaps)
            {
                const std::string note = "<" + std::to_string(comments.size()) + ",}>";
                const std::string choices[] = { "//" + note + '\n', "/*" + note + "*/", "\n", "\r\n", "\t" };
                const size_t choice = random.below(std::size(choices));
                text += choices[choice];
                if (choice < 2)
                    comments.push_back(note);
            }
        };
        const auto any_key = [&] { return std::string(1, "abcd"[random.below(4)]); };

        add("");
        add("{");
        for (size_t left = random.below(4); left > 0; --left)
            for (const std::string& token :
                 { "'" + any_key() + "'", { ":" }, { "[" }, { "0" }, { "]" }, { left > 1 ? "," : "" } })
                add(token);
        add("}");
        value_map members;
        for (size_t left = random.below(4); left > 0; --left)
            members[any_key()] = value_array{ int(random.below(2)) };

        const std::string result = edited(text, members);
        ASSERT_EQ(parsed(result), members) << text;
        for (const std::string& comment : comments)
            ASSERT_NE(result.find(comment), std::string::npos) << text;
    }
}

} // namespace
