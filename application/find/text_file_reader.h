#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <memory>

// Reads one file after another into memory that it keeps, and decodes those for which it is asked to.
class text_file_reader
{
public:
    static constexpr uint64_t max_file_size = 64 * 1024 * 1024;

    explicit text_file_reader(FileEncoding fallback) : fallback(fallback) {}

    // False, with the reason in errno, for what cannot be read, is no regular file or holds no text. For a text that is
    // too large, errno is EFBIG.
    bool read(const std::string& path);

    // The file that was read last: its bytes, and the encoding that its first bytes tell, or Undefined.
    std::string_view bytes() const { return { byte_room.units.get(), size }; }
    FileEncoding encoding() const { return encoding_; }

    // Its text as a document would have it. It lasts until the next call.
    std::wstring_view decode();

    const FileEncoding fallback;

private:
    // Unlike a vector, it does not fill what it grows by.
    template <class Unit>
    struct room
    {
        Unit* reserve(size_t wanted);

        std::unique_ptr<Unit[]> units;
        size_t capacity = 0;
    };

    room<char> byte_room;
    room<wchar_t> text_room;
    size_t size = 0;
    FileEncoding encoding_ = FileEncoding::Undefined;
};
