#include "zuradev/ui/text/editing/find_replace.h"

#include "base/process_locale.h"
#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"

#include <cwctype>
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

// The same searches, character by character.
struct SlowSearch
{
    bool isWord(SelectionRegion range, int64_t at) const
    {
        const wchar_t c = range.a <= at && at < range.b ? text[size_t(at)] : L' ';
        return c == '_' || std::iswalnum(wint_t(c));
    }

    bool isAt(int64_t begin, SelectionRegion range) const
    {
        const int64_t end = begin + std::ssize(wanted);
        const auto isSame = [&](wchar_t a, wchar_t b) {
            return a == b || (!(flags & FIND_CASE_SENSITIVE) && std::towlower(wint_t(a)) == std::towlower(wint_t(b)));
        };
        return end <= range.b && std::equal(wanted.begin(), wanted.end(), text.begin() + begin, isSame) &&
               (!(flags & FIND_WHOLE_WORD) || (!isWord(range, begin - 1) && !isWord(range, end)));
    }

    std::vector<SelectionRegion> matchesFrom(int64_t start) const
    {
        std::vector<SelectionRegion> found;
        for (const SelectionRegion region : within.empty() ? SelectionSet({ 0, std::ssize(text) }) : within)
            for (int64_t at = std::max(region.begin(), start); at < region.end(); ++at)
                if (isAt(at, { region.begin(), region.end() }))
                {
                    found.emplace_back(at, at + std::ssize(wanted));
                    at = found.back().b - 1;
                }
        return found;
    }

    // Behind the selection or, backwards, before it.
    std::optional<SelectionRegion> next(SelectionRegion selected) const
    {
        const std::vector<SelectionRegion> all = matchesFrom(0);
        // A search forwards begins here, and so may find one that overlaps those of a search from the start.
        const std::vector<SelectionRegion> behind = matchesFrom(selected.end());
        const bool reverse = flags & FIND_REVERSE;
        const auto found = std::ranges::lower_bound(reverse ? all : behind, reverse ? selected.begin() : selected.end(),
                                                    {}, &SelectionRegion::a);
        if (reverse ? found != all.begin() : found != behind.end())
            return reverse ? found[-1] : *found;
        return all.empty() || !(flags & FIND_WRAP) ? std::nullopt : std::optional(reverse ? all.back() : all.front());
    }

    std::wstring text, wanted;
    unsigned flags = 0;
    SelectionSet within;
};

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
        { "|x--a --a", next(L"--a", FIND_WHOLE_WORD), "x--a «--a»", "" },
        { "|ax xb b", next(L"a|b", FIND_WHOLE_WORD | FIND_REGEX), "ax xb «b»", "" },
        { "«a»aa", next(L"a"), "a«a»a", "" },
        { "a|\nb\n", next(L"$", FIND_REGEX), "a\nb|\n", "" },
        { "aa«a»", next(L"a", FIND_REVERSE), "a«a»a", "" },
        { "|aba", next(L"a", FIND_NO_SELECTION), "ab|a", "" },
        { "ab|", next(L"a"), "ab|", "Unable to find a" },
        { "ab|", next(L"a", FIND_WRAP), "«a»b", "Wrapped past end of file" },
        { "|aba", next(L"a", FIND_WRAP | FIND_REVERSE), "ab«a»", "Wrapped past end of file" },
        { "ab|", with(findFrom, everywhere, L"a", 2, false, 0u), "ab|", "Unable to find a" },
        { "a|aaaa", next(L"a", 0, middle), "a«a»aaa", "" },
        { "aaa«a»a", next(L"a", FIND_WRAP, middle), "a«a»aaa", "Wrapped past end of selection" },
        { "|abbba", next(L"a", FIND_WRAP, middle), "|abbba", "Unable to find a in selection" },
        { "|aaaaa", with(findAll, middle, L"a", 0u), "a«a»«a»«a»a", "Found 3 matches" },
        { "|ab", with(findAll, everywhere, L"b", 0u), "a«b»", "Found 1 match" },
        { "|ab", with(findAll, everywhere, L"c", FIND_WHOLE_WORD), "|ab", "Unable to find c" },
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
    const Operation shorten = replaceNext(L"ab", L"b", FIND_REVERSE | FIND_WRAP);
    const Operation halve = replaceNext(L"aa", L"a", FIND_WRAP, SelectionSet({ 0, 4 }));
    const Operation swap = replaceNext(L"(\\w)(\\d)", L"$2$1", FIND_REGEX | FIND_REVERSE);
    expectEdits({
        { "|xa a", { doubleIt }, "x«a» a" },
        { "|xa a", { doubleIt, doubleIt }, "xaa «a»" },
        { "a «a»", { replaceNext(L"a", L"aa", FIND_REVERSE) }, "«a» aa" },
        { "a1 b2 c3|", { swap, swap, swap }, "«a1» 2b 3c" },
        // The new text is no part of the next match, but what follows it is.
        { "a«ab»", { shorten }, "ab|" },
        { "ab a«ab»", { shorten }, "«ab» ab" },
        { "«aa»aa", { halve }, "a«aa»" },
        { "a«ab»", { replaceNext(L"ab", L"b", FIND_REVERSE | FIND_WRAP, SelectionSet({ 0, 3 })) }, "ab|" },
        { "«a»ba a", { replaceNext(L"a", L"long", 0, SelectionSet({ 0, 3 })) }, "longb«a» a" },
        { "a\nb|", { replaceEach(L"^", L"> ", FIND_REGEX) }, "> a\n> b|" },
        { "aaaa|", { replaceEach(L"a", L"b", 0, SelectionSet({ 1, 3 })) }, "abba|" },
        { "a\nb|", { replaceNext(L"$", L";", FIND_REGEX) }, "a\nb;|" },
        { "a ab|", { replaceEach(L"a", L"$1\\n", FIND_WHOLE_WORD) }, "$1\\n ab|" },
        { "foo Foo FOO f_O|",
          { replaceEach(L"f.o", L"quUx", FIND_REGEX | FIND_PRESERVE_CASE) },
          "quux Quux QUUX quUx|" },
        { "to_do TO_DO To_do|", { replaceEach(L"to_do", L"not_yet", FIND_PRESERVE_CASE) }, "not_yet NOT_YET Not_yet|" },
    });
    expectEdits({ { "a|", { replaceEach(L"a", L"\t") }, "\t|" } }, "{'translate_tabs_to_spaces': true}");
}

// One by one, forwards and backwards, a search goes through what it finds and replaces all at once.
TEST_F(Find, AgreesOnMatchesWithoutCharacters)
{
    const struct
    {
        const char* text; // with the regions to search
        const wchar_t* pattern;
        const char* replaced;
    } cases[] = {
        // Whole lines are selected up to where the next begins.
        { "«a\nb\n»c", L"^", "[]a\n[]b\nc" },
        { "«a\nb\n»c", L"$", "a[]\nb[]\nc" },
        { "«a\n\n»\nb", L"^$", "a\n[]\n\nb" },
        { "«a \nb \n»c", L"\\s*$", "a[ ]\nb[ ]\nc" },
        { "«xa\n»x", L"x*", "[x]a[]\nx" },
        { "«a;\n\n»\nb", L"\\n+", "a;[\n\n]\nb" },
        { "«a\n»b\n«c\n»", L"$", "a[]\nb\nc[]\n" },
        { "a«b\nc»d", L"^|$", "a[]b[]\n[]c[]d" },
        { "a\n«b»", L"$", "a\nb[]" },
        { "|a\n", L"^", "[]a\n[]" },
        { "|a\n", L"^$", "a\n[]" },
        { "|a \n\nb\n", L"\\s*$", "a[ \n]\nb[\n]" },
        { "|xxa", L"x*", "[xx]a[]" },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(std::string(c.text) + " " + toUtf8(c.pattern));
        view_fixture f(c.text);
        SelectionSet within = f.view->selectionSet();
        within.removeEmptySelectionRegions();
        ASSERT_TRUE(findAll(f.view, within, c.pattern, FIND_REGEX));
        const SelectionSet all = f.view->selectionSet();
        for (const bool reverse : { false, true })
            for (size_t i = 0; i < all.size(); ++i)
            {
                const size_t next = (i + (reverse ? all.size() - 1 : 1)) % all.size();
                EXPECT_TRUE(isMatch(f.view, all[i], c.pattern, FIND_REGEX)) << all[i];
                f.view->mutableSelectionSet() = SelectionSet(all[i]);
                find(f.view, within, c.pattern, FIND_REGEX | FIND_WRAP | (reverse ? FIND_REVERSE : 0));
                EXPECT_EQ(f.view->selectionSet(), SelectionSet(all[next]))
                    << (reverse ? "before " : "behind ") << all[i];
            }
        replaceAll(f.view, within, c.pattern, L"[$&]", FIND_REGEX);
        EXPECT_EQ(f.text(), c.replaced);
    }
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

TEST_F(Find, AgreesWithASlowSearch)
{
    init_process_locale();
    // Some of these letters share a small one.
    static const std::wstring pieces[] = { L"a", L"A", L"ab ", L"\n", L"_", L".", L"(",          L"$1",
                                           L"ß", L"ẞ", L"İ",   L"i",  L"I", L"ı", L"k",          L"\u212A",
                                           L"é", L"É", L"σ",   L"ς",  L"Σ", L"ǅ", L"\U00010400", L"\U00010428" };
    random_input random;
    view_fixture f;
    do
    {
        const size_t kinds = 1 + random.below(6), first = random.below(std::size(pieces));
        const auto someText = [&](size_t count) {
            std::wstring text;
            while (count-- > 0)
                text += pieces[(first + random.below(kinds)) % std::size(pieces)];
            return text;
        };
        SlowSearch slow{ someText(random.below(30)), someText(1 + random.below(3)) };
        for (const unsigned flag : { FIND_CASE_SENSITIVE, FIND_WHOLE_WORD, FIND_REVERSE, FIND_WRAP })
            slow.flags |= random.one_in(2) ? flag : 0;
        const auto somewhere = [&] { return int64_t(random.below(slow.text.size() + 1)); };
        for (size_t count = random.below(4); count > 0; --count)
            slow.within.add({ somewhere(), somewhere() });
        slow.within.removeEmptySelectionRegions();
        const SelectionRegion selected(somewhere(), somewhere());

        f.reset("");
        f.buffer->storage().insertCharacters(0, slow.text);
        const auto select = [&] { f.view->mutableSelectionSet() = SelectionSet(selected); };
        const auto expectSelected = [&](const std::vector<SelectionRegion>& expected) {
            const SelectionSet& found = f.view->selectionSet();
            EXPECT_EQ(std::vector(found.begin(), found.end()), expected)
                << toUtf8(slow.wanted) << " with " << slow.flags << " from " << selected << " in " << toUtf8(slow.text)
                << testing::PrintToString(std::vector(slow.within.begin(), slow.within.end()));
        };
        select();
        find(f.view, slow.within, slow.wanted, slow.flags);
        expectSelected({ slow.next(selected).value_or(selected) });

        const std::vector<SelectionRegion> all = slow.matchesFrom(0);
        select();
        findAll(f.view, slow.within, slow.wanted, slow.flags);
        expectSelected(all.empty() ? std::vector{ selected } : all);

        const std::wstring format = someText(random.below(4));
        std::wstring replaced = slow.text;
        for (size_t i = all.size(); i-- > 0;)
            replaced.replace(size_t(all[i].a), slow.wanted.size(), format);
        select();
        replaceAll(f.view, slow.within, slow.wanted, format, slow.flags);
        EXPECT_EQ(f.text(), toUtf8(replaced));
        if (all.empty())
            continue;
        f.buffer->undo();
        EXPECT_EQ(f.text(), toUtf8(slow.text));
        expectSelected({ selected });
    } while (random.has_time() && !HasFailure());
}

} // namespace
