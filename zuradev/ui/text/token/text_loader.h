#pragma once

#include "zuradev/ui/text/token/token_batch.h"
#include "zuradev/ui/text/token/tokeniser.h"

class TokenStorage;

// Fills an empty storage with the tokens that inserting the text would give, in a fraction of the time. The storage has
// its grammar and its spell checker, and nobody else touches it until the loader has finished or is gone.
//
// The calling thread lexes. Once the text turns out to be large, a second one looks the tokens up and builds the tree.
class TextLoader
{
public:
    explicit TextLoader(TokenStorage& storage);
    // Without finish, the storage is left with some beginning of the text.
    ~TextLoader();

    // The pieces may be cut anywhere; every line is lexed once.
    void append(zevur::usubstring piece);
    void finish();

private:
    class Builder;

    TokenStorage& storage;
    TokenBatch batch;
    Tokeniser tokeniser;
    std::unique_ptr<Builder> builder; // from the first full batch on
};
