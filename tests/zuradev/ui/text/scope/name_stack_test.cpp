#include "zuradev/ui/text/scope/name_stack.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(StringIdTable, NumbersEachTextOnce)
{
    memory_arena arena(64);
    StringIdTable table(arena);
    std::vector<std::string> texts = { "", std::string(1, '\0'), std::string(2000, 'x') };
    for (int i = 0; i < 200; ++i)
        texts.push_back(std::to_string(i));

    for (int pass = 0; pass < 2; ++pass)
        for (size_t i = 0; i < texts.size(); ++i)
        {
            InternedString entry = table.lookup(texts[i]);
            EXPECT_EQ(entry->id, int(i));
            EXPECT_EQ(entry->text().str(), texts[i]);
        }
}

TEST(StringIdTable, ACopySharesEntriesAndGoesItsOwnWay)
{
    memory_arena arena(64), copyArena(64);
    StringIdTable source(arena);
    InternedString name = source.lookup("name");

    StringIdTable copy(source, copyArena);
    EXPECT_EQ(copy.lookup("name"), name);
    EXPECT_EQ(copy.lookup("new")->id, 1);
    EXPECT_EQ(source.lookup("other")->id, 1);
}

TEST(StringIdTable, EntriesPrint)
{
    memory_arena arena(64);
    InternedString entry = StringIdTable(arena).lookup("é");
    EXPECT_EQ((std::ostringstream() << entry << InternedString()).str(), "é(null)");
    EXPECT_EQ((std::wostringstream() << entry << InternedString()).str(), L"é(null)");
}

TEST(NameStack, TheSameNamesAreTheSameStackHoweverTheyWerePushed)
{
    memory_arena arena(64);
    StringIdTable table(arena);
    std::string scratch;
    auto push = [&](NameStack stack, const char* name) {
        return pushNameElement(table, stack, table.lookup(name), scratch);
    };

    NameStack x = push(nullptr, "x");
    EXPECT_EQ(push(push(x, "a"), "b"), table.lookup("x a b "));
    EXPECT_EQ(pushNameStack(table, x, push(nullptr, "a b"), scratch), table.lookup("x a b "));

    EXPECT_EQ(push(x, ""), x);
    EXPECT_EQ(pushNameElement(table, x, nullptr, scratch), x);
    EXPECT_EQ(pushNameStack(table, x, nullptr, scratch), x);
    EXPECT_EQ(pushNameStack(table, nullptr, x, scratch), x);
}
