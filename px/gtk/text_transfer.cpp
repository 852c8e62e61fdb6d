#include "px/gtk/text_transfer.h"

#include "base/unicode.h"

namespace
{

constexpr char utf8_target[] = "UTF8_STRING";
constexpr const char* targets_by_preference[] = {
    utf8_target, "text/plain;charset=utf-8", "COMPOUND_TEXT", "TEXT", "STRING", "text/plain",
};

} // namespace

target_list text_targets()
{
    target_list targets(gtk_target_list_new(nullptr, 0));
    gtk_target_list_add_text_targets(targets.get(), 0);
    return targets;
}

void put_text(GtkSelectionData* transfer, std::string_view text)
{
    const std::string valid = replace_invalid_utf8(text);
    gtk_selection_data_set_text(transfer, valid.c_str(), int(valid.size()));
}

GdkAtom best_text_target(std::span<const GdkAtom> offered)
{
    for (const char* name : targets_by_preference)
        if (const GdkAtom target = gdk_atom_intern_static_string(name); std::ranges::count(offered, target) > 0)
            return target;
    return GDK_NONE;
}

std::optional<std::string> received_text(const GtkSelectionData* transfer)
{
    const std::optional<std::string> bytes = received_bytes(transfer);
    if (!bytes)
        return std::nullopt;
    // GTK's own reading would end at a zero byte, and give up all for one that is no UTF-8.
    if (gtk_selection_data_get_data_type(transfer) == gdk_atom_intern_static_string(utf8_target))
        return replace_invalid_utf8(*bytes);
    const c_ptr<guchar, g_free> converted(gtk_selection_data_get_text(transfer));
    if (!converted)
        return std::nullopt;
    return reinterpret_cast<const char*>(converted.get());
}

std::optional<std::string> received_bytes(const GtkSelectionData* transfer)
{
    const int length = transfer ? gtk_selection_data_get_length(transfer) : -1;
    if (length < 0)
        return std::nullopt;
    return std::string(reinterpret_cast<const char*>(gtk_selection_data_get_data(transfer)), length);
}
