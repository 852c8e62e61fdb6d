#include "tests/support/log_capture.h"
#include "tests/support/value_literal.h"
#include "ui/input/input_automata.h"
#include "ui/input/key_map_file.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::StartsWith;

namespace
{

binding_map map_of(const std::string& entries)
{
    binding_map map;
    load_binding_map_from_value(parsed('[' + entries + ']'), &map);
    return map;
}

// Types the characters, where '^' is ctrl+k, and answers what comes out after each. Only the context "yes" holds.
std::string outcome(const binding_map& map, const std::string& typed)
{
    input_automata automata;
    automata.set_binding_map(&map);
    automata.set_context_callback([](const context_match& condition) { return condition.key == "yes"; });
    std::string text;
    for (char c : typed)
    {
        std::vector<match_result> results;
        const bool used = c == '^' ? automata.push(px_key_event_t{ true, 'k', px_modifier_control }, &results)
                                   : automata.push(px_character_event_t{ uint32_t(c) }, &results);
        for (const match_result& result : results)
        {
            const char last = result.event.is_character() ? char(result.event.character.code_point) : '^';
            text += result.command.empty() ? std::string(1, last)
                                           : result.command + (result.any_character ? std::string(1, last) : "");
        }
        text += used ? '!' : '.';
    }
    return text;
}

} // namespace

TEST(KeyMap, ReadsKeyStrings)
{
    const std::pair<const char*, key_match_t> cases[] = {
        { "a", { .character = 'a' } },
        { "é", { .character = 0xE9 } },
        { "+", { .character = '+' } },
        { "<character>", { .character = key_match_t::any_character } },
        { "enter", { px_key_enter } },
        { "ctrl++", { '+', px_modifier_control } },
        { "SHIFT+Control+comma", { ',', px_modifier_shift | px_modifier_control } },
        { "option+command+f5", { px_key_f1 + 4, px_modifier_alt | px_modifier_super } },
    };
    for (const auto& [text, expected] : cases)
    {
        key_match_t key;
        EXPECT_TRUE(key_match_from_string(text, &key) && key == expected) << text;
    }
}

TEST(KeyMap, AsksForTheConditionsOfASequenceWhenItBegins)
{
    const binding_map map = map_of("{'keys': ['j', 'j'], 'command': 'J', 'context': [{'key': 'after_x'}]},"
                                   "{'keys': ['j', 'k'], 'command': 'K', 'context': [{'key': 'after_a'}]},"
                                   "{'keys': ['b'], 'command': 'B', 'context': [{'key': 'after_j'}]}");
    const std::pair<const char*, const char*> cases[] = {
        { "ajk", "aK" }, { "jk", "jk" }, { "xjj", "xJ" }, { "xjk", "xjk" }, { "ajb", "ajB" }, { "ab", "ab" },
    };
    for (const auto& [typed, expected] : cases)
    {
        std::string shown = " "; // with the characters that are held back
        input_automata automata;
        automata.set_binding_map(&map);
        automata.set_context_callback(
            [&](const context_match& condition) { return condition.key == "after_" + shown.substr(shown.size() - 1); });
        std::string text;
        for (const char* c = typed; *c; c++)
        {
            std::vector<match_result> results;
            automata.push(px_character_event_t{ uint32_t(*c) }, &results);
            for (const match_result& result : results)
                text +=
                    result.command.empty() ? std::string(1, char(result.event.character.code_point)) : result.command;
            shown += *c;
        }
        EXPECT_EQ(text, expected) << typed;
    }
}

TEST(KeyMap, LosesOnlyTheEntryThatIsBroken)
{
    std::string seventeen_keys = "'a'";
    for (int i = 0; i < 16; i++)
        seventeen_keys += ", 'a'";
    const std::string broken[] = {
        "7",
        "{'command': 'c'}",
        "{'keys': 'a', 'command': 'c'}",
        "{'keys': [], 'command': 'c'}",
        "{'keys': ['a', 1], 'command': 'c'}",
        "{'keys': [" + seventeen_keys + "], 'command': 'c'}",
        "{'keys': [''], 'command': 'c'}",
        "{'keys': ['a'], 'command': ''}",
        "{'keys': ['a'], 'command': 3}",
        "{'keys': ['a'], 'command': 'c', 'context': [3]}",
        "{'keys': ['a'], 'command': 'c', 'context': [{'key': 'k', 'operator': 'less'}]}",
    };
    for (const std::string& entry : broken)
    {
        const log_capture log;
        EXPECT_EQ(outcome(map_of(entry + ", {'keys': ['b'], 'command': 'B'}"), "ab"), "a.B!") << entry;
        EXPECT_THAT(log.lines(), testing::Contains(StartsWith("Unable to parse binding "))) << entry;
    }

    const log_capture log;
    const binding_map map =
        map_of("{'keys': ['ctrl+Up'], 'command': 'c'}, {'keys': ['a'], 'command': 'A', 'context': {}}");
    EXPECT_EQ(outcome(map, "a"), "A!");
    EXPECT_THAT(log.lines(),
                ElementsAre("Unknown key Up", R"(Unable to parse binding {"command": "c", "keys": ["ctrl+Up"]})",
                            "context must be an array"));
}

TEST(KeyMap, ReadsArgumentsAndConditions)
{
    const binding_map map =
        map_of("{'keys': ['a'], 'command': 'c', 'args': null, 'context': [{'key': 'k'},"
               "{'key': 't', 'operator': 'not_regex_contains', 'operand': 'x', 'match_all': true}]}");
    EXPECT_EQ(map.bindings().at(0).command, "c null");
    EXPECT_THAT(map.bindings()[0].context,
                ElementsAre(context_match{ "k", context_operator::equal, true, false },
                            context_match{ "t", context_operator::not_regex_contains, "x", true }));
}

TEST(KeyMap, FindsTheKeysThatAMenuShows)
{
    binding_map map = map_of("{'keys': ['a'], 'command': 'c'}, {'keys': ['b'], 'command': 'c'},"
                             "{'keys': ['c'], 'command': 'c', 'context': [{'key': 'k'}]}");
    const auto shown_for = [&](const char* command) {
        const binding* found = map.binding_for_command(command);
        return found ? char(found->keys[0].character) : '-';
    };
    EXPECT_EQ(shown_for("c"), 'b');
    EXPECT_EQ(shown_for("c {}"), '-');

    map.add_bindings_from(map_of("{'keys': ['b'], 'command': 'other'}"));
    EXPECT_EQ(shown_for("c"), 'a');
    map.add_simple_binding({ .character = 'a' }, "other");
    EXPECT_EQ(shown_for("c"), 'c');
    map.clear();
    EXPECT_EQ(shown_for("c"), '-');
}

// As on a German keyboard, where "/" is Shift+7 and "[" is AltGr+8.
TEST(InputAutomata, TakesKeysThatNothingIsBoundToForTheSignThatTheyWrite)
{
    constexpr uint32_t control = px_modifier_control, shift = px_modifier_shift;
    const px_key_event_t k{ true, 'k', control }, slash{ true, '7', control | shift, '/' },
        bracket{ true, '8', control, '[' }, percent{ true, '5', control | shift, '%' };
    const binding_map map =
        map_of("{'keys': ['ctrl+shift+5'], 'command': 'five'}, {'keys': ['ctrl+%'], 'command': '%'},"
               "{'keys': ['ctrl+['], 'command': '['}, {'keys': ['ctrl+/'], 'command': '/'},"
               "{'keys': ['ctrl+k', 'ctrl+/'], 'command': 'k/'},"
               "{'keys': ['ctrl+/', 'ctrl+k'], 'command': '/k', 'context': [{'key': 'yes'}]}");
    const struct
    {
        std::vector<px_key_event_t> keys;
        bool context;
        std::vector<std::string> expected;
    } cases[] = {
        { { slash }, false, { "/" } },     { { bracket }, false, { "[" } },  { { percent }, false, { "five" } },
        { { k, slash }, false, { "k/" } }, { { slash, k }, true, { "/k" } }, { { k, bracket }, false, { "", "[" } },
    };
    for (const auto& c : cases)
    {
        input_automata automata;
        automata.set_binding_map(&map);
        automata.set_context_callback([&](const context_match&) { return c.context; });
        std::vector<match_result> results;
        for (const px_key_event_t& key : c.keys)
            automata.push(key, &results);
        std::vector<std::string> commands;
        for (const match_result& result : results)
            commands.push_back(result.command);
        EXPECT_EQ(commands, c.expected) << &c - cases;
    }
}

TEST(InputAutomata, TakesTheLastBindingThatFits)
{
    const std::string x = "{'keys': ['x'], 'command': 'X'}", xy = "{'keys': ['x', 'y'], 'command': 'XY'}";
    const auto x_if = [](const std::string& key) {
        return "{'keys': ['x'], 'command': 'IF', 'context': [{'key': 'yes'}, {'key': '" + key + "'}]}";
    };
    const struct
    {
        std::string entries, typed, expected;
    } cases[] = {
        { xy + ',' + x, "xy", "X!y." },
        { x + ',' + xy, "xy", "!XY!" },
        { x + ',' + xy, "xz", "!Xz." },
        { xy, "xxy", "!x!XY!" },
        { x + ',' + x_if("yes"), "x", "IF!" },
        { x + ',' + x_if("no"), "x", "X!" },
        { x + ", {'keys': ['x', 'y'], 'command': 'XY', 'context': [{'key': 'no'}]}", "x", "X!" },
        { "{'keys': ['ctrl+k', '<character>'], 'command': 'K'}", "^q^^", "!Kq!!^!" },
        { "{'keys': ['k'], 'command': 'K'}, {'keys': ['ctrl+shift+k'], 'command': 'K'}", "^", "^." },
    };
    for (const auto& c : cases)
        EXPECT_EQ(outcome(map_of(c.entries), c.typed), c.expected) << c.entries;
}
