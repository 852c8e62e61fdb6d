#include "tests/support/log_capture.h"
#include "tests/zuradev/ui/text/token/storage_test.h"
#include "zuradev/ui/text/lexer/lex.h"

#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

using Editing = StorageTest;

TEST_F(Editing, StaysWithinTheText)
{
    setText(L"abcdef");
    storage.insertCharacters(-1, L"x");
    storage.insertCharacters(7, L"x");
    storage.eraseCharacters({ 3, 3 });
    storage.eraseCharacters({ 7, 9 });
    EXPECT_EQ(storage.characters(), L"abcdef");

    storage.eraseCharacters({ 99, 5 });
    storage.eraseCharacters({ -5, 1 });
    EXPECT_EQ(storage.characters(), L"bcde");
    storage.eraseCharacters({ 0, 4 });
    EXPECT_EQ(storage.countTokens(), 0u);
}

TEST_F(Editing, LexesTheLinesBelowOnlyAsFarAsTheyAreRead)
{
    setText(L"a\nb\nc\nd */\ne\n");
    storage.insertCharacters(0, L"if ");
    EXPECT_THAT(storage.lexerDiscontinuities(), IsEmpty());

    storage.insertCharacters(0, L"/*");
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(7));
    storage.updateLexerState(6);
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(7));

    EXPECT_EQ(storage.name(7), "source.x comment.block ");
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(9));

    storage.updateLexerState(11);
    EXPECT_THAT(storage.lexerDiscontinuities(), IsEmpty()) << "the comment ends, and the states agree again";
    EXPECT_TRUE(isLexed(L"/*if a\nb\nc\nd */\ne\n"));
}

TEST_F(Editing, DiscontinuitiesFollowEdits)
{
    setText(L"a\nb\nc\nd\n");
    storage.insertCharacters(4, L"{");
    storage.insertCharacters(0, L"\"");
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(3, 8));
    storage.insertCharacters(3, L"bb");
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(3, 10));
    storage.eraseCharacters({ 0, 1 });
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(9));
}

TEST_F(Editing, AnotherGrammarLexesEverything)
{
    setText(L"a\nif\n");
    storage.insertCharacters(0, L"{");
    EXPECT_EQ(storage.syntaxName(), codeGrammar);
    EXPECT_EQ(storage.syntaxDescription(), L"Code");
    storage.syntax(L"");
    storage.syntax(codeGrammar);
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(3)) << "neither was a change";

    TokenStorage plain(L"text");
    storage.syntax(&plain);
    EXPECT_THAT(storage.lexerDiscontinuities(), IsEmpty());
    EXPECT_EQ(storage.name(3), "text.plain ");
    EXPECT_TRUE(isLexed(L"{a\nif\n"));
}

TEST_F(Editing, OutlivesChangesOfItsGrammarFile)
{
    setText(L"/* a\nb");
    services.write("User/Code.tmLanguage", "no longer a grammar");
    storage.insertCharacters(6, L" */ if");
    EXPECT_EQ(storage.name(10), "source.x keyword ") << "it holds the last reference to the old grammar";

    log_capture log;
    storage.syntax(codeGrammar);
    EXPECT_EQ(storage.name(10), "text.plain ");
    EXPECT_TRUE(isLexed(L"/* a\nb */ if"));
}

TEST_F(Editing, HoldsAnyCharacters)
{
    std::wstring binary;
    for (unsigned i = 0; i < 20'000; ++i)
        binary += wchar_t(i * i % 256);
    binary += { 0xD800, 0xDFFF, 0x10FFFF, 0x110000, -1 };
    setText(binary);
    EXPECT_TRUE(isLexed(binary));
}

TEST_F(Editing, AVeryLongLineIsLexedOnlyWhereItIsEditedOrRead)
{
    std::wstring text = repeated(L"some words ", maxLexedLineLength / 3) + L"\nnext";
    for (size_t at = 0; at < text.size(); at += 70'001)
        storage.insertCharacters(storage.size(), std::wstring_view(text).substr(at, 70'001));
    EXPECT_TRUE(isLexed(text)) << "appended in pieces, as a file is read";

    // A line comment leaves the state alone, but not the scope of the tail.
    storage.insertCharacters(0, L"#");
    text.insert(0, L"#");
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(testing::Lt(maxLexedLineLength + 20)));
    EXPECT_EQ(storage.name(200'000), "source.x comment.line ");
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(testing::Lt(200'020)));

    storage.updateLexerState(storage.size());
    EXPECT_TRUE(isLexed(text));
    EXPECT_EQ(storage.extractRowColumn(300'000), std::pair(0, 300'000));
}

TEST_F(Editing, ManyEditsInALongLineLexItOnce)
{
    auto lastScope = [&] { return scopeText(std::prev(storage.tokens().end())->scope()); };
    setText(repeated(L"a ", 1000));
    storage.beginEdits();
    storage.beginEdits();
    storage.insertCharacters(0, L"#");
    storage.insertCharacters(100, L"b");
    storage.endEdits();
    EXPECT_EQ(lastScope(), "source.x ");
    EXPECT_EQ(storage.name(1500), "source.x comment.line ") << "a question has it lexed";

    storage.eraseCharacters({ 0, 1 });
    storage.insertCharacters(99, L"\n");
    storage.eraseCharacters({ 99, 101 });
    EXPECT_EQ(lastScope(), "source.x comment.line ");
    storage.endEdits();
    EXPECT_TRUE(isLexed(repeated(L"a ", 1000)));
}

TEST_F(Editing, AVeryLongWordIsNotCopiedByAnEdit)
{
    std::wstring text(5 * maxLexedLineLength, L'x');
    setText(text);
    size_t bytesBefore = storage.tokenTable().allocatedBytes();
    storage.insertCharacters(300'000, L"y");
    EXPECT_LT(storage.tokenTable().allocatedBytes(), bytesBefore + 100'000);
    EXPECT_TRUE(isLexed(text.insert(300'000, L"y")));
}

TEST_F(Editing, SharesItsGrammarWithReadingThreads)
{
    std::wstring piece = L"{ if \"a\" /* b */\n<<A\nc\nA }\n";
    uint32_t tokensRead = 0;
    std::thread reader([&] {
        TokenStorage fresh;
        fresh.syntax(codeGrammar);
        for (int i = 0; i < 300; ++i)
            fresh.insertCharacters(fresh.size(), piece);
        tokensRead = fresh.countTokens();
    });
    for (int i = 0; i < 300; ++i)
        storage.insertCharacters(0, piece);
    reader.join();

    EXPECT_TRUE(isLexed(repeated(piece, 300)));
    EXPECT_EQ(tokensRead, storage.countTokens());
}
