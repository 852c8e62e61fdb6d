// The encoding of caches and of messages between the programs: little-endian integers without padding, a bool as one
// byte, a string or vector behind its signed 32-bit length.
#pragma once

#include "base/substring.h"

#include <bit>
#include <concepts>
#include <vector>

static_assert(std::endian::native == std::endian::little, "integers are stored as they lie in memory");

template <class T>
concept binary_integer = std::integral<T> &&(sizeof(T) == 4 || sizeof(T) == 8);

class binary_output_stream
{
public:
    template <binary_integer T>
    binary_output_stream& operator<<(T number)
    {
        return append(&number, sizeof number);
    }
    // A template, so that no pointer passes for a bool.
    template <std::same_as<bool> T>
    binary_output_stream& operator<<(T flag)
    {
        return append(&flag, 1);
    }
    binary_output_stream& operator<<(const_substring text);
    binary_output_stream& operator<<(const std::vector<std::string>& texts);
    binary_output_stream& append(const void* data, size_t n);

    const_substring bytes() const { return { buffer.data(), buffer.data() + buffer.size() }; }
    size_t capacity() const { return buffer.capacity(); }

private:
    std::vector<char> buffer;
};

// Reads bytes that somebody else owns. When they run out it goes to the end, leaves the targets of numbers as they are,
// and remembers it: a reader of untrusted data reads on and asks damaged() once.
class binary_input_stream
{
public:
    binary_input_stream(const void* begin, const void* end);
    explicit binary_input_stream(const_substring bytes) : binary_input_stream(bytes.begin(), bytes.end()) {}

    template <binary_integer T>
    binary_input_stream& operator>>(T& number)
    {
        read_whole(&number, sizeof number);
        return *this;
    }
    binary_input_stream& operator>>(bool& flag);
    // A string that was cut short by a little is filled up with zero bytes; an absurd length gives the empty string.
    binary_input_stream& operator>>(std::string& text);
    binary_input_stream& operator>>(std::vector<std::string>& texts);

    // Reads the length of a list whose elements take at least element_size bytes; 0 when the rest cannot hold as many.
    size_t read_count(size_t element_size);
    // The next n bytes, or those that are left.
    const_substring take(size_t n);

    size_t remaining() const { return size_t(end - current); }
    bool damaged() const { return cut_short || wrong_; }
    // Damaged by more than an early end: a size was absurd, or the reader has called mark_damaged.
    bool wrong() const { return wrong_; }
    // Call this when the contents make no sense. It skips the rest, and the stream counts as damaged and wrong.
    void mark_damaged();

private:
    bool read_whole(void* out, size_t n);

    const char* current;
    const char* end;
    bool cut_short = false;
    bool wrong_ = false;
};

// Raw bytes, without a length.
binary_output_stream& write(binary_output_stream& stream, const void* data, int n);
binary_input_stream& read(binary_input_stream& stream, void* out, int n);
