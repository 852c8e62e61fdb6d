#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/token/storage_test.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/text_loader.h"

namespace
{

// Edits a storage and a plain string alike.
class RandomEdits : public StorageTest
{
protected:
    std::wstring randomText(size_t pieces)
    {
        using namespace std::literals;
        static constexpr std::wstring_view words[] = { L"a", L"word ", L"if",         L" ",      L"\t",   L".",
                                                       L"(", L"é",     L"\U0001F600", L"\xD800", L"\0"sv, L"\r" };
        static constexpr std::wstring_view delimiters[] = { L"/*",  L"*/",  L"\"", L"#", L"{", L"}", L"}",
                                                            L"<<A", L"<<B", L"A",  L"B", L"*", L"/" };
        std::wstring result;
        while (pieces-- > 0)
        {
            if (random.one_in(piecesPerLine))
                result += L'\n';
            else
                result += random.one_in(piecesPerDelimiter) ? random.pick(delimiters) : random.pick(words);
        }
        return result;
    }

    // Often near the last one, as when typing, and often at either end.
    int64_t randomPosition()
    {
        switch (random.below(8))
        {
        case 0: return storage.clamped(random.below(3));
        case 1: return storage.clamped(storage.size() - random.below(3));
        case 2:
        case 3: return storage.clamped(lastEdit + random.below(7) - 3);
        default: return random.below(text.size() + 1);
        }
    }

    void replace(int64_t position, size_t length, const std::wstring& added)
    {
        length = std::min(length, text.size() - position);
        storage.eraseCharacters({ position, position + int64_t(length) });
        storage.insertCharacters(position, added);
        text.replace(position, length, added);
        lastEdit = position;
    }

    void changeGrammar()
    {
        if (storage.syntaxName().empty() || random.one_in(2))
            storage.syntax(codeGrammar);
        else
            storage.syntax(NewSyntaxManager::instance()->defaultSyntax());
    }

    void expectRowAndColumn(int64_t position)
    {
        std::wstring_view before = std::wstring_view(text).substr(0, position);
        int row = int(std::ranges::count(before, L'\n'));
        int column = int(position - (before.rfind(L'\n') + 1));
        EXPECT_EQ(storage.extractRowColumn(position), std::pair(row, column));
        EXPECT_EQ(storage.extractTextPoint(row, column), position);
        EXPECT_EQ(storage.character(position), text[position]);
    }

    void expectLexedUpTo(int64_t position)
    {
        storage.updateLexerState(position);
        EXPECT_TRUE(isLexed(text, position));
        expectRowAndColumn(randomPosition());
    }

    random_input random{ 3 };
    size_t piecesPerLine = 6;
    size_t piecesPerDelimiter = 8;
    std::wstring text;
    int64_t lastEdit = 0;
};

} // namespace

TEST_F(RandomEdits, KeepTheTextAndItsLexing)
{
    size_t wantedSize = 0;
    int operations = 0;
    for (; (operations < 200'000 || random.has_time()) && !HasFailure(); ++operations)
    {
        // From a few characters to a tree of some dozen nodes.
        if (operations % 4000 == 0)
            wantedSize = size_t(8) << random.below(13);

        size_t scale = random.one_in(300) ? wantedSize / 2 : 3;
        bool shouldGrow = text.size() < wantedSize;
        size_t erased = !shouldGrow || random.one_in(4) ? 1 + random.below(scale * 2) : 0;
        size_t added = shouldGrow || random.one_in(4) ? 1 + random.below(scale) : 0;
        replace(randomPosition(), erased, randomText(added));

        ASSERT_EQ(storage.size(), std::ssize(text));
        int64_t from = storage.clamped(lastEdit - 8);
        ASSERT_EQ(storage.substr({ from, from + 16 }), text.substr(from, 16));

        if (random.one_in(5000))
            changeGrammar();
        if (random.one_in(20 + text.size() / 4))
            expectLexedUpTo(randomPosition());
    }
    expectLexedUpTo(storage.size());
    std::cout << operations << " operations\n";
}

TEST_F(RandomEdits, KeepLongLinesThatAreLexedLater)
{
    for (int round = 0; (round < 1500 || random.has_time()) && !HasFailure(); ++round)
    {
        piecesPerLine = size_t(8) << random.below(7);
        storage.beginEdits();
        for (size_t edits = random.below(random.one_in(50) ? 3000 : 12); edits > 0; --edits)
        {
            size_t scale = random.one_in(6) ? 400 : 3;
            size_t erased = random.below(text.size() > 2000 ? 4 * scale : scale);
            int64_t position = randomPosition();
            if (random.one_in(4))
                position = storage.clamped(int64_t(text.find(L'\n', position)) + random.below(2));
            replace(position, erased, randomText(random.below(scale)));
            ASSERT_EQ(storage.countNewlines(), std::ranges::count(text, L'\n'));
            if (random.one_in(20))
                expectLexedUpTo(randomPosition());
        }
        storage.endEdits();
        storage.check();
        if (random.one_in(3))
            expectLexedUpTo(randomPosition());
    }
}

TEST_F(RandomEdits, LinesReturnAsTheyWereToWhatIsThereNow)
{
    for (int round = 0; (round < 500 || random.has_time()) && !HasFailure(); ++round)
    {
        replace(randomPosition(), random.below(text.size() > 10'000 ? 3000 : 30), randomText(random.below(600)));
        const int64_t from = randomPosition();
        const SelectionRegion region(from, storage.clamped(from + int64_t(random.below(4000))));
        const SelectionRegion lines = storage.linesWithin(region);
        if (lines.empty())
            continue;

        // The order in which a long erasure is made and undone.
        const std::wstring before = text;
        DetachedLines taken = storage.takeLines(lines);
        ASSERT_EQ(taken.str(), text.substr(size_t(lines.a), size_t(lines.size())));
        text.erase(size_t(lines.a), size_t(lines.size()));
        storage.check();
        const size_t rest = size_t(region.size() - lines.size());
        const std::wstring ends = text.substr(size_t(region.a), rest);
        replace(region.a, rest, L"");
        if (random.one_in(2))
            expectLexedUpTo(randomPosition());
        if (random.one_in(20))
            changeGrammar();
        const std::wstring opening = random.one_in(4) ? L"/*" : L"";
        replace(0, 0, opening);
        replace(region.a + std::ssize(opening), 0, ends);
        storage.returnLines(lines.a + std::ssize(opening), std::move(taken));
        text = opening + before;
        expectLexedUpTo(randomPosition());
    }
    expectLexedUpTo(storage.size());
}

TEST_F(RandomEdits, LinesThatWereMadeApartJoinTheText)
{
    for (int round = 0; round < 100 && !HasFailure(); ++round)
    {
        replace(randomPosition(), 0, randomText(random.below(600)) + L'\n');
        std::wstring added = randomText(round == 0 ? 100'000 : random.below(600)) + L'\n';
        std::erase(added, L'\xD800');
        const int64_t position = storage.extractTextPoint(1 + int(random.below(storage.countNewlines())), 0);
        storage.returnLines(position, storage.makeLines(toUtf8(added)));
        text.insert(size_t(position), added);
        storage.check();
        expectLexedUpTo(randomPosition());
    }
    expectLexedUpTo(storage.size());
}

TEST_F(RandomEdits, ALoaderGivesTheSameTokens)
{
    // Words that a copy with one byte for each character might mix up, and lengths around that of its key.
    static const std::wstring alike[] = { L"ÿ ",
                                          L"ǿ ",
                                          L"a ",
                                          L"š ",
                                          L"a.",
                                          std::wstring(L"a\0.", 3),
                                          L"\xFFFFFF61 ",
                                          L"fifteen_letters ",
                                          L"sixteen_letters_ ",
                                          L"sixteen_letters_.",
                                          L"\t\t",
                                          L"  ",
                                          L"-",
                                          L"<",
                                          L">",
                                          L"[",
                                          L"]",
                                          L")" };
    for (size_t size : { 0, 100, 500'000 })
    {
        for (text.clear(); text.size() < size;)
            text += random.one_in(2) ? randomText(3) : random.pick(alike);
        if (size > maxLexedLineLength)
        {
            text.insert(size / 2, repeated(L"a long line ", maxLexedLineLength / 8));
            text.insert(size / 3, 3 * Token::maxLength, L'x');
        }
        for (SP<NewSyntax> grammar :
             { NewSyntaxManager::instance()->load(codeGrammar), NewSyntaxManager::instance()->defaultSyntax() })
        {
            storage.clear();
            storage.syntax(grammar);
            TextLoader(storage).append(text); // as a read that is cancelled
            storage.check();

            storage.clear();
            TextLoader loader(storage);
            for (size_t at = 0, length; at < text.size(); at += length)
                loader.append(std::wstring_view(text).substr(at, length = random.below(size_t(2) << random.below(17))));
            loader.finish();
            EXPECT_TRUE(isLexed(text)) << size;
        }
    }
}

TEST_F(RandomEdits, KeepLinesBeyondTheLexersLimit)
{
    constexpr size_t limit = maxLexedLineLength;
    piecesPerLine = limit;
    piecesPerDelimiter = limit / 10;
    for (int round = 0; (round < 30 || random.has_time()) && !HasFailure(); ++round)
    {
        while (text.size() < 2 * limit)
            replace(randomPosition(), 0, randomText(random.below(limit)));

        bool together = round % 2 == 0;
        if (together)
            storage.beginEdits();
        for (size_t edits = 1 + random.below(3); edits > 0; --edits)
        {
            int64_t position = randomPosition();
            if (random.one_in(2))
                position = storage.clamped(storage.extractTextPoint(int(random.below(3)), limit) + random.below(5) - 2);
            size_t erased = random.one_in(10) ? random.below(2 * limit) : random.below(3);
            const wchar_t* additions[] = { L"", L"x", L" ", L"\n", L"/*", L"*/", L"#", L"\"" };
            replace(position, erased, random.pick(additions));
        }
        if (together)
            storage.endEdits();
        expectLexedUpTo(randomPosition());
    }
    expectLexedUpTo(storage.size());
}
