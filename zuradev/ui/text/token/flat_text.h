#pragma once

#include "base/long_work.h"
#include "zuradev/ui/text/token/token_sequence.h"

// Reads a document that does not change meanwhile nearly as fast as a string. Stepping from token to token costs a
// mispredicted branch every few characters, so the text of a whole token buffer is spelled out at a time. In sliced
// work the tokens may change between the slices, as long as they make the same text.
class FlatText
{
public:
    // Small, because a matcher copies it at every step that it may have to take back.
    struct iterator
    {
        using iterator_category = std::bidirectional_iterator_tag;
        using difference_type = std::ptrdiff_t;
        using value_type = wchar_t;
        using pointer = const wchar_t*;
        using reference = wchar_t;

        wchar_t operator*() const { return (*text)[position]; }
        // Whatever a matcher does next, it asks first whether it has come to the end.
        bool operator==(const iterator& other) const
        {
            take_step();
            return position == other.position;
        }

        iterator& operator++() { return ++position, *this; }
        iterator& operator--() { return --position, *this; }
        iterator operator++(int) { return { text, position++ }; }
        iterator operator--(int) { return { text, position-- }; }

        FlatText* text = nullptr;
        int64_t position = 0;
    };

    explicit FlatText(const TokenSequence& source) : source(source) {}

    // An iterator may stand at the end of the text. Reading outside the text throws.
    iterator iteratorAt(int64_t position) { return { this, position }; }
    wchar_t operator[](int64_t position)
    {
        if (current.holds(position)) [[likely]]
            return current.characters[position - current.offset];
        return moveTo(position);
    }
    // Some text from the position on, at least one character. The view lasts until the next call.
    zevur::usubstring stretchFrom(int64_t position)
    {
        if (!current.holds(position)) [[unlikely]]
            moveTo(position);
        const wchar_t* characters = current.characters.data();
        return { characters + (position - current.offset), characters + current.length };
    }

private:
    struct Window
    {
        bool holds(int64_t position) const { return size_t(position - offset) < length; }
        void fill(const TokenBuffer& buffer);

        int64_t offset = 0;
        size_t length = 0;
        std::vector<wchar_t> characters;
    };

    // Answers the character there.
    wchar_t moveTo(int64_t position);

    const TokenSequence& source;
    Window current;
    Window previous; // a back reference reads in two places by turns
};
