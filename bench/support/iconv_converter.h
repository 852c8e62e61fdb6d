#pragma once

#include <iconv.h>
#include <span>

// The C library's conversion between two encodings, to measure our own against.
class iconv_converter
{
public:
    iconv_converter(const char* to, const char* from) : handle(iconv_open(to, from)) {}
    iconv_converter(const iconv_converter&) = delete;
    iconv_converter& operator=(const iconv_converter&) = delete;
    ~iconv_converter() { iconv_close(handle); }

    // False unless all of the source was converted.
    template <class Source, class Target>
    bool convert(const Source& source, Target& target)
    {
        char* in = const_cast<char*>(reinterpret_cast<const char*>(source.data()));
        char* out = reinterpret_cast<char*>(target.data());
        size_t in_left = std::span(source).size_bytes(), out_left = std::span(target).size_bytes();
        return iconv(handle, &in, &in_left, &out, &out_left) != size_t(-1);
    }

private:
    iconv_t handle;
};
