#include "zuradev/ui/text/token/token_batch.h"

#include "base/byte_block.h"
#include "zuradev/ui/text/lexer/token_ends.h"
#include "zuradev/ui/text/token/recent_tokens.h"

using zevur::usubstring;

namespace
{

constexpr size_t stride = TokenStarts::stride;

void cutWords(usubstring text, const char* bytes, TokenKind kind, RecentTokens& out)
{
    TokenStarts finder;
    size_t begin = 0;
    for (size_t offset = 0; offset <= text.size(); offset += stride)
    {
        uint64_t ends = finder.next(bytes + offset) & ~uint64_t(offset == 0);
        if (size_t left = text.size() - offset; left < stride)
            ends = (ends & ((uint64_t(1) << left) - 1)) | uint64_t(1) << left;
        for (; ends; ends &= ends - 1)
        {
            size_t end = offset + std::countr_zero(ends);
            out.add({ text.data() + begin, text.data() + end }, bytes + begin, kind);
            begin = end;
        }
    }
}

} // namespace

void TokenBatch::addTokens(std::span<const TokenInfo> infos, bool inTail)
{
    if (!infos.empty())
        text.append(infos.front().begin, infos.back().end - infos.front().begin);
    for (const TokenInfo& info : infos)
        runs.push_back({ info.scope, info.state, uint32_t(info.text().size()), inTail, false });
}

void TokenBatch::addWords(usubstring words, const TokenKind& kind)
{
    text += words.view();
    runs.push_back({ kind.scope, kind.state, uint32_t(words.size()), kind.inTail, true });
}

void TokenBatch::clear()
{
    text.clear();
    runs.clear();
}

template <class Visitor>
void TokenBatch::forEachRun(Visitor visit) const
{
    const wchar_t* begin = text.data();
    for (const Run& run : runs)
    {
        visit(run, usubstring(begin, begin + run.length));
        begin += run.length;
    }
}

void TokenBatch::passTo(TokenCollector& out) const
{
    forEachRun([&](const Run& run, usubstring part) {
        run.isWords ? out.addWords(part, run.kind()) : out.add(part, run.kind());
    });
}

void TokenBatch::passTo(RecentTokens& out) const
{
    forEachRun([&](const Run& run, usubstring part) {
        const char* partBytes = &bytes[part.data() - text.data()];
        run.isWords ? cutWords(part, partBytes, run.kind(), out) : out.add(part, partBytes, run.kind());
    });
    out.flush();
}

// Blocks of a fixed size let the compiler use vector instructions. A stride may be read from every character.
void TokenBatch::narrow()
{
    static_assert(stride >= RecentTokens::keyLength);
    text.append(stride, L'\0');
    bytes.resize(text.size());
    const wchar_t* from = text.data();
    char* to = bytes.data();
    for (size_t at = 0, end = text.size() - byte_block_size; at < end; at += byte_block_size)
    {
        char block[byte_block_size];
        for (size_t i = 0; i < byte_block_size; ++i)
            block[i] = RecentTokens::narrowed(from[at + i]);
        std::memcpy(to + at, block, sizeof block);
    }
}
