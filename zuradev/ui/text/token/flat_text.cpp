#include "zuradev/ui/text/token/flat_text.h"

#include <cstring>
#include <stdexcept>

wchar_t FlatText::moveTo(int64_t position)
{
    // Boost can report a group that ends before it begins, and then reads on and on to copy it.
    if (position < 0 || position >= source.size())
        throw std::out_of_range("A group reaches beyond the text");
    std::swap(current, previous);
    if (!current.holds(position))
        current.fill(*source.find(position).buffer);
    return current.characters[position - current.offset];
}

// Copies a fixed number of characters, which is enough for nearly every token, and so does not branch on their lengths.
// What that takes too much is overwritten by the next token.
void FlatText::Window::fill(const TokenBuffer& buffer)
{
    constexpr size_t usualLength = TokenArena::margin / sizeof(wchar_t);
    constexpr size_t prefetchDistance = 16; // tokens lie all over their arena

    offset = buffer.calculateCharacterOffset();
    length = buffer.characters;
    if (characters.size() < length + usualLength)
        characters.resize(length + usualLength);

    const TokenTable& table = buffer.tracker->tokenTable();
    std::span<const TokenId> ids = buffer.items();
    wchar_t* out = characters.data();
    for (size_t i = 0; i < ids.size(); ++i)
    {
        if (i + prefetchDistance < ids.size())
            __builtin_prefetch(&table[ids[i + prefetchDistance]]);
        zevur::usubstring text = table[ids[i]].text();
        std::memcpy(out, text.data(), usualLength * sizeof(wchar_t));
        if (text.size() > usualLength) [[unlikely]]
            std::ranges::copy(text, out);
        out += text.size();
    }
}
