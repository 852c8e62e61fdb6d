#include "zuradev/ui/text/files/binary_streams.h"

#include "zuradev/core/wide_string.h"

BinaryInputStream::BinaryInputStream(std::string bytes) : binary_input_stream(const_substring())
{
    assign(std::move(bytes));
}

void BinaryInputStream::assign(std::string bytes)
{
    data = std::move(bytes);
    binary_input_stream::operator=(binary_input_stream(data));
}

unsigned char* BinaryInputStream::malloc(size_t size)
{
    assign(std::string(size, '\0'));
    return reinterpret_cast<unsigned char*>(data.data());
}

binary_output_stream& operator<<(binary_output_stream& out, const std::wstring& text)
{
    return out << toUtf8(text);
}

binary_input_stream& operator>>(binary_input_stream& in, std::wstring& text)
{
    uint32_t length = 0;
    in >> length;
    text = fromUtf8(in.take(length));
    return in;
}

binary_output_stream& operator<<(binary_output_stream& out, const std::vector<long long>& numbers)
{
    out << int32_t(numbers.size());
    for (const long long number : numbers)
        out << number;
    return out;
}

binary_input_stream& operator>>(binary_input_stream& in, std::vector<long long>& numbers)
{
    numbers.resize(in.read_count(sizeof(long long)));
    for (long long& number : numbers)
        in >> number;
    return in;
}
