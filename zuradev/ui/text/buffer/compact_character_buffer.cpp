#include "zuradev/ui/text/buffer/compact_character_buffer.h"

#include <bit>
#include <cassert>
#include <new>
#include <zlib.h>

namespace
{

constexpr uint32_t compressedFlag = 0x80000000;
constexpr uint32_t notCompressed = 0xFFFFFFFF;
constexpr size_t inlineCapacity = 12;
// A command that changes many lines erases each on its own, and to compress a line takes longer than to edit it.
constexpr size_t compressFrom = 512;

// The scheme of UTF-8 without its rules, which refuse surrogates: a lead byte counts the bytes in its leading ones,
// and each byte after it carries six bits.
constexpr int bitsPerTrailByte = 6;
constexpr unsigned trailMark = 0x80;
constexpr unsigned trailMask = 0x3F;

std::string toBytes(zevur::usubstring text)
{
    std::string bytes;
    bytes.reserve(text.size());
    for (uint64_t c : text)
    {
        c = uint32_t(c);
        if (c < trailMark)
        {
            bytes += char(c);
            continue;
        }
        // Every further byte costs the lead byte one of its bits.
        int trailBytes = int(std::bit_width(c) - 2) / (bitsPerTrailByte - 1);
        bytes += char(0xFF80 >> trailBytes | c >> (bitsPerTrailByte * trailBytes));
        while (trailBytes-- > 0)
            bytes += char(trailMark | (c >> (bitsPerTrailByte * trailBytes) & trailMask));
    }
    return bytes;
}

std::wstring fromBytes(std::string_view bytes)
{
    std::wstring text;
    text.reserve(bytes.size());
    for (uint8_t byte : bytes)
    {
        const int leadingOnes = std::countl_one(byte);
        if (leadingOnes == 1)
            text.back() = wchar_t(uint32_t(text.back()) << bitsPerTrailByte | (byte & trailMask));
        else
            text += wchar_t(byte & (0x7F >> leadingOnes));
    }
    return text;
}

// At the fastest level, since the user waits for it. With buffers of the right size zlib fails only for lack of memory.
std::string compress(std::string_view bytes)
{
    uLongf size = compressBound(bytes.size());
    std::string packed(size, 0);
    if (compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
                  bytes.size(), Z_BEST_SPEED) != Z_OK)
        throw std::bad_alloc();
    packed.resize(size);
    return packed;
}

std::string decompress(std::string_view packed, uLongf size)
{
    std::string bytes(size, 0);
    if (uncompress(reinterpret_cast<Bytef*>(bytes.data()), &size, reinterpret_cast<const Bytef*>(packed.data()),
                   packed.size()) != Z_OK)
        throw std::bad_alloc();
    return bytes;
}

} // namespace

CompactCharacterBuffer::CompactCharacterBuffer(zevur::usubstring text)
{
    static_assert(sizeof(Storage) == inlineCapacity);
    assert(std::ssize(text) <= maxLength);
    const std::string bytes = toBytes(text);
    if (bytes.size() < compressFrom)
        store(bytes, 0, notCompressed);
    else
        store(compress(bytes), compressedFlag, uint32_t(bytes.size()));
}

CompactCharacterBuffer::CompactCharacterBuffer(const CompactCharacterBuffer& other)
{
    store(other.storedBytes(), other.sizeAndFlag & compressedFlag,
          other.heapBytes() != 0 ? other.storage.heap.rawSize : notCompressed);
}

CompactCharacterBuffer& CompactCharacterBuffer::operator=(CompactCharacterBuffer other) noexcept
{
    swap(other);
    return *this;
}

std::wstring CompactCharacterBuffer::str() const
{
    if (sizeAndFlag & compressedFlag)
        return fromBytes(decompress(storedBytes(), storage.heap.rawSize));
    return fromBytes(storedBytes());
}

size_t CompactCharacterBuffer::heapBytes() const
{
    return sizeAndFlag > inlineCapacity ? sizeAndFlag & ~compressedFlag : 0;
}

void CompactCharacterBuffer::clear()
{
    if (heapBytes() != 0)
        delete[] storage.heap.data;
    sizeAndFlag = 0;
}

void CompactCharacterBuffer::store(std::string_view bytes, uint32_t flag, uint32_t rawSize)
{
    sizeAndFlag = uint32_t(bytes.size()) | flag;
    if (heapBytes() != 0)
        storage.heap = { rawSize, new char[bytes.size()] };
    std::ranges::copy(bytes, heapBytes() != 0 ? storage.heap.data : storage.text);
}

std::string_view CompactCharacterBuffer::storedBytes() const
{
    return { heapBytes() != 0 ? storage.heap.data : storage.text, sizeAndFlag & ~compressedFlag };
}

void CompactCharacterBuffer::swap(CompactCharacterBuffer& other) noexcept
{
    std::swap(sizeAndFlag, other.sizeAndFlag);
    std::swap(storage, other.storage);
}
