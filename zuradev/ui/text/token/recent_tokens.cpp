#include "zuradev/ui/text/token/recent_tokens.h"

#include "base/byte_block.h"

namespace
{

constexpr int mostIndexBits = 17;

} // namespace

bool RecentTokens::Key::hasAllCharacters() const
{
    return find_in_block(reinterpret_cast<const char*>(bytes().data()), char(noByte)) == 0;
}

bool RecentTokens::Entry::holds(const Key& other) const
{
    return ((key.low ^ other.low) | (key.high ^ other.high) | (uintptr_t(key.state) ^ uintptr_t(other.state)) |
            (key.scope ^ other.scope)) == 0;
}

void RecentTokens::flush()
{
    static_assert(sizeof(Entry) == 32);
    std::array<TokenId, std::tuple_size_v<decltype(waiting)>> found;
    size_t foundCount = 0;
    for (const Lookup& lookup : std::span(waiting.data(), std::exchange(waitingCount, 0)))
    {
        const Entry& entry = (*lookup.pair)[!lookup.pair->front().holds(lookup.key)];
        if (entry.holds(lookup.key) && lookup.text.size() <= keyLength) [[likely]]
        {
            found[foundCount++] = entry.id;
            out.ids.push_back(entry.id);
        }
        else
            addFromTable(lookup);
    }
    // In a loop of its own, where the processor fetches many tokens at once.
    for (TokenId id : std::span(found.data(), foundCount))
        out.table.acquire(id);

    // It grows once its misses have cost more than a larger one will.
    if (misses > 4 * pairs.size() && indexBits < mostIndexBits)
    {
        indexBits += 2;
        pairs = HugeVector<Pair>(size_t(1) << indexBits);
    }
}

void RecentTokens::addFromTable(const Lookup& lookup)
{
    const TokenKind kind = { lookup.scope, lookup.key.state, lookup.key.inTail() };
    if (lookup.text.size() > keyLength || !lookup.key.hasAllCharacters())
        return out.add(lookup.text, kind);

    // The key is at hand, while the text would have to be fetched from the processor that lexed it.
    wchar_t text[keyLength];
    std::ranges::copy(lookup.key.bytes(), text);
    out.add({ text, text + lookup.text.size() }, kind);
    *lookup.pair = { { Entry{ lookup.key, out.ids.back() }, lookup.pair->front() } };
    ++misses;
}
