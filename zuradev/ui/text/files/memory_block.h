#pragma once

#include "base/ref_counted.h"
#include "base/substring.h"

#include <memory>

namespace zevur
{

// The shared bytes of a loaded file.
class MemoryBlock : public ref_counted
{
public:
    virtual const unsigned char* ptr() const = 0;
    virtual uint64_t size() const = 0;

    const_substring view() const { return std::string_view(reinterpret_cast<const char*>(ptr()), size()); }
};

} // namespace zevur

class SimpleMemoryBlock : public zevur::MemoryBlock
{
public:
    // Takes over an array made by new[].
    SimpleMemoryBlock(unsigned char* bytes, uint64_t size) : bytes(bytes), size_(size) {}

    const unsigned char* ptr() const override { return bytes.get(); }
    uint64_t size() const override { return size_; }

private:
    std::unique_ptr<unsigned char[]> bytes;
    uint64_t size_;
};

// The whole file at a real path; null when it cannot be read or holds more than 64 MiB.
SP<zevur::MemoryBlock> loadFile(const std::string& path);
// The same from the start-up cache when that has it, and into the cache when not.
SP<zevur::MemoryBlock> loadFileThroughStartupCache(const std::string& path);
