#pragma once

#include "base/substring.h"

#include <cstdint>
#include <cstring>

class memory_arena;

// A growable byte buffer that stays off the heap for up to 512 bytes. Beyond 2 GiB it throws std::length_error.
class string_buffer
{
public:
    static constexpr uint32_t inline_capacity = 512;

    string_buffer() {}
    explicit string_buffer(const_substring text) { append(text); }
    string_buffer(const string_buffer&) = delete;
    string_buffer& operator=(const string_buffer&) = delete;
    ~string_buffer() { clear_and_release(); }

    void append(const char* bytes, size_t n)
    {
        reserve(size_ + n + 1);
        if (n != 0)
            std::memcpy(data_ + size_, bytes, n);
        size_ += uint32_t(n);
    }
    void append(const_substring text) { append(text.data(), text.size()); }
    void push_back(char c)
    {
        reserve(size_t(size_) + 1);
        data_[size_++] = c;
    }

    void reserve(size_t n)
    {
        if (n > capacity_)
            grow(n);
    }
    // New bytes are not initialised.
    void resize(size_t n)
    {
        reserve(n);
        size_ = uint32_t(n);
    }
    void clear() { size_ = 0; }
    void clear_and_release();

    char* data() { return data_; }
    const char* data() const { return data_; }
    size_t size() const { return size_; }
    size_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }

    const_substring view() const { return { data_, data_ + size_ }; }
    operator const_substring() const { return view(); }
    const char* c_str();
    std::string str() const { return view().str(); }
    void copy_to(std::string* out) const;
    const_substring copy_to(memory_arena* arena) const;

private:
    void grow(size_t needed);

    uint32_t size_ = 0;
    uint32_t capacity_ = inline_capacity;
    char* data_ = inline_storage;
    char inline_storage[inline_capacity];
};
