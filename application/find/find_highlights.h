#pragma once

#include "application/find/patient_search.h"
#include "px/timer.h"

#include <optional>
#include <string>

class TextBufferView;

// The outlines around all matches in a view, which the status bar counts.
class find_highlights
{
public:
    find_highlights();
    ~find_highlights();

    // Searches and shows the outlines once no other call has come for a moment. The flags are those of find_replace.h.
    void show_soon(const SP<TextBufferView>& in, const std::wstring& text, unsigned flags, SelectionSet within);
    void remove();

    // Whether the document has changed since the last call of show_soon, or an undo has taken the outlines away.
    bool are_stale() const;

private:
    struct request
    {
        std::wstring text;
        unsigned flags;
        SelectionSet within;
    };

    void find_matches(const request& wanted);
    void show(std::optional<SelectionSet> matches);

    SP<TextBufferView> view;
    px_timer next_search;
    patient_search search;
    uint32_t edit_count = 0;
    bool was_reading = false;
    bool shown = false;
};
