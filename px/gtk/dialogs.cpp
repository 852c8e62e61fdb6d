#include "px/dialogs.h"

#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "px/detail/c_ptr.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/unasked_dialog.h"
#include "px/gtk/window_signals.h"

namespace
{
constexpr int open_folder_response = 1;
constexpr char cancel_label[] = "_Cancel";

GtkWindow* parent_for(px_window_t* window)
{
    return toplevel_of(window ? window : get_current_window());
}

std::string without_mnemonic(const_substring label)
{
    std::string escaped;
    for (char c : label)
        escaped.append(c == '_' ? 2 : 1, c);
    return escaped;
}

void show_alert(px_window_t* window, GtkMessageType type, const char* text)
{
    if (!gdk_display_get_default())
    {
        log_helper() << text;
        return;
    }
    modal_dialog alert(new_message_box(type, text), parent_for(window));
    alert.add_default_button("_OK", GTK_RESPONSE_OK);
    keep_typing_from(GTK_WINDOW(alert.get()));
    alert.run();
}

bool confirm(GtkWindow* parent, const_substring message, const_substring detail, const char* label)
{
    modal_dialog question(new_message_box(GTK_MESSAGE_QUESTION, message, detail), parent);
    question.add_button(cancel_label, GTK_RESPONSE_CANCEL);
    question.add_default_button(label, GTK_RESPONSE_OK);
    keep_typing_from(GTK_WINDOW(question.get()));
    return question.run() == GTK_RESPONSE_OK;
}

// A file chooser that has its Cancel button and shows its first folder.
class file_dialog : public modal_dialog
{
public:
    file_dialog(px_window_t* window, const char* title, GtkFileChooserAction action, const_substring folder)
        : modal_dialog(gtk_file_chooser_dialog_new(title, nullptr, action, cancel_label, GTK_RESPONSE_CANCEL, nullptr),
                       parent_for(window))
    {
        const std::string start = folder.empty() ? get_current_directory() : folder.str();
        if (!start.empty())
            gtk_file_chooser_set_current_folder(chooser(), start.c_str());
        if (px_window_t* parent = window ? window : get_current_window())
            connect_signal(parent, get(), "key-press-event", [parent](GdkEventKey* key) {
                // GTK looks at the disk before it answers, and what is typed meanwhile would end up in the name.
                if (key->keyval == GDK_KEY_Return || key->keyval == GDK_KEY_KP_Enter)
                    await_end_of_file_dialog(parent->toplevel);
                return false;
            });
    }

    GtkFileChooser* chooser() const { return GTK_FILE_CHOOSER(get()); }

    void add_filter(const_substring label, const std::vector<std::string>& patterns)
    {
        GtkFileFilter* filter = gtk_file_filter_new();
        gtk_file_filter_set_name(filter, label.str().c_str());
        for (const std::string& pattern : patterns)
            gtk_file_filter_add_pattern(filter, pattern.c_str());
        gtk_file_chooser_add_filter(chooser(), filter);
    }

    std::vector<std::string> chosen_paths() const
    {
        std::vector<std::string> paths;
        GSList* list = gtk_file_chooser_get_filenames(chooser());
        for (GSList* item = list; item; item = item->next)
            paths.emplace_back(static_cast<const char*>(item->data));
        g_slist_free_full(list, g_free);
        return paths;
    }

    // Runs until the user has cancelled or has chosen something, which is appended.
    bool choose(std::vector<std::string>* out)
    {
        for (int response = run(); response != GTK_RESPONSE_CANCEL; response = run())
        {
            const std::vector<std::string> paths = response == open_folder_response ? shown_folder() : chosen_paths();
            out->insert(out->end(), paths.begin(), paths.end());
            if (!paths.empty())
                return true;
        }
        return false;
    }

private:
    // None for a search, or the list of recent files.
    std::vector<std::string> shown_folder() const
    {
        if (const c_ptr<char, g_free> folder{ gtk_file_chooser_get_current_folder(chooser()) })
            return { folder.get() };
        return {};
    }
};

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

bool may_write(const file_dialog& dialog, const std::string& path)
{
    return !file_exists(path.c_str()) ||
           confirm(GTK_WINDOW(dialog.get()),
                   "“" + leaf_name(path).str() + "” already exists. Do you want to replace it?",
                   "Replacing it will overwrite its contents.", "_Replace");
}
} // namespace

bool px_show_open_dialog(px_window_t* window, const px_file_filters&, const_substring folder, unsigned flags,
                         std::vector<std::string>* out)
{
    file_dialog dialog(window, "Open", GTK_FILE_CHOOSER_ACTION_OPEN, folder);
    gtk_file_chooser_set_select_multiple(dialog.chooser(), (flags & px_open_multiple) != 0);
    if (flags & px_open_folders_too)
        dialog.add_button("Open _Folder", open_folder_response);
    dialog.add_default_button("_Open", GTK_RESPONSE_ACCEPT);
    return dialog.choose(out);
}

bool px_show_select_folder_dialog(px_window_t* window, const_substring folder, bool multiple,
                                  std::vector<std::string>* out)
{
    file_dialog dialog(window, "Select Folder", GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, folder);
    gtk_file_chooser_set_select_multiple(dialog.chooser(), multiple);
    dialog.add_default_button("_Open", GTK_RESPONSE_ACCEPT);
    return dialog.choose(out);
}

bool px_show_save_dialog(px_window_t* window, const px_file_filters& filters, const_substring folder,
                         const_substring name, const_substring extension, std::string* out)
{
    file_dialog dialog(window, "Save", GTK_FILE_CHOOSER_ACTION_SAVE, folder);
    dialog.add_default_button("_Save", GTK_RESPONSE_ACCEPT);
    const c_ptr<char, g_free> shown_name{ g_filename_display_name(name.empty() ? "untitled" : name.str().c_str()) };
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
    return confirm(parent_for(window), text, {}, ok_label ? without_mnemonic(ok_label).c_str() : "_OK");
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
    keep_letters_from(GTK_WINDOW(question.get()));

    switch (question.run())
    {
    case GTK_RESPONSE_YES: return px_unsaved_changes::save;
    case GTK_RESPONSE_NO: return px_unsaved_changes::dont_save;
    default: return px_unsaved_changes::cancel;
    }
}
