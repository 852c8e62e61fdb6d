// From text to the bytes of a file, piece by piece. Any thread may encode.
#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <functional>
#include <memory>
#include <span>

// Whether saving keeps the character. The hexadecimal view holds digits of either case, blanks and line feeds.
bool isRepresentable(FileEncoding encoding, wchar_t c);

// Writes as much of the text as fits into room bytes, advances the text and answers how many bytes it wrote.
// It writes no byte-order mark, and the byte 0 for a character that a code page lacks. In UTF-8 it stops before a
// surrogate; in the hexadecimal view it pairs the digits, whatever stands between them, and stops before an odd one.
size_t encode(FileEncoding encoding, zevur::usubstring& text, unsigned char* out, size_t room);

// Encodes one file of any size in constant memory, with its byte-order mark, from text that may be cut anywhere.
// In UTF-8 a surrogate is written as U+FFFD.
class EncodeBuffer
{
public:
    static constexpr size_t capacity = 256 * 1024;

    using Sink = std::function<void(std::span<const unsigned char>)>;

    // The encoding is not Undefined, and the caller has checked the text with isRepresentable.
    EncodeBuffer(FileEncoding encoding, Sink sink);

    void write(zevur::usubstring text);

    // Hands the sink the last bytes. False when a hexadecimal digit is left over: those bytes should not be saved.
    [[nodiscard]] bool finish();

private:
    void append(zevur::usubstring& text);
    void completePair(zevur::usubstring& text);
    void flush();

    FileEncoding encoding;
    Sink sink;
    std::unique_ptr<unsigned char[]> bytes;
    size_t filled = 0;
    wchar_t oddDigit = 0; // of the hexadecimal view, waiting for its partner
};
