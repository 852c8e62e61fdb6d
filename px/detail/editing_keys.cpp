#include "px/detail/editing_keys.h"

#include "px/keys.h"

namespace
{

struct editing_key
{
    uint32_t modifiers;
    uint32_t key;
    const char* command;
    const char* with_shift = nullptr;
};

constexpr uint32_t plain = 0, control = px_modifier_control;
constexpr char insert_newline[] = R"(insert {"characters": "\n"})";

constexpr editing_key editing_keys[] = {
    { plain, px_key_left, R"(move {"by": "characters", "forward": false})",
      R"(move {"by": "characters", "forward": false, "extend":true})" },
    { plain, px_key_right, R"(move {"by": "characters", "forward": true})",
      R"(move {"by": "characters", "forward": true, "extend":true})" },
    { plain, px_key_up, R"(move {"by": "lines", "forward": false})",
      R"(move {"by": "lines", "forward": false, "extend":true})" },
    { plain, px_key_down, R"(move {"by": "lines", "forward": true})",
      R"(move {"by": "lines", "forward": true, "extend":true})" },
    { control, px_key_left, R"(move {"by": "words", "forward": false})",
      R"(move {"by": "words", "forward": false, "extend":true})" },
    { control, px_key_right, R"(move {"by": "wordends", "forward": true})",
      R"(move {"by": "wordends", "forward": true, "extend":true})" },
    { plain, px_key_pageup, R"(move {"by": "pages", "forward": false})",
      R"(move {"by": "pages", "forward": false, "extend":true})" },
    { plain, px_key_pagedown, R"(move {"by": "pages", "forward": true})",
      R"(move {"by": "pages", "forward": true, "extend":true})" },
    { plain, px_key_home, R"(move_to {"to": "bol"})", R"(move_to {"to": "bol", "extend":true})" },
    { plain, px_key_end, R"(move_to {"to": "eol"})", R"(move_to {"to": "eol", "extend":true})" },
    { control, px_key_home, R"(move_to {"to": "bof"})", R"(move_to {"to": "bof", "extend":true})" },
    { control, px_key_end, R"(move_to {"to": "eof"})", R"(move_to {"to": "eof", "extend":true})" },

    { plain, px_key_enter, insert_newline, insert_newline },
    { plain, px_key_keypad_enter, insert_newline, insert_newline },
    { plain, px_key_tab, R"(insert {"characters": "\t"})" },
    { plain, px_key_backspace, "left_delete", "left_delete" },
    { plain, px_key_delete, "right_delete", "right_delete" },
    { control, px_key_backspace, R"(delete_word {"forward": false})" },
    { control, px_key_delete, R"(delete_word {"forward": true})" },
    { plain, px_key_escape, "cancel" },

    { control, 'a', "select_all" },
    { control, 'x', "cut" },
    { control, 'c', "copy" },
    { control, 'v', "paste" },
    { control, 'z', "undo", "redo_or_repeat" },
    { control, 'y', "redo_or_repeat" },
};

} // namespace

const char* editing_command(uint32_t key, uint32_t modifiers)
{
    for (const editing_key& row : editing_keys)
        if (row.key == key && row.modifiers == (modifiers & ~px_modifier_shift))
            return modifiers & px_modifier_shift ? row.with_shift : row.command;
    return nullptr;
}
