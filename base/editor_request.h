// The one message that a process sends to the running editor.
#pragma once

#include "base/substring.h"

#include <cstdint>

struct editor_request
{
    // The sender's process id when it waits, else 0. The editor sends it back, as four bytes, for every closed file.
    int32_t id = 0;
    bool background = false;
    std::string blob; // a serialised command line

    bool operator==(const editor_request&) const = default;
};

// The editor's replies besides the ids of closed files. No sender that waits has one of these ids.
constexpr int32_t request_taken = 0;   // the first reply, sent when the editor begins to obey
constexpr int32_t request_obeyed = -1; // sent when its windows have come up

// The id, a byte of flags, the length of the blob as a signed 32-bit number, and the blob.
std::string encode_request(const editor_request& request);

enum class request_state
{
    incomplete,
    complete,
    invalid, // the length is negative or above 16 MiB
};

// Looks at the bytes that have arrived so far, and fills out once they are a whole request.
[[nodiscard]] request_state decode_request(const_substring bytes, editor_request* out);
