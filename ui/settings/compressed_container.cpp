#include "ui/settings/compressed_container.h"

#include "base/binary_stream.h"

#include <zlib.h>

namespace
{

// No zlib stream grows by more than this factor.
constexpr uint64_t max_inflation = 1032;

const Bytef* as_bytes(const char* text)
{
    return reinterpret_cast<const Bytef*>(text);
}

Bytef* as_bytes(char* text)
{
    return reinterpret_cast<Bytef*>(text);
}

} // namespace

std::optional<std::string> pack_container(uint32_t tag, const_substring body)
{
    uLongf size = compressBound(body.size());
    std::string compressed(size, '\0');
    if (body.size() > INT32_MAX ||
        compress(as_bytes(compressed.data()), &size, as_bytes(body.data()), body.size()) != Z_OK)
        return std::nullopt;

    binary_output_stream out;
    out << tag << uint32_t(body.size());
    return out.append(compressed.data(), size).bytes().str();
}

std::optional<std::string> unpack_container(uint32_t tag, const_substring bytes)
{
    binary_input_stream in(bytes);
    uint32_t stored_tag = 0;
    uint32_t stored_size = 0;
    in >> stored_tag >> stored_size;
    if (in.damaged() || stored_tag != tag || stored_size > INT32_MAX || stored_size > in.remaining() * max_inflation)
        return std::nullopt;

    const const_substring compressed = in.take(in.remaining());
    uLongf size = stored_size;
    std::string body(size, '\0');
    if (uncompress(as_bytes(body.data()), &size, as_bytes(compressed.data()), compressed.size()) != Z_OK)
        return std::nullopt;
    body.resize(size);
    return body;
}
