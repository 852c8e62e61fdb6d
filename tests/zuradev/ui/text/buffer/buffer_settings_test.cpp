#include "base/memory_arena.h"
#include "tests/support/main_loop.h"
#include "tests/support/value_literal.h"
#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "ui/settings/settings.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/reader_pool.h"

using BufferSettings = BufferTest;

namespace
{

SP<settings> layer(const std::string& text)
{
    return make_sp<settings>(parsed(text).as_map());
}

} // namespace

TEST_F(BufferSettings, AbsentAndUnfitValuesChangeNothing)
{
    buffer->apply(layer("{'tab_size': 2.9, 'auto_indent': false, 'match_brackets_angle': true, 'word_separators': '-',"
                        " 'default_line_ending': 'windows', 'fallback_encoding': 'DOS (CP 437)'}"));
    EXPECT_EQ(buffer->options.bracketMask, Parentheses | AngleBrackets);
    EXPECT_EQ(buffer->lineEnding(), LineEnding::Windows);

    buffer->apply(layer("{'tab_size': '8', 'auto_indent': 1}"));
    EXPECT_EQ(buffer->options.tabSize, 2);
    EXPECT_FALSE(buffer->options.autoIndent);
    EXPECT_EQ(buffer->options.wordSeparators, L"-");
    EXPECT_EQ(buffer->options.fallbackEncoding, FileEncoding::Cp437);
    EXPECT_EQ(buffer->options.bracketMask, Parentheses);
    EXPECT_EQ(buffer->lineEnding(), LineEnding::Unix);

    buffer->lineEnding(LineEnding::CR);
    buffer->apply(layer("{'tab_size': 0}"));
    EXPECT_EQ(buffer->options.tabSize, 1);
    EXPECT_EQ(buffer->lineEnding(), LineEnding::CR);
}

TEST_F(BufferSettings, ASessionFitsOnlyTheTextThatItWasWrittenFor)
{
    start(L"text");
    buffer->name = L"Notes";
    buffer->scratch = true;
    buffer->setReadOnly(true);
    buffer->lineEnding(LineEnding::Windows);
    const auto session = make_sp<settings>();
    buffer->writeSessionOptions(session);

    for (bool same : { true, false })
    {
        start(same ? L"text" : L"longer text");
        buffer->readSessionOptions(session);
        buffer->markDirty();
        EXPECT_EQ(buffer->description(), L"Notes");
        EXPECT_FALSE(buffer->isReadOnly());
        buffer->runFileLoadedCallbacks();
        EXPECT_EQ(buffer->isReadOnly(), same);
        EXPECT_EQ(buffer->lineEnding(), LineEnding::Unix); // the file tells that
    }
}

TEST_F(BufferSettings, FileLoadedCallbacksRunOnceInTheirOrder)
{
    const int gone = 0;
    buffer->addFileLoadedCallback(
        nullptr,
        [&] {
            buffer->addFileLoadedCallback(
                nullptr, [&] { heard += '3'; }, true);
        },
        false);
    buffer->addFileLoadedCallback(
        nullptr,
        [&] {
            heard += '2';
            buffer->clearCallbacksByTag(&gone);
        },
        false);
    buffer->addFileLoadedCallback(
        &gone, [&] { heard += '!'; }, false);
    buffer->addFileLoadedCallback(
        nullptr, [&] { heard += '1'; }, true);
    buffer->runFileLoadedCallbacks();
    EXPECT_EQ(heard, "12");
    buffer->runFileLoadedCallbacks();
    EXPECT_EQ(heard, "123");
}

TEST_F(BufferSettings, WordsToCompleteKeepTheirHyphens)
{
    start(L"font-size:x ");
    memory_arena arena(1024);
    std::vector<zevur::usubstring> words;
    buffer->extractWords(-1, 2, L"", words, &arena);
    ASSERT_EQ(words.size(), 1u);
    EXPECT_EQ(words[0], L"font-size");
}

TEST_F(BufferSettings, ALargeTextGetsItsGrammarWhileTheUserGoesOn)
{
    begin_reading_files();
    const std::string path = services.add_grammar("A", grammar_xml::grammar("a", grammar_xml::match("k", "kw")));
    const std::string mistaken = services.add_grammar("B", grammar_xml::grammar("b", grammar_xml::match("x", "x")));
    std::wstring text;
    for (int line = 0; line < 12'000; ++line)
        text += L"k" + std::wstring(100, L'x') + L"\n";
    start(text);

    buffer->syntax(fromUtf8(mistaken));
    buffer->syntax(fromUtf8(path));
    EXPECT_EQ(buffer->syntaxName(0), "text.plain ");
    buffer->insertCharacters(0, L"k");
    ASSERT_TRUE(run_until([&] { return buffer->syntaxName(0) == "a kw "; }));
    EXPECT_TRUE(buffer->str() == L"k" + text);
    buffer->undo();
    EXPECT_TRUE(buffer->str() == text);
    EXPECT_FALSE(buffer->isDirty());
}
