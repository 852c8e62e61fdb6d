#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <array>

// The tables of a single-byte encoding, in both directions.
struct CodePage
{
    // 0 when no byte stands for the character.
    unsigned char byteFor(wchar_t c) const { return uint32_t(c) < bytes.size() ? bytes[uint32_t(c)] : 0; }

    // A byte that the code page leaves undefined reads as this private-use character plus its value, and so survives.
    static constexpr char16_t undefinedBytes = 0xF700;

    std::array<char16_t, 0x100> characters{};
    std::array<unsigned char, 0x10000> bytes{};
};

// Makes the tables of a code page when they are first needed, on any thread.
class EncodeTableGenerator
{
public:
    static const CodePage& tables(FileEncoding codePage);

private:
    static void generate(FileEncoding codePage, CodePage& page);
};
