#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/token/storage_test.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

using testing::ElementsAre;

namespace
{

// Buffers of its own, over the tokens of the storage.
class TokenTree : public StorageTest
{
protected:
    TokenTree()
    {
        setText(L"a\nbb ccc");
        std::ranges::copy(storage.tokens().first()->items(), std::back_inserter(alphabet));
    }

    TokenStorage::TokenIterator at(size_t index) const
    {
        TokenBuffer* node = buffers.first();
        for (; index >= node->tokenCount() && node->next; node = node->next)
            index -= node->tokenCount();
        return { node, uint32_t(index) };
    }

    std::vector<uint32_t> nodeSizes() const
    {
        std::vector<uint32_t> sizes;
        for (const TokenBuffer* node = buffers.first(); node; node = node->next)
            sizes.push_back(node->tokenCount());
        return sizes;
    }

    std::vector<TokenId> some(size_t count) const { return std::vector(count, alphabet[0]); }

    std::vector<TokenId> alphabet;
    TokenStorage::Buffers buffers{ { &storage } };
};

} // namespace

TEST_F(TokenTree, SplitsAndMergesNodes)
{
    buffers.insert(buffers.end(), some(1000));
    EXPECT_THAT(nodeSizes(), ElementsAre(494, 494, 12));

    buffers.insert(at(494 + 400), some(1));
    EXPECT_THAT(nodeSizes(), ElementsAre(494, 401, 106)) << "the rest fits into the next node";
    buffers.insert(at(100), some(1));
    EXPECT_THAT(nodeSizes(), ElementsAre(101, 394, 401, 106)) << "the rest needs a new one";
    buffers.erase(at(100), at(101));
    EXPECT_THAT(nodeSizes(), ElementsAre(100, 394, 401, 106));
    buffers.erase(at(99), at(100));
    EXPECT_THAT(nodeSizes(), ElementsAre(493, 401, 106));

    buffers.erase(buffers.begin(), buffers.end());
    EXPECT_THAT(nodeSizes(), ElementsAre(0));
}

TEST_F(TokenTree, StaysBalancedAndInOrder)
{
    random_input random(1);
    std::vector<TokenId> expected;
    for (int round = 0; round < 300 || random.has_time(); ++round)
    {
        size_t scale = size_t(4) << random.below(12);
        size_t from = random.below(expected.size() + 1);
        size_t to = std::min(from + random.below(expected.size() > 30'000 ? 2 * scale : scale / 2), expected.size());
        std::vector<TokenId> added(random.below(scale));
        std::ranges::generate(added, [&] { return random.pick(alphabet); });

        auto result = buffers.replace(at(from), at(to), added);
        expected.insert(expected.erase(expected.begin() + from, expected.begin() + to), added.begin(), added.end());

        buffers.check();
        ASSERT_TRUE(result == at(from));
        std::vector<TokenId> actual;
        int64_t offset = 0;
        for (const TokenBuffer* node = buffers.first(); node; node = node->next)
        {
            ASSERT_EQ(node->calculateCharacterOffset(), std::exchange(offset, offset + node->characters));
            actual.insert(actual.end(), node->items().begin(), node->items().end());
        }
        ASSERT_EQ(actual, expected);
    }
}

TEST_F(TokenTree, TokensAreSharedAndKnowTheirKind)
{
    setText(L"a a \t\t  # a ");
    std::vector<const Token*> tokens;
    storage.dumpTokens(tokens);
    ASSERT_THAT(tokenTexts(), ElementsAre(L"a ", L"a ", L"\t\t", L"  ", L"#", L" ", L"a "));

    EXPECT_EQ(tokens[0], tokens[1]);
    EXPECT_NE(tokens[0], tokens[6]) << "another scope";
    EXPECT_FALSE(tokens[0]->allBlank);
    EXPECT_TRUE(tokens[2]->allBlank && tokens[3]->allBlank);
    EXPECT_TRUE(tokens[0]->isSourceCode());
    EXPECT_FALSE(tokens[6]->isSourceCode());
}

TEST_F(TokenTree, TokensThatLeftTheTextAreFreed)
{
    std::wstring text = L"kept \"too\"\n";
    setText(text);
    for (int i = 0; i < 2000; ++i)
    {
        std::wstring word = std::to_wstring(i) + std::wstring(1000, L'x');
        storage.insertCharacters(std::ssize(text), word);
        storage.eraseCharacters({ std::ssize(text), storage.size() });
    }
    EXPECT_LT(storage.tokenTable().allocatedBytes(), 100'000u) << "8 MB of tokens have been made";
    EXPECT_TRUE(isLexed(text));
}

TEST_F(TokenTree, WhatALongLexingLeavesIsFreedOverManyEdits)
{
    std::wstring text;
    for (int line = 0; line < 20'000; ++line)
        text += std::to_wstring(line) + L'\n';
    setText(text);
    storage.insertCharacters(0, L"/*");
    storage.updateLexerState(storage.size());

    storage.insertCharacters(2, L"x");
    EXPECT_GT(storage.tokenTable().size(), 35'000u);
    for (int key = 0; key < 50; ++key)
        storage.insertCharacters(2, L"x");
    EXPECT_LT(storage.tokenTable().size(), 20'010u);
    storage.check();
}

TEST_F(TokenTree, TokensOutliveTheLexingThatReplacesThem)
{
    std::wstring text;
    for (int line = 1000; line < 2000; ++line)
        text += std::to_wstring(line) + L'\n';
    setText(text);
    storage.insertCharacters(0, L"/*");
    std::vector<zevur::usubstring> views;
    storage.dumpTokenStrings(views);

    for (int64_t position = 0; position < storage.size(); position += 100)
        storage.updateLexerState(position);
    std::wstring viewed;
    for (zevur::usubstring view : views)
        viewed += view.view();
    EXPECT_EQ(viewed, L"/*" + text);
}

TEST_F(TokenTree, ATokenMayOccurMoreOftenThanItCanCount)
{
    storage.syntax(NewSyntaxManager::instance()->defaultSyntax());
    setText(std::wstring((1 << 19) + 10, L'\n'));
    storage.eraseCharacters({ 0, 10 });
    storage.check();
}
