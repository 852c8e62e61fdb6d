#pragma once

#include "zuradev/core/usubstring.h"

#include <cstdint>
#include <string>

// A text that is kept for undo, in little memory: as UTF-8 within the record, on the heap, or compressed.
// Every character comes back, also one that is no valid Unicode.
class CompactCharacterBuffer
{
public:
    // The most characters that it can hold, so that their bytes can be counted in 31 bits.
    static constexpr int64_t maxLength = 1 << 28;

    CompactCharacterBuffer() = default;
    explicit CompactCharacterBuffer(zevur::usubstring text);
    CompactCharacterBuffer(const CompactCharacterBuffer& other);
    CompactCharacterBuffer(CompactCharacterBuffer&& other) noexcept { swap(other); }
    CompactCharacterBuffer& operator=(CompactCharacterBuffer other) noexcept;
    ~CompactCharacterBuffer() { clear(); }

    std::wstring str() const;
    size_t heapBytes() const;
    void clear();

private:
    struct [[gnu::packed]] Heap
    {
        uint32_t rawSize;
        char* data;
    };
    union Storage
    {
        char text[sizeof(Heap)];
        Heap heap;
    };

    void store(std::string_view bytes, uint32_t flag, uint32_t rawSize);
    std::string_view storedBytes() const;
    void swap(CompactCharacterBuffer& other) noexcept;

    uint32_t sizeAndFlag = 0; // of the stored bytes, and whether they are compressed
    Storage storage = {};
};
