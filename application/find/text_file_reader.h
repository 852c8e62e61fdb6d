#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <memory>

// Reads one file after another into memory that it keeps, and decodes those for which it is asked to.
class text_file_reader
{
public:
    static constexpr uint64_t max_file_size = 64 * 1024 * 1024;

    explicit text_file_reader(FileEncoding fallback) : fallback(fallback) {}

    // False for what cannot be read, is no regular file, or holds no text. Of a text that is too large errno says so.
    bool read(const std::string& path);

    // Of the file that was read last. The encoding is what its header says, if anything.
    std::string_view bytes() const { return { byte_room.units.get(), size }; }
    FileEncoding encoding() const { return encoding_; }

    // As a document would have it. It lasts until the next call.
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
