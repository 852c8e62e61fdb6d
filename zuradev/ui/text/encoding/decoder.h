// From the bytes of a file to text, piece by piece. Any thread may decode.
#pragma once

#include "base/convert_utf.h"
#include "zuradev/ui/text/encoding/file_encoding.h"

#include <memory>
#include <span>

// Decodes as much as it can into room characters, and advances in and out. An incomplete sequence at the end stays in
// the input, unless the piece is the final one. An illegal byte of UTF-8 becomes "?".
//
// An Undefined encoding is read as UTF-8 and stays Undefined while the text is ASCII; then it becomes Utf8 or, at an
// illegal byte, the fallback (Windows 1252 for Undefined), with which the whole piece is decoded.
ConversionResult decode(FileEncoding& encoding, FileEncoding fallback, const unsigned char*& in,
                        const unsigned char* end, wchar_t*& out, size_t room, bool final);

// The same for the start of a file, whose header may change the encoding. A byte-order mark is skipped.
ConversionResult detectAndDecode(FileEncoding& encoding, FileEncoding fallback, const unsigned char*& in,
                                 const unsigned char* end, wchar_t*& out, size_t room, bool final);

// Decodes one file of any size in constant memory: read into space(), call decode, take output(), and so on.
class DecodeBuffer
{
public:
    static constexpr size_t capacity = 256 * 1024;

    enum class Result
    {
        Decoded,
        // The pieces so far were decoded on a guess that has proved wrong. Drop their text and feed the file again
        // from its first byte, to be read in the fallback encoding. This happens at most once.
        StartAgain,
    };

    DecodeBuffer(FileEncoding encoding, FileEncoding fallbackEncoding);

    // Where to put the next bytes. Only the first piece is examined for a header, so it should be as long as it can be.
    std::span<unsigned char> space() { return { bytes.get() + kept, capacity - kept }; }

    // Decodes the count new bytes, all but an incomplete sequence or hexadecimal line at their end.
    [[nodiscard]] Result decode(size_t count, bool final);

    // The characters of the last call, with a zero after them. The caller may rewrite them in place.
    std::span<wchar_t> output() { return { characters.get(), outputSize }; }

    // Undefined as long as detection has met only ASCII.
    FileEncoding encoding() const { return encoding_; }
    // Whether bytes were dropped or replaced, so that saving the text would not give the file back.
    bool lostBytes() const { return lostBytes_; }

private:
    std::unique_ptr<unsigned char[]> bytes;
    std::unique_ptr<wchar_t[]> characters;
    size_t outputSize = 0;
    size_t kept = 0; // bytes at the front that wait for the rest of their sequence
    bool first = true;
    bool lostBytes_ = false;
    bool guessing = false; // the text is taken for UTF-8 until a byte says otherwise
    FileEncoding encoding_;
    FileEncoding fallbackEncoding;
};
