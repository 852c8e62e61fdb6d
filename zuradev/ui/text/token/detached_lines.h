#pragma once

#include "zuradev/ui/text/token/token_buffer.h"

// Lines that have left a text in the nodes that held them, so that they can return without being lexed. The tokens stay
// in the table that they share with that text.
class DetachedLines
{
public:
    DetachedLines(DetachedLines&&) = default;
    ~DetachedLines();

    int64_t size() const;
    std::wstring str() const;

private:
    friend class TokenStorage;
    DetachedLines(std::shared_ptr<TokenTable> table, std::vector<std::unique_ptr<TokenBuffer>> nodes);

    std::shared_ptr<TokenTable> table;
    std::vector<std::unique_ptr<TokenBuffer>> nodes;
    uint32_t nodeRevision = 0;            // of the text when they left
    std::vector<int64_t> discontinuities; // from their start
};
