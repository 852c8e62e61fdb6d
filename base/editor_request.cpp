#include "base/editor_request.h"

#include "base/binary_stream.h"

namespace
{
constexpr char background_flag = 0x01;
constexpr int32_t max_blob_size = 16 * 1024 * 1024;
} // namespace

std::string encode_request(const editor_request& request)
{
    const char flags = request.background ? background_flag : 0;
    binary_output_stream out;
    out << request.id;
    out.append(&flags, 1) << request.blob;
    return out.bytes().str();
}

request_state decode_request(const_substring bytes, editor_request* out)
{
    binary_input_stream in(bytes);
    int32_t id = 0, size = 0;
    char flags = 0;
    read(in >> id, &flags, 1) >> size;

    if (in.damaged())
        return request_state::incomplete;
    if (size < 0 || size > max_blob_size)
        return request_state::invalid;
    if (in.remaining() < size_t(size))
        return request_state::incomplete;

    *out = { id, (flags & background_flag) != 0, in.take(size_t(size)).str() };
    return request_state::complete;
}
