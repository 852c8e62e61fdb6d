#include "px/gtk/key_translation.h"

#include "px/detail/c_ptr.h"

#include <algorithm>
#include <span>

namespace
{

struct special_keys
{
    unsigned keyval;
    uint32_t key;
    unsigned count = 1; // of keys that follow each other in both numberings
};

constexpr special_keys special_key_table[] = {
    { GDK_KEY_BackSpace, px_key_backspace },
    { GDK_KEY_Tab, px_key_tab },
    { GDK_KEY_ISO_Left_Tab, px_key_tab },
    { GDK_KEY_KP_Tab, px_key_tab },
    { GDK_KEY_Clear, px_key_clear },
    { GDK_KEY_KP_Begin, px_key_clear },
    { GDK_KEY_Return, px_key_enter },
    { GDK_KEY_Pause, px_key_pause },
    { GDK_KEY_Escape, px_key_escape },
    { GDK_KEY_space, px_key_space },
    { GDK_KEY_Delete, px_key_delete },
    { GDK_KEY_KP_Delete, px_key_delete },

    { GDK_KEY_KP_0, px_key_keypad0, 10 },
    { GDK_KEY_KP_Decimal, px_key_keypad_period },
    { GDK_KEY_KP_Separator, px_key_keypad_period },
    { GDK_KEY_KP_Divide, px_key_keypad_divide },
    { GDK_KEY_KP_Multiply, px_key_keypad_multiply },
    { GDK_KEY_KP_Subtract, px_key_keypad_minus },
    { GDK_KEY_KP_Add, px_key_keypad_plus },
    { GDK_KEY_KP_Enter, px_key_keypad_enter },

    { GDK_KEY_Up, px_key_up },
    { GDK_KEY_KP_Up, px_key_up },
    { GDK_KEY_Down, px_key_down },
    { GDK_KEY_KP_Down, px_key_down },
    { GDK_KEY_Right, px_key_right },
    { GDK_KEY_KP_Right, px_key_right },
    { GDK_KEY_Left, px_key_left },
    { GDK_KEY_KP_Left, px_key_left },
    { GDK_KEY_Insert, px_key_insert },
    { GDK_KEY_KP_Insert, px_key_insert },
    { GDK_KEY_Home, px_key_home },
    { GDK_KEY_KP_Home, px_key_home },
    { GDK_KEY_End, px_key_end },
    { GDK_KEY_KP_End, px_key_end },
    { GDK_KEY_Page_Up, px_key_pageup, 2 },
    { GDK_KEY_KP_Page_Up, px_key_pageup, 2 },

    { GDK_KEY_F1, px_key_f1, 20 },
    { GDK_KEY_Sys_Req, px_key_sysreq },
    { GDK_KEY_Print, px_key_sysreq },
    { GDK_KEY_Break, px_key_break },
    { GDK_KEY_Menu, px_key_context_menu },

    { GDK_KEY_Back, px_key_browser_back },
    { GDK_KEY_Forward, px_key_browser_forward },
    { GDK_KEY_Refresh, px_key_browser_refresh },
    { GDK_KEY_Reload, px_key_browser_refresh },
    { GDK_KEY_Stop, px_key_browser_stop },
    { GDK_KEY_Search, px_key_browser_search },
    { GDK_KEY_Favorites, px_key_browser_favorites },
    { GDK_KEY_HomePage, px_key_browser_home },
};

constexpr std::pair<GdkModifierType, uint32_t> modifier_table[] = {
    { GDK_SHIFT_MASK, px_modifier_shift },
    { GDK_CONTROL_MASK, px_modifier_control },
    { GDK_MOD1_MASK, px_modifier_alt },
    { GDK_SUPER_MASK, px_modifier_super },
};

GdkKeymap* keymap()
{
    return gdk_keymap_get_for_display(gdk_display_get_default());
}

uint32_t special_key(unsigned keyval)
{
    for (const special_keys& row : special_key_table)
        if (keyval - row.keyval < row.count)
            return row.key + (keyval - row.keyval);
    return 0;
}

unsigned unshifted_keyval(unsigned keycode, int group)
{
    unsigned keyval = 0;
    gdk_keymap_translate_keyboard_state(keymap(), keycode, GdkModifierType(0), group, &keyval, nullptr, nullptr,
                                        nullptr);
    return keyval;
}

// The layout itself when it has Latin letters or none has, else the first that does.
int latin_group(int group)
{
    GdkKeymapKey* found = nullptr;
    int count = 0;
    if (!gdk_keymap_get_entries_for_keyval(keymap(), GDK_KEY_a, &found, &count))
        return group;
    const c_ptr<GdkKeymapKey, g_free> owned(found);
    const std::span places(found, count);
    if (std::ranges::count(places, group, &GdkKeymapKey::group) > 0)
        return group;
    return std::ranges::min(places, {}, &GdkKeymapKey::group).group;
}

uint32_t key_code(const GdkEventKey& event, uint32_t modifiers)
{
    // Num Lock and the higher levels of some layouts decide which special key it is.
    if (const uint32_t key = special_key(event.keyval))
        return key;
    // Bindings are written in Latin letters, and must work while another script is being typed.
    const bool is_shortcut = modifiers & ~px_modifier_shift;
    const unsigned keyval =
        unshifted_keyval(event.hardware_keycode, is_shortcut ? latin_group(event.group) : event.group);
    if (const uint32_t key = special_key(keyval))
        return key;
    return gdk_keyval_to_unicode(gdk_keyval_to_lower(keyval));
}

uint32_t written_sign(const GdkEventKey& event)
{
    // In a shortcut no letter follows.
    const unsigned keyval = event.keyval == GDK_KEY_dead_grave ? GDK_KEY_grave : event.keyval;
    const uint32_t character = gdk_keyval_to_unicode(keyval);
    return g_unichar_isgraph(character) && !g_unichar_isalpha(character) ? character : 0;
}

// GDK knows only the keys in the X server's modifier map, which AltGr need not be.
bool is_modifier_key(const GdkEventKey& event)
{
    return event.is_modifier || (event.keyval >= GDK_KEY_Shift_L && event.keyval <= GDK_KEY_Hyper_R) ||
           (event.keyval >= GDK_KEY_ISO_Lock && event.keyval <= GDK_KEY_ISO_Level5_Lock);
}

uint32_t modifier_of_key(unsigned keyval)
{
    constexpr std::pair<unsigned, uint32_t> left_keys[] = {
        { GDK_KEY_Shift_L, px_modifier_shift }, { GDK_KEY_Control_L, px_modifier_control },
        { GDK_KEY_Alt_L, px_modifier_alt },     { GDK_KEY_Meta_L, px_modifier_alt },
        { GDK_KEY_Super_L, px_modifier_super },
    };
    for (const auto& [left, modifier] : left_keys)
        if (keyval == left || keyval == left + 1)
            return modifier;
    return 0;
}

} // namespace

uint32_t translate_modifiers(unsigned state)
{
    auto mask = GdkModifierType(state & GDK_MODIFIER_MASK & ~GDK_RELEASE_MASK);
    gdk_keymap_add_virtual_modifiers(keymap(), &mask);
    uint32_t modifiers = 0;
    for (const auto& [gdk_bit, modifier] : modifier_table)
        if (mask & gdk_bit)
            modifiers |= modifier;
    return modifiers;
}

px_key_event_t translate_key(const GdkEventKey& event)
{
    const bool pressed = event.type == GDK_KEY_PRESS;
    const uint32_t modifiers = translate_modifiers(event.state);
    if (!is_modifier_key(event))
        return { pressed, key_code(event, modifiers), modifiers, written_sign(event) };
    // The state of an event is that before it.
    const uint32_t changed = modifier_of_key(event.keyval);
    return { false, 0, pressed ? modifiers | changed : modifiers & ~changed };
}

bool is_shortcut(const GdkEventKey& event)
{
    return (event.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK | GDK_SUPER_MASK)) ||
           (event.keyval >= GDK_KEY_F1 && event.keyval <= GDK_KEY_F35);
}
