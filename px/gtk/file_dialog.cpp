#include "px/gtk/file_dialog.h"

#include "base/file.h"
#include "base/path.h"
#include "px/detail/c_ptr.h"
#include "px/gtk/early_keys.h"
#include "px/main_queue.h"

#include <filesystem>
#include <iterator>

namespace
{

constexpr int folder_response = 1, typed_response = 2;

std::string folder_of(GtkFileChooser* chooser)
{
    const c_ptr<char, g_free> folder(gtk_file_chooser_get_current_folder(chooser));
    return folder ? folder.get() : "";
}

std::vector<std::string> chosen_paths(GtkFileChooser* chooser)
{
    std::vector<std::string> paths;
    GSList* list = gtk_file_chooser_get_filenames(chooser);
    for (GSList* item = list; item; item = item->next)
        paths.emplace_back(static_cast<const char*>(item->data));
    g_slist_free_full(list, g_free);
    return paths;
}

bool is_enter(const GdkEventKey& key)
{
    return key.keyval == GDK_KEY_Return || key.keyval == GDK_KEY_KP_Enter;
}

} // namespace

file_dialog::file_dialog(px_window_t* window, const char* title, GtkFileChooserAction action, const_substring folder)
    : modal_dialog(gtk_file_chooser_dialog_new(title, nullptr, action, "_Cancel", GTK_RESPONSE_CANCEL, nullptr),
                   toplevel_of(window ? window : get_current_window())),
      shown_folder(folder.empty() ? get_current_directory() : folder.str())
{
    const auto on_folder = +[](GtkFileChooser* chooser, file_dialog* self) {
        if (std::string shown = folder_of(chooser); !shown.empty())
            self->shown_folder = std::move(shown);
    };
    const auto on_focus = +[](GtkWindow*, GtkWidget* focus, file_dialog* self) { self->enter_field(focus); };
    const auto on_selection = +[](GtkFileChooser*, file_dialog* self) {
        // GTK disables the button where a folder is selected, and then takes no name that is typed.
        if (gtk_file_chooser_get_action(self->chooser()) == GTK_FILE_CHOOSER_ACTION_SAVE)
            gtk_dialog_set_response_sensitive(self->get(), GTK_RESPONSE_ACCEPT, true);
        else
            self->leave_first_row();
        self->go_elsewhere(gtk_window_get_focus(GTK_WINDOW(self->get())));
    };
    const auto on_key = +[](GtkWidget*, GdkEventKey* key, file_dialog* self) -> gboolean {
        return is_enter(*key) && self->take_typed_name();
    };
    const auto on_cursor = +[] { px_set_timeout(deliver_early_keys, 0); };

    if (!shown_folder.empty())
        gtk_file_chooser_set_current_folder(chooser(), shown_folder.c_str());
    g_signal_connect(get(), "current-folder-changed", G_CALLBACK(on_folder), this);
    g_signal_connect(get(), "set-focus", G_CALLBACK(on_focus), this);
    g_signal_connect(get(), "selection-changed", G_CALLBACK(on_selection), this);
    g_signal_connect(get(), "key-press-event", G_CALLBACK(on_key), this);
    gtk_widget_realize(GTK_WIDGET(get()));
    g_signal_connect(gtk_widget_get_window(GTK_WIDGET(get())), "notify::cursor", G_CALLBACK(on_cursor), nullptr);
}

file_dialog::~file_dialog()
{
    g_signal_handlers_disconnect_by_data(get(), this);
}

void file_dialog::add_filter(const_substring label, const std::vector<std::string>& patterns)
{
    GtkFileFilter* filter = gtk_file_filter_new();
    gtk_file_filter_set_name(filter, label.str().c_str());
    for (const std::string& pattern : patterns)
        gtk_file_filter_add_pattern(filter, pattern.c_str());
    gtk_file_chooser_add_filter(chooser(), filter);
}

void file_dialog::add_folder_button(const char* label)
{
    add_button(label, folder_response);
}

bool file_dialog::choose(std::vector<std::string>* out)
{
    for (int response = run(); response != GTK_RESPONSE_CANCEL; response = run())
    {
        const std::vector<std::string> paths = answer_to(response);
        out->insert(out->end(), paths.begin(), paths.end());
        if (!paths.empty())
            return true;
    }
    return false;
}

void file_dialog::enter_field(GtkWidget* focus)
{
    if (!GTK_IS_ENTRY(focus))
        return go_elsewhere(focus);
    field.reset(GTK_ENTRY(g_object_ref(focus)));
    // GTK's list of completions would take an Enter that is meant for the name. Tab still completes.
    if (GtkEntryCompletion* completion = gtk_entry_get_completion(field.get()))
        gtk_entry_completion_set_popup_completion(completion, false);
}

// By a key or a click. A search selects files too, but at a time of its own.
void file_dialog::go_elsewhere(GtkWidget* focus)
{
    if (g_current_event && !GTK_IS_ENTRY(focus))
        field.reset();
}

// In a folder that has been entered by name GTK selects the first row, and takes that back when something is typed.
// With it goes what has been typed, where that is the beginning of the row's name.
void file_dialog::leave_first_row()
{
    GtkWidget* const focus = gtk_window_get_focus(GTK_WINDOW(get()));
    if (!GTK_IS_ENTRY(focus) || *gtk_entry_get_text(GTK_ENTRY(focus)))
        return;
    g_signal_handlers_block_matched(get(), G_SIGNAL_MATCH_DATA, 0, 0, nullptr, nullptr, this);
    gtk_file_chooser_unselect_all(chooser());
    g_signal_handlers_unblock_matched(get(), G_SIGNAL_MATCH_DATA, 0, 0, nullptr, nullptr, this);
}

// GTK would look for the name in its own time: letters search the folder, and Enter may come before the search has
// found it, or while it has selected what only the first letters had found.
bool file_dialog::take_typed_name()
{
    const std::string path = typed_path();
    file_info info;
    if (path.empty() || !stat_file(path.c_str(), &info))
        return false;
    const bool wants_folder = gtk_file_chooser_get_action(chooser()) == GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER;
    if (wants_folder && !info.is_directory())
        return false;
    if (info.is_directory() && !wants_folder)
        enter_folder(path);
    else
    {
        typed_choice = path;
        gtk_dialog_response(get(), typed_response);
    }
    return true;
}

// Empty when none has been typed, or the user has gone elsewhere since.
std::string file_dialog::typed_path() const
{
    const std::string name = field ? gtk_entry_get_text(field.get()) : "";
    if (name.empty())
        return {};
    const std::string path = name.starts_with("~/") ? convert_from_native_path(name) : name;
    return (std::filesystem::path(shown_folder) / path).lexically_normal();
}

// What is typed next is the name of something in it.
void file_dialog::enter_folder(const std::string& path)
{
    GtkWidget* const contents = gtk_widget_get_ancestor(GTK_WIDGET(field.get()), GTK_TYPE_FILE_CHOOSER_WIDGET);
    shown_folder = path;
    gtk_file_chooser_set_current_folder(chooser(), path.c_str());
    g_signal_emit_by_name(contents, "location-popup", "");
}

std::vector<std::string> file_dialog::answer_to(int response) const
{
    if (response == typed_response)
        return { typed_choice };
    if (response != folder_response)
        return chosen_paths(chooser());
    // None for a search, or the list of recent files.
    const std::string folder = folder_of(chooser());
    return folder.empty() ? std::vector<std::string>() : std::vector{ folder };
}

bool is_file_dialog_busy()
{
    GtkWidget* grabbing = gtk_grab_get_current();
    GtkWidget* dialog = grabbing ? gtk_widget_get_toplevel(grabbing) : nullptr;
    return GTK_IS_FILE_CHOOSER_DIALOG(dialog) && gdk_window_get_cursor(gtk_widget_get_window(dialog));
}
