// Text that is shared with other programs by copy and paste. Main thread only.
#pragma once

#include "base/string_buffer.h"

#include <memory>
#include <optional>

struct px_window_t;

// Any other number names no clipboard.
enum class px_clipboard_t : uint32_t
{
    general,
    selection, // what the middle button pastes
    find,      // known to this program only
};

// A text in valid UTF-8 that may be long, and is not copied.
using shared_text = std::shared_ptr<const string_buffer>;

// Puts UTF-8 text on the clipboard and, unless the type's name is empty, bytes of that type beside it.
void px_copy_to_clipboard(px_clipboard_t clipboard, const_substring text, const_substring type = {},
                          const_substring data = {});
void px_copy_to_clipboard(px_clipboard_t clipboard, shared_text text, const_substring type = {},
                          const_substring data = {});

// Replaces `text` with the clipboard's, as valid UTF-8, and appends the bytes of the type to `data`. Either may be
// null. False when one that was asked for is missing; the other is read all the same. Waits for another program until
// it has been silent for a second, and meanwhile neither events nor work items are delivered.
bool px_copy_from_clipboard(px_clipboard_t clipboard, string_buffer* text, const_substring type = {},
                            string_buffer* data = nullptr);

// What px_share_clipboard answers. It reads as px_copy_from_clipboard does, but does not copy the text.
struct px_clipboard_contents
{
    shared_text text;                // null without one
    std::optional<std::string> data; // of the type that was asked for
};
px_clipboard_contents px_share_clipboard(px_clipboard_t clipboard, const_substring type = {});

// The owner of selected text, which is fetched only when somebody pastes it.
class px_selection_callback
{
public:
    virtual ~px_selection_callback() = default;

    // The owner must live from the first of these two calls to the second, also when its window has closed.
    virtual void selection_gained() = 0;
    virtual void selection_lost() = 0;
    // Appends UTF-8.
    virtual void extract_contents(string_buffer* out) = 0;
};

// Puts the owner's text on the selection clipboard. An owner that has it already hears nothing.
void px_advertise_selection(px_window_t* window, px_selection_callback* owner);

// Tells the user that the owner of a clipboard has not answered. The application fills it in.
extern void (*g_show_clipboard_failure)(const char* message);
