// How the commands of a text control are written down: one row each, in the table of their subject.
#pragma once

#include "base/ref_counted.h"
#include "ui/settings/value_conversion.h"

#include <optional>
#include <span>

class TextBuffer;
class TextBufferView;
class zuradev_text_control;

// What a command is run on, or asked about.
struct command_call
{
    TextBuffer& buffer() const;

    // An argument of another kind counts as missing.
    template <class T>
    std::optional<T> arg(const char* key) const
    {
        T found{};
        return get_child(args, key, &found) ? std::optional(std::move(found)) : std::nullopt;
    }

    template <class T>
    T arg(const char* key, T fallback) const
    {
        get_child(args, key, &fallback);
        return fallback;
    }

    zuradev_text_control* const control;
    const SP<TextBufferView>& view;
    const value& args;
};

// What a run leaves in the undo history, which is also what macros record and "repeat" repeats.
enum class undo_group
{
    merging,       // a group, unless nothing has changed; the next run may continue it
    closed,        // the same, but the next run begins another
    kept_if_empty, // a group in any case
    none,          // it runs outside all groups, so it can step through the history
};

struct command_row
{
    const char* name;
    void (*run)(const command_call&);
    undo_group undo = undo_group::merging;
    bool in_widgets = true; // the fields of panels and overlays have it too

    // Without these it is enabled, visible and not checked.
    bool (*is_enabled)(const command_call&) = nullptr;
    bool (*is_visible)(const command_call&) = nullptr;
    bool (*is_checked)(const command_call&) = nullptr;

    // A caption that is always the same, or one that varies. When both are empty, it is made from the name.
    const char* caption = "";
    std::string (*description)(const command_call&) = nullptr;
};

using command_table = std::span<const command_row>;

// For a row whose function needs only the view:  { "join_lines", on_view<joinLines> }
template <auto function>
auto on_view(const command_call& call)
{
    return function(call.view);
}

void show_status(const std::string& text);
