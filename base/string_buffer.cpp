#include "base/string_buffer.h"

#include "base/memory_arena.h"

#include <bit>
#include <cstdlib>
#include <stdexcept>
#include <sys/mman.h>
#include <unistd.h>

namespace
{

constexpr size_t max_capacity = size_t(1) << 31;
constexpr size_t min_capacity_for_huge_pages = size_t(4) << 20;

// Faulting a large block in page by page can cost more than filling it. The system may ignore the advice.
void prefer_huge_pages(char* block, size_t size)
{
    const size_t offset_in_page = uintptr_t(block) % size_t(getpagesize());
    madvise(block - offset_in_page, offset_in_page + size, MADV_HUGEPAGE);
}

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
    if (new_capacity >= min_capacity_for_huge_pages)
        prefer_huge_pages(block, new_capacity);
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
