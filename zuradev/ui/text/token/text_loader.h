#pragma once

#include "zuradev/ui/text/token/token_batch.h"
#include "zuradev/ui/text/token/tokeniser.h"

class TokenStorage;

// Gives a text the tokens that inserting it would give, in a fraction of the time.
//
// The calling thread lexes. Once the text turns out to be large, a second one looks the tokens up and passes them on.
// Until the loader has finished or is gone, nobody else touches the table or what the tokens go into.
class TextLoader
{
public:
    // Takes the tokens in their order, each acquired.
    using Receiver = std::function<void(std::span<const TokenId>)>;

    TextLoader(TokenTable& table, const SP<NewSyntax>& grammar, Receiver receive);
    // Fills an empty storage, which has its grammar and its spell checker.
    explicit TextLoader(TokenStorage& storage);
    // Without finish, only some beginning of the text has been passed on.
    ~TextLoader();

    // The pieces may be cut anywhere; every line is lexed once.
    void append(zevur::usubstring piece);
    void finish();

private:
    class Builder;

    TokenTable& table;
    const Receiver receive;
    TokenStorage* filled = nullptr; // which may have asked for its layout too
    TokenBatch batch;
    Tokeniser tokeniser;
    std::unique_ptr<Builder> builder; // from the first full batch on
};
