#include "px/gtk/text_transfer.h"

#include "base/unicode.h"

namespace
{

constexpr char utf8_target[] = "UTF8_STRING";
constexpr const char* targets_by_preference[] = {
    utf8_target, "text/plain;charset=utf-8", "COMPOUND_TEXT", "TEXT", "STRING", "text/plain",
};

std::optional<std::string_view> bytes_of(const GtkSelectionData* transfer)
{
    const int length = transfer ? gtk_selection_data_get_length(transfer) : -1;
    if (length < 0)
        return std::nullopt;
    return std::string_view(reinterpret_cast<const char*>(gtk_selection_data_get_data(transfer)), size_t(length));
}

} // namespace

shared_text valid_text(const_substring text)
{
    return std::make_shared<string_buffer>(is_valid_utf8(text) ? text : const_substring(replace_invalid_utf8(text)));
}

target_list text_targets()
{
    target_list targets(gtk_target_list_new(nullptr, 0));
    gtk_target_list_add_text_targets(targets.get(), 0);
    return targets;
}

void put_text(GtkSelectionData* transfer, std::string_view text)
{
    const std::string repaired = is_valid_utf8(text) ? "" : replace_invalid_utf8(text);
    const std::string_view valid = repaired.empty() ? text : repaired;
    gtk_selection_data_set_text(transfer, valid.data(), int(valid.size()));
}

GdkAtom best_text_target(std::span<const GdkAtom> offered)
{
    for (const char* name : targets_by_preference)
        if (const GdkAtom target = gdk_atom_intern_static_string(name); std::ranges::count(offered, target) > 0)
            return target;
    return GDK_NONE;
}

shared_text received_text(const GtkSelectionData* transfer)
{
    const std::optional<std::string_view> bytes = bytes_of(transfer);
    if (!bytes)
        return nullptr;
    // GTK's own reading would end at a zero byte, and give up all for one that is no UTF-8.
    if (gtk_selection_data_get_data_type(transfer) == gdk_atom_intern_static_string(utf8_target))
        return valid_text(*bytes);
    const c_ptr<guchar, g_free> converted(gtk_selection_data_get_text(transfer));
    if (!converted)
        return nullptr;
    return valid_text(reinterpret_cast<const char*>(converted.get()));
}

std::optional<std::string> received_bytes(const GtkSelectionData* transfer)
{
    const std::optional<std::string_view> bytes = bytes_of(transfer);
    return bytes ? std::optional<std::string>(*bytes) : std::nullopt;
}
