#include "application/sheet/file_change.h"

#include "zuradev/ui/text/buffer/file_reader.h"

#include <cerrno>
#include <chrono>

namespace
{

using enum file_response;

constexpr file_response responses[][3] = {
    // clean, unsaved, in use
    { none, none, none },                   // as read
    { reload, ask, look_again },            // changed
    { none, none, none },                   // gone: the text then counts as unsaved
    { look_again, look_again, look_again }, // growing
};

// Whoever writes nothing for that long has left the file as it is to be.
constexpr std::chrono::seconds patience{ 3 };

bool was_written_lately(const file_info& file)
{
    const auto age = std::chrono::system_clock::now().time_since_epoch() - std::chrono::microseconds(file.mtime);
    return std::chrono::abs(age) < patience;
}

// Many programs empty a file and then write it anew. A text that is read in between would take all carets to its end.
bool is_growing(const char* path, const file_info& now)
{
    return was_written_lately(now) && (now.size == 0 || isBeingWritten(path));
}

// Only an attempt tells: some files do not open whatever their rights say. A reload would fail, and the next look would
// begin another.
bool is_closed_to_user(const char* path)
{
    uint64_t size = 0;
    return !open_regular_file(path, &size) && errno == EACCES;
}

} // namespace

file_response response_to(file_state file, text_state text)
{
    return responses[size_t(file)][size_t(text)];
}

file_state examine_change(const char* path, const std::optional<file_info>& known, const std::optional<file_info>& now)
{
    if (isSameState(known, now))
        return file_state::as_read;
    if (!now || is_closed_to_user(path))
        return file_state::gone;
    return is_growing(path, *now) ? file_state::growing : file_state::changed;
}
