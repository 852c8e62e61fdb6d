#include "base/string_buffer.h"

#include "base/memory_arena.h"

#include <bit>
#include <cstdlib>
#include <stdexcept>

namespace
{

constexpr size_t max_capacity = size_t(1) << 31;

} // namespace

void string_buffer::grow(size_t needed)
{
    if (needed > max_capacity)
        throw std::length_error("text too long for a string_buffer");

    const size_t new_capacity = std::bit_ceil(needed);
    const bool was_inline = data_ == inline_storage;
    auto* block = static_cast<char*>(std::realloc(was_inline ? nullptr : data_, new_capacity));
    if (!block)
        throw std::bad_alloc();
    if (was_inline)
        std::memcpy(block, inline_storage, size_);
    data_ = block;
    capacity_ = uint32_t(new_capacity);
}

void string_buffer::clear_and_release()
{
    if (data_ != inline_storage)
        std::free(data_);
    data_ = inline_storage;
    capacity_ = inline_capacity;
    size_ = 0;
}

const char* string_buffer::c_str()
{
    reserve(size() + 1);
    data_[size_] = '\0';
    return data_;
}

void string_buffer::copy_to(std::string* out) const
{
    out->assign(data_, size_);
}

const_substring string_buffer::copy_to(memory_arena* arena) const
{
    return dupstr(view(), arena);
}
