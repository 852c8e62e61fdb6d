#include "px/gtk/menu_widgets.h"

#include "base/string_buffer.h"
#include "base/unicode.h"
#include "px/gtk/window_signals.h"

namespace
{

constexpr int gap_before_keys = 24;

// GTK underlines the letter behind a "_", and shows two of them as one.
std::string marked_caption(const_substring caption, const_substring mnemonic)
{
    const char* underlined = mnemonic.empty() ? nullptr : caption.find(mnemonic);
    if (!underlined && !mnemonic.empty())
        underlined = caption.find_ignore_case(mnemonic);

    std::string marked;
    for (const char& c : caption)
    {
        if (c == '_' || &c == underlined)
            marked += '_';
        marked += c;
    }
    return replace_invalid_utf8(marked);
}

// The caption, and at the other end the keys, which are written as in the rest of the window.
void add_labels(GtkWidget* item, const menu_line& line)
{
    GtkWidget* caption = gtk_label_new_with_mnemonic(marked_caption(line.caption, line.item->mnemonic).c_str());
    gtk_label_set_xalign(GTK_LABEL(caption), 0);
    gtk_label_set_single_line_mode(GTK_LABEL(caption), true); // a project may name a build by thousands of lines
    GtkWidget* row = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, gap_before_keys);
    gtk_box_pack_start(GTK_BOX(row), caption, true, true, 0);
    gtk_container_add(GTK_CONTAINER(item), row);

    string_buffer text;
    if (*key_sequence_description(line.keys.data(), line.keys.data() + line.keys.size(), &text) == '\0')
        return;
    GtkWidget* keys = gtk_label_new(text.c_str());
    gtk_style_context_add_class(gtk_widget_get_style_context(keys), GTK_STYLE_CLASS_DIM_LABEL);
    gtk_box_pack_end(GTK_BOX(row), keys, false, false, 0);
}

GtkWidget* new_command_item(px_window_t* window, const menu_line& line, const menu_choice& on_choice)
{
    const bool has_mark = line.item->checkbox || line.checked;
    GtkWidget* item = has_mark ? gtk_check_menu_item_new() : gtk_menu_item_new();
    add_labels(item, line);
    gtk_widget_set_sensitive(item, line.enabled);
    // Before anybody listens, since setting the mark counts as activating the item.
    if (has_mark)
        gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), line.checked);
    connect_signal(window, item, "activate", [on_choice, chosen = line.item] { on_choice(chosen->command); });
    return item;
}

void fill(GtkWidget* widget, px_window_t* window, const menu_share& menu, menu_place place,
          const menu_choice& on_choice)
{
    remove_all_items(widget);
    for (const menu_line& line : update_menu(menu, place, window))
    {
        GtkWidget* item = line.item->is_separator() ? gtk_separator_menu_item_new()
                          : line.item->is_submenu() ? new_submenu_item(window, line.item, place, on_choice)
                                                    : new_command_item(window, line, on_choice);
        gtk_widget_show_all(item);
        gtk_menu_shell_append(GTK_MENU_SHELL(widget), item);
    }
}

} // namespace

GtkWidget* new_menu(px_window_t* window, menu_share menu, menu_place place, menu_choice on_choice)
{
    GtkWidget* widget = gtk_menu_new();
    // GTK shows a menu first, and then measures and places it.
    connect_signal(window, widget, "show", [=] { fill(widget, window, menu, place, on_choice); });
    // Or showing its item with all that is in it would fill it.
    gtk_widget_set_no_show_all(widget, true);
    return widget;
}

GtkWidget* new_submenu_item(px_window_t* window, menu_share menu, menu_place place, menu_choice on_choice)
{
    GtkWidget* item = gtk_menu_item_new_with_mnemonic(marked_caption(menu->caption, menu->mnemonic).c_str());
    gtk_menu_item_set_submenu(GTK_MENU_ITEM(item), new_menu(window, std::move(menu), place, std::move(on_choice)));
    return item;
}

void remove_all_items(GtkWidget* menu_shell)
{
    const auto destroy = [](GtkWidget* item, gpointer) { gtk_widget_destroy(item); };
    gtk_container_foreach(GTK_CONTAINER(menu_shell), destroy, nullptr);
}
