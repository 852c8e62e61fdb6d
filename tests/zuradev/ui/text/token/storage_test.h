#pragma once

#include "base/process_locale.h"
#include "tests/support/grammar_fixture.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <gmock/gmock.h>

using Regions = std::vector<SelectionRegion>;
using Texts = std::vector<std::wstring>;

// The services that a storage needs, and one with a small grammar: comments, strings, nested blocks, here documents
// and a keyword.
class StorageTest : public testing::Test
{
protected:
    struct Services : grammar_fixture
    {
        Services();
        ~Services() { StylerManager::shutdown(); }
    };

    StorageTest() { storage.syntax(codeGrammar); }

    void setText(zevur::usubstring text);
    Texts tokenTexts() const;

    // Whether the storage holds the text, in the tokens that lexing it afresh gives. Those that begin after upTo may be
    // stale. Words may be cut at the lexer's limit and where they are too long for one token.
    testing::AssertionResult isLexed(const std::wstring& text, int64_t upTo = INT64_MAX) const;

    Services services;
    const std::wstring codeGrammar = L"Packages/User/Code.tmLanguage";
    TokenStorage storage;
};

std::wstring repeated(std::wstring_view text, size_t count);
