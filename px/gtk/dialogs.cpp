#include "px/dialogs.h"

#include "base/ascii.h"
#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "base/real_folder.h"
#include "px/detail/c_ptr.h"
#include "px/gtk/file_dialog.h"

namespace
{
constexpr char cancel_label[] = "_Cancel";

GtkWindow* parent_for(px_window_t* window)
{
    return toplevel_of(window ? window : get_current_window());
}

// Alt and its letter press a button at any time. "C" is that of "Cancel".
std::string with_mnemonic(const_substring label)
{
    const auto names_button = [](char c) { return ascii_lower(c) != ascii_upper(c) && ascii_lower(c) != 'c'; };
    const char* const letter = std::ranges::find_if(label, names_button);
    std::string marked;
    for (const char& c : label)
        marked.append(c == '_' || &c == letter ? "_" : "") += c;
    return marked;
}

void show_alert(px_window_t* window, GtkMessageType type, const char* text)
{
    if (!gdk_display_get_default())
    {
        log_helper() << text;
        return;
    }
    if (modal_dialog::is_one_open())
        return tell_later([=, parent = window ? px_window_lifetime(window) : std::weak_ptr<px_window_t>(),
                           kept = std::string(text)] { show_alert(parent.lock().get(), type, kept.c_str()); });
    modal_dialog alert(new_message_box(type, text), parent_for(window));
    alert.add_default_button("_OK", GTK_RESPONSE_OK);
    alert.run();
}

// What the other button does may destroy a text, so Enter presses "Cancel".
bool confirm(GtkWindow* parent, const_substring message, const_substring detail, const_substring label)
{
    modal_dialog question(new_message_box(GTK_MESSAGE_QUESTION, message, detail), parent);
    question.add_default_button(cancel_label, GTK_RESPONSE_CANCEL);
    question.add_button(with_mnemonic(label).c_str(), GTK_RESPONSE_OK);
    return question.run() == GTK_RESPONSE_OK;
}

// Offers the first of the filters that has the extension, and answers its extensions.
std::vector<const_substring> offer_file_type(file_dialog& dialog, const px_file_filters& filters,
                                             const_substring extension)
{
    const auto has_extension = [&](const auto& filter) { return std::ranges::count(filter.second, extension) != 0; };
    const auto type = std::ranges::find_if(filters, has_extension);
    if (extension.empty() || type == filters.end())
        return {};

    std::vector<std::string> patterns;
    for (const_substring each : type->second)
        patterns.push_back("*." + each.str());
    dialog.add_filter(type->first, patterns);
    dialog.add_filter("All Files", { "*" });
    return type->second;
}

// It may come from a stranger's workspace, and Enter is quick. GTK would take a name with a "/" for a path, and one
// that begins with "~" for a home folder.
std::string proposed_name(const_substring name)
{
    std::string proposed = name.empty() ? "untitled" : name.str();
    std::ranges::replace(proposed, '/', '_');
    return proposed.starts_with('~') ? "./" + proposed : proposed;
}

// The dialog does not show where links lead.
bool may_write(const file_dialog& dialog, const std::string& path)
{
    const std::string target = real_folder(path) + '/' + leaf_name(follow_links(path.c_str())).str();
    return !file_exists(path.c_str()) ||
           confirm(GTK_WINDOW(dialog.get()),
                   "“" + leaf_name(path).str() + "” already exists. Do you want to replace it?",
                   "Replacing it will overwrite the contents of " + target, "Replace");
}
} // namespace

bool px_is_dialog_open()
{
    return is_dialog_open();
}

bool px_show_open_dialog(px_window_t* window, const px_file_filters&, const_substring folder, unsigned flags,
                         std::vector<std::string>* out)
{
    file_dialog dialog(window, "Open", GTK_FILE_CHOOSER_ACTION_OPEN, folder);
    gtk_file_chooser_set_select_multiple(dialog.chooser(), (flags & px_open_multiple) != 0);
    if (flags & px_open_folders_too)
        dialog.add_folder_button("Open _Folder");
    dialog.add_choice_button("_Open");
    return dialog.choose(out);
}

bool px_show_select_folder_dialog(px_window_t* window, const_substring folder, bool multiple,
                                  std::vector<std::string>* out)
{
    file_dialog dialog(window, "Select Folder", GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, folder);
    gtk_file_chooser_set_select_multiple(dialog.chooser(), multiple);
    dialog.add_choice_button("_Open");
    return dialog.choose(out);
}

bool px_show_save_dialog(px_window_t* window, const px_file_filters& filters, const_substring folder,
                         const_substring name, const_substring extension, std::string* out)
{
    file_dialog dialog(window, "Save", GTK_FILE_CHOOSER_ACTION_SAVE, folder);
    dialog.add_choice_button("_Save");
    const c_ptr<char, g_free> shown_name{ g_filename_display_name(proposed_name(name).c_str()) };
    gtk_file_chooser_set_current_name(dialog.chooser(), shown_name.get());
    const std::vector<const_substring> known = offer_file_type(dialog, filters, extension);
    const std::string suffix = extension.empty() ? "" : "." + extension.str();

    // The question about an existing file is asked here, because only the finished name tells which file that is.
    for (std::vector<std::string> chosen; dialog.choose(&chosen); chosen.clear())
    {
        std::string& path = chosen.front();
        // What follows a dot may be a part of the name, as in "site.v2".
        if (!known.empty() && std::ranges::count(known, ::extension(path)) == 0)
            path += suffix;
        if (path.ends_with(suffix + suffix))
            path.resize(path.size() - suffix.size());
        if (may_write(dialog, path))
        {
            *out = path;
            return true;
        }
    }
    return false;
}

void px_show_error(px_window_t* window, const char* text)
{
    show_alert(window, GTK_MESSAGE_ERROR, text);
}

void px_show_message(px_window_t* window, const char* text)
{
    show_alert(window, GTK_MESSAGE_INFO, text);
}

bool px_show_message_ok_cancel(px_window_t* window, const char* text, const char*, const char* ok_label)
{
    return confirm(parent_for(window), text, {}, ok_label ? ok_label : "OK");
}

px_unsaved_changes px_show_unsaved_changes_dialog(px_window_t* window, const_substring document_name)
{
    const std::string message = "Do you want to save the changes you made to " + document_name.str() + "?";
    modal_dialog question(
        new_message_box(GTK_MESSAGE_WARNING, message, "Your changes will be lost if you don't save them."),
        parent_for(window));
    question.add_button("_Don't Save", GTK_RESPONSE_NO);
    question.add_button(cancel_label, GTK_RESPONSE_CANCEL);
    question.add_default_button("_Save", GTK_RESPONSE_YES);

    // Only whoever closes something is asked this, and may know the answer before the question is there.
    modal_dialog::end_typing();
    switch (question.run())
    {
    case GTK_RESPONSE_YES: return px_unsaved_changes::save;
    case GTK_RESPONSE_NO: return px_unsaved_changes::dont_save;
    default: return px_unsaved_changes::cancel;
    }
}
