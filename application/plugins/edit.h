#pragma once

#include "base/ref_counted.h"
#include "base/substring.h"

class TextBuffer;

// Holds an action of a document open for a plugin, so that its changes are one undo step. Main thread only.
class Edit final : public ref_counted
{
public:
    // The label is a command string, or empty.
    Edit(SP<TextBuffer> buffer, const_substring label);
    Edit(const Edit&) = delete;
    Edit& operator=(const Edit&) = delete;
    ~Edit() override;

    // Ends the action. A second call only logs a warning.
    void finish();

    // While an action is open, nothing can be undone and no view hears of any change. So when a call into a plugin
    // returns, the second of these ends the edits that it has left open, with a warning.
    static uint64_t next_serial();
    static void finish_all_since(uint64_t serial);

private:
    void finish_with_warning();

    const uint64_t serial;
    SP<TextBuffer> buffer; // null once it is finished
};
