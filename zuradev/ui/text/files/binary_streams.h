// The engine's byte streams: those of the base library, with wide strings, lists of times, and input that owns its
// bytes.
#pragma once

#include "base/binary_stream.h"

#include <string>
#include <vector>

class BinaryOutputStream : public binary_output_stream
{
public:
    size_t size() const { return bytes().size(); }
    // Null while nothing has been written.
    const unsigned char* buffer() const { return reinterpret_cast<const unsigned char*>(bytes().data()); }
};

class BinaryInputStream : public binary_input_stream
{
public:
    explicit BinaryInputStream(std::string bytes = {});
    BinaryInputStream(const BinaryInputStream&) = delete;
    BinaryInputStream& operator=(const BinaryInputStream&) = delete;

    // Both start the stream afresh: on these bytes, or on as many as the caller then fills in.
    void assign(std::string bytes);
    unsigned char* malloc(size_t size);

private:
    std::string data;
};

// A wide string travels as UTF-8. Bytes that are not valid read as the empty string.
binary_output_stream& operator<<(binary_output_stream& out, const std::wstring& text);
binary_input_stream& operator>>(binary_input_stream& in, std::wstring& text);

binary_output_stream& operator<<(binary_output_stream& out, const std::vector<long long>& numbers);
binary_input_stream& operator>>(binary_input_stream& in, std::vector<long long>& numbers);
