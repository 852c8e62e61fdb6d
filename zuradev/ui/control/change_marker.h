#pragma once

#include "zuradev/ui/text/render/fingerprint.h"

#include <functional>
#include <optional>

class control;
class TextBuffer;

// Marks dirty only those rows of a control that no longer look as they do on the screen. It compares fingerprints of
// the drawing, and so needs to know nothing of what an edit can affect: colours, brackets, guides, matches.
class change_marker
{
public:
    // The function makes the fingerprint of all that is visible. It is not called while the document is read.
    change_marker(control& owner, const TextBuffer& shown, std::function<Fingerprint()> take_fingerprint);

    // To be called after a change of what the fingerprint depends on. The owner's before_paint then calls `compare`.
    void mark_changes_dirty();
    // Marks the rows that differ; none while the document is read.
    void compare();
    // The owner's draw calls this. That may have other causes too.
    void painted();

private:
    control& owner;
    const TextBuffer& buffer;
    const std::function<Fingerprint()> take_fingerprint;

    std::optional<Fingerprint> on_screen; // once all that is dirty has been painted; none when that is unknown
    uint32_t edit_count = 0;              // of the document at that time
    bool comparison_due = false;
};
