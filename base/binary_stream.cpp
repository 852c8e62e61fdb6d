#include "base/binary_stream.h"

#include <cstdint>

namespace
{

constexpr size_t first_capacity = 16;
// A string that lacks more bytes than this was not cut short: its length is wrong.
constexpr size_t max_missing_bytes = 4096;

} // namespace

binary_output_stream& binary_output_stream::operator<<(const_substring text)
{
    return (*this << int32_t(text.size())).append(text.data(), text.size());
}

binary_output_stream& binary_output_stream::operator<<(const std::vector<std::string>& texts)
{
    *this << int32_t(texts.size());
    for (const std::string& text : texts)
        *this << text;
    return *this;
}

binary_output_stream& binary_output_stream::append(const void* data, size_t n)
{
    if (buffer.size() + n > buffer.capacity())
        buffer.reserve(std::max(first_capacity, std::bit_ceil(buffer.size() + n)));
    const auto* first = static_cast<const char*>(data);
    buffer.insert(buffer.end(), first, first + n);
    return *this;
}

binary_input_stream::binary_input_stream(const void* begin, const void* end)
    : current(static_cast<const char*>(begin)), end(static_cast<const char*>(end))
{}

binary_input_stream& binary_input_stream::operator>>(bool& flag)
{
    if (char byte; read_whole(&byte, 1))
        flag = byte != 0;
    return *this;
}

binary_input_stream& binary_input_stream::operator>>(std::string& text)
{
    int32_t length = 0;
    *this >> length;
    if (length < 0 || size_t(length) > remaining() + max_missing_bytes)
    {
        mark_damaged();
        length = 0;
    }
    text = take(size_t(length)).view();
    text.resize(size_t(length));
    return *this;
}

binary_input_stream& binary_input_stream::operator>>(std::vector<std::string>& texts)
{
    texts.resize(read_count(sizeof(int32_t)));
    for (std::string& text : texts)
        *this >> text;
    return *this;
}

size_t binary_input_stream::read_count(size_t element_size)
{
    int32_t count = 0;
    *this >> count;
    if (count >= 0 && uint64_t(count) * element_size <= remaining())
        return size_t(count);
    mark_damaged();
    return 0;
}

const_substring binary_input_stream::take(size_t n)
{
    const char* first = current;
    cut_short |= n > remaining();
    current += std::min(n, remaining());
    return { first, current };
}

void binary_input_stream::mark_damaged()
{
    current = end;
    wrong_ = true;
}

bool binary_input_stream::read_whole(void* out, size_t n)
{
    const const_substring bytes = take(n);
    if (bytes.size() != n)
        return false;
    std::ranges::copy(bytes, static_cast<char*>(out));
    return true;
}

binary_output_stream& write(binary_output_stream& stream, const void* data, int n)
{
    return stream.append(data, size_t(n));
}

binary_input_stream& read(binary_input_stream& stream, void* out, int n)
{
    std::ranges::copy(stream.take(size_t(std::max(n, 0))), static_cast<char*>(out));
    return stream;
}
