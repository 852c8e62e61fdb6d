#include "application/find/text_file_reader.h"

#include "base/file.h"
#include "zuradev/ui/text/encoding/decoder.h"
#include "zuradev/ui/text/encoding/line_ending.h"

#include <bit>
#include <cerrno>

template <class Unit>
Unit* text_file_reader::room<Unit>::reserve(size_t wanted)
{
    if (wanted > capacity || !units)
    {
        units.reset();
        capacity = std::bit_ceil(wanted);
        units = std::make_unique_for_overwrite<Unit[]>(capacity);
    }
    return units.get();
}

bool text_file_reader::read(const std::string& path)
{
    size = 0;
    uint64_t length = 0;
    const unique_fd file = open_regular_file(path.c_str(), &length);
    if (!file)
        return false;

    // The start says whether the rest is worth reading.
    char* const start = byte_room.reserve(std::min(length, max_file_size));
    const int64_t head = read_fully(file.get(), start, std::min<size_t>(length, DecodeBuffer::capacity));
    if (head < 0)
        return false;
    encoding_ =
        detectEncodingFromHeader(FileEncoding::Undefined, reinterpret_cast<unsigned char*>(start), size_t(head));
    const bool is_text = encoding_ != FileEncoding::Hexadecimal;
    if (!is_text || length > max_file_size)
    {
        errno = is_text ? EFBIG : ENOTSUP;
        return false;
    }
    const int64_t rest = read_fully(file.get(), start + head, length - size_t(head));
    size = size_t(head + rest);
    return rest >= 0;
}

std::wstring_view text_file_reader::decode()
{
    const auto* in = reinterpret_cast<const unsigned char*>(byte_room.units.get());
    wchar_t* const start = text_room.reserve(size);
    wchar_t* out = start;
    FileEncoding detected = encoding_;
    detectAndDecode(detected, fallback, in, in + size, out, size, true);
    NewlineState state = NewlineState::None;
    return normaliseNewlines({ start, out }, state).view();
}
