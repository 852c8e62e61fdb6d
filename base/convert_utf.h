// Conversions between UTF-8, UTF-16 and UTF-32 that can stop and go on, for text that comes in pieces.
// Each advances *source and *target past what it has converted; the room behind *target may be written to as well.
#pragma once

#include <cstdint>

using UTF8 = unsigned char;
using UTF16 = char16_t;
using UTF32 = wchar_t;

static_assert(sizeof(UTF32) == 4, "document text is held as one wchar_t per code point");

enum ConversionResult
{
    conversionOK,
    sourceExhausted, // the source ends inside a sequence; *source is at its start
    targetExhausted, // *source is at the sequence that did not fit
    sourceIllegal,   // *source is at the ill-formed sequence, except as said of U+10FFFF below
};

// What becomes of a surrogate code point in UTF-32, or of half a pair in UTF-16.
enum ConversionFlags
{
    strictConversion,  // sourceIllegal
    lenientConversion, // U+FFFD
};

ConversionResult ConvertUTF8toUTF16(const UTF8** source, const UTF8* source_end, UTF16** target, UTF16* target_end,
                                    ConversionFlags flags);
ConversionResult ConvertUTF8toUTF32(const UTF8** source, const UTF8* source_end, UTF32** target, UTF32* target_end,
                                    ConversionFlags flags);
ConversionResult ConvertUTF16toUTF8(const UTF16** source, const UTF16* source_end, UTF8** target, UTF8* target_end,
                                    ConversionFlags flags);
ConversionResult ConvertUTF16toUTF32(const UTF16** source, const UTF16* source_end, UTF32** target, UTF32* target_end,
                                     ConversionFlags flags);

// A value above U+10FFFF is written as U+FFFD and the conversion goes on, to end with sourceIllegal.
ConversionResult ConvertUTF32toUTF8(const UTF32** source, const UTF32* source_end, UTF8** target, UTF8* target_end,
                                    ConversionFlags flags);
// A value above U+10FFFF is treated like a surrogate.
ConversionResult ConvertUTF32toUTF16(const UTF32** source, const UTF32* source_end, UTF16** target, UTF16* target_end,
                                     ConversionFlags flags);

// Whether the bytes begin with one whole, well-formed sequence.
bool isLegalUTF8Sequence(const UTF8* source, const UTF8* source_end);

constexpr char32_t replacement_character = 0xFFFD;
constexpr char32_t max_code_point = 0x10FFFF;

constexpr bool is_surrogate(char32_t c)
{
    return c >= 0xD800 && c <= 0xDFFF;
}
