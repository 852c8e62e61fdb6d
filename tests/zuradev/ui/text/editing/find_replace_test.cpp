#include "zuradev/ui/text/editing/find_replace.h"

#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"

#include <gmock/gmock.h>

namespace
{

const SelectionSet everywhere;

Operation next(const wchar_t* text, unsigned flags = 0, SelectionSet within = {})
{
    return with(find, within, text, flags);
}

Operation replaceNext(const wchar_t* text, const wchar_t* format, unsigned flags = 0, SelectionSet within = {})
{
    return with(replace, within, text, format, flags);
}

Operation replaceEach(const wchar_t* text, const wchar_t* format, unsigned flags = 0, SelectionSet within = {})
{
    return with(replaceAll, within, text, format, flags);
}

class Find : public testing::Test
{
protected:
    static std::string status() { return toUtf8(NotificationManager::instance()->statusMessage()); }

    engine_fixture engine;
};

TEST_F(Find, SelectsAndReports)
{
    const SelectionSet middle({ 1, 4 });
    const struct
    {
        const char* before;
        Operation operation;
        const char *after, *status;
    } cases[] = {
        { "|axb A.B", next(L"a.b"), "axb «A.B»", "" },
        { "|A a", next(L"a", FIND_CASE_SENSITIVE), "A «a»", "" },
        { "|axb a.bc a.b", next(L"a.b", FIND_WHOLE_WORD), "axb a.bc «a.b»", "" },
        { "«a»aa", next(L"a"), "a«a»a", "" },
        { "a|\nb\n", next(L"$", FIND_REGEX), "a\nb|\n", "" },
        { "aa«a»", next(L"a", FIND_REVERSE), "a«a»a", "" },
        { "|aba", next(L"a", FIND_NO_SELECTION), "ab|a", "" },
        { "ab|", next(L"a"), "ab|", "Unable to find a" },
        { "ab|", next(L"a", FIND_WRAP), "«a»b", "Wrapped past end of file" },
        { "|aba", next(L"a", FIND_WRAP | FIND_REVERSE), "ab«a»", "Wrapped past end of file" },
        { "ab|", with(findFrom, everywhere, L"a", 2, false, 0u), "«a»b", "" },
        { "a|aaaa", next(L"a", 0, middle), "a«a»aaa", "" },
        { "aaa«a»a", next(L"a", FIND_WRAP, middle), "a«a»aaa", "Wrapped past end of selection" },
        { "|abbba", next(L"a", FIND_WRAP, middle), "|abbba", "Unable to find a in selection" },
        { "|aaaaa", with(findAll, middle, L"a", 0u), "a«a»«a»«a»a", "Found 3 matches" },
        { "|ab", with(findAll, everywhere, L"b", 0u), "a«b»", "Found 1 match" },
        { "|ab", with(findAll, everywhere, L"c", FIND_WHOLE_WORD), "|ab", "Unable to find \\bc\\b" },
        { "a a|", replaceEach(L"a", L"bb"), "bb bb|", "Made 2 replacements" },
        { "|ab", replaceEach(L"b", L""), "|a", "Made 1 replacement" },
    };
    for (const auto& c : cases)
    {
        view_fixture f(c.before);
        NotificationManager::instance()->statusMessage(L"old");
        c.operation(f.view);
        EXPECT_EQ(f.marked(), c.after) << &c - cases;
        EXPECT_EQ(status(), c.status) << &c - cases;
    }
}

TEST_F(Find, Replaces)
{
    const Operation doubleIt = replaceNext(L"a", L"aa");
    const Operation swap = replaceNext(L"(\\w)(\\d)", L"$2$1", FIND_REGEX | FIND_REVERSE);
    expectEdits({
        { "|xa a", { doubleIt }, "x«a» a" },
        { "|xa a", { doubleIt, doubleIt }, "xaa «a»" },
        { "a «a»", { replaceNext(L"a", L"aa", FIND_REVERSE) }, "«a» aa" },
        { "a1 b2 c3|", { swap, swap, swap }, "«a1» 2b 3c" },
        { "«a»ba a", { replaceNext(L"a", L"long", 0, SelectionSet({ 0, 3 })) }, "longb«a» a" },
        { "a\nb|", { replaceEach(L"^", L"> ", FIND_REGEX) }, "> a\n> b|" },
        { "aaaa|", { replaceEach(L"a", L"b", 0, SelectionSet({ 1, 3 })) }, "abba|" },
        { "a ab|", { replaceEach(L"a", L"$1\\n", FIND_WHOLE_WORD) }, "$1\\n ab|" },
        { "foo Foo FOO f_O|",
          { replaceEach(L"f.o", L"quUx", FIND_REGEX | FIND_PRESERVE_CASE) },
          "quux Quux QUUX quUx|" },
    });
    expectEdits({ { "a|", { replaceEach(L"a", L"\t") }, "\t|" } }, "{'translate_tabs_to_spaces': true}");
}

TEST_F(Find, ReplacesAllInOneStepOrNotAtAll)
{
    view_fixture f("a a a");
    replaceAll(f.view, everywhere, L"a", L"b", 0);
    f.buffer->undo();
    EXPECT_EQ(f.text(), "a a a");

    f.buffer->setReadOnly(true);
    NotificationManager::instance()->clearStatusMessage();
    replaceAll(f.view, everywhere, L"a", L"b", 0);
    EXPECT_EQ(status(), "");
}

TEST_F(Find, SaysWhatIsWrongWithAPattern)
{
    const std::pair<Operation, const char*> cases[] = {
        { next(L"(", FIND_REGEX | FIND_WRAP), " in regular expression (" },
        { with(findAll, everywhere, L"(", FIND_REGEX), " in regular expression (" },
        // It has a match by then. On a slow machine its time is up before its steps are.
        { replaceEach(L"b|(a*)*\\1x", L"", FIND_REGEX), " regular expression " },
    };
    const std::string text = "|b " + std::string(60, 'a');
    for (const auto& [operation, message] : cases)
    {
        view_fixture f(text);
        operation(f.view);
        EXPECT_EQ(f.marked(), text);
        EXPECT_THAT(status(), testing::HasSubstr(message));
    }
}

} // namespace
