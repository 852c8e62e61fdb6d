#include "px/gtk/file_dialog.h"

#include "base/file.h"
#include "px/detail/c_ptr.h"
#include "px/gtk/key_translation.h"

namespace
{

constexpr int choice_response = 1, folder_response = 2;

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

// All that GTK does with the first row that a search has found is to put the cursor there.
void select_cursor_row(GtkTreeView* list)
{
    GtkTreePath* row = nullptr;
    gtk_tree_view_get_cursor(list, &row, nullptr);
    if (const c_ptr<GtkTreePath, gtk_tree_path_free> owned{ row })
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(list), row);
}

bool types_text(const GdkEventKey& key)
{
    const bool is_accent = key.keyval >= GDK_KEY_dead_grave && key.keyval <= GDK_KEY_dead_greek;
    return !is_shortcut(key) && (is_accent || gdk_keyval_to_unicode(key.keyval) > ' ');
}

bool edits_text(const GdkEventKey& key)
{
    return types_text(key) || key.keyval == GDK_KEY_space || key.keyval == GDK_KEY_BackSpace;
}

// GTK's list of completions would take an Enter that is meant for the name. What it adds to the name by itself comes at
// a time of its own, and would have to be deleted too by whoever mistypes.
void complete_nothing_unasked(GtkEntryCompletion* completion)
{
    gtk_entry_completion_set_popup_completion(completion, false);
    g_signal_connect(completion, "insert-prefix", G_CALLBACK(gtk_true), nullptr);
}

GtkEntryCompletion* completion_of(GtkWidget* focus)
{
    return GTK_IS_ENTRY(focus) ? gtk_entry_get_completion(GTK_ENTRY(focus)) : nullptr;
}

std::vector<std::string> names_beginning_like(const std::filesystem::path& path, bool of_folders)
{
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(path.parent_path(), error), end; entry != end;
         entry.increment(error))
    {
        std::string name = entry->path().filename();
        std::error_code gone;
        if (name.starts_with(path.filename().native()) && (!of_folders || entry->is_directory(gone)))
            names.push_back(std::move(name));
    }
    return names;
}

// Ends with a whole character.
std::string shared_beginning(const std::vector<std::string>& names)
{
    std::string shared = names.front();
    for (const std::string& name : names)
        shared.erase(std::ranges::mismatch(shared, name).in1, shared.end());
    const char* end = nullptr;
    g_utf8_validate(shared.c_str(), -1, &end);
    return { shared.c_str(), end };
}

// "~" and a name is one of a file, and not the home folder of another user.
std::string path_of(std::string typed, const std::string& folder)
{
    const std::string name = g_strstrip(typed.data());
    const bool is_whole = name == "~" || name.starts_with("~/") || name.find("://") != name.npos;
    const c_ptr<GFile, g_object_unref> here(g_file_new_for_path(folder.c_str()));
    const c_ptr<GFile, g_object_unref> file(is_whole ? g_file_parse_name(name.c_str())
                                                     : g_file_resolve_relative_path(here.get(), name.c_str()));
    const c_ptr<char, g_free> path(g_file_get_path(file.get()));
    return name.empty() || !path ? "" : path.get();
}

void replace_name(GtkEntry* field, const std::string& name, const std::string& next)
{
    std::string text = gtk_entry_get_text(field);
    const size_t start = text.rfind(name);
    if (start == std::string::npos)
        return;
    gtk_entry_set_text(field, text.replace(start, std::string::npos, next).c_str());
    gtk_editable_set_position(GTK_EDITABLE(field), -1);
}

// The button takes what has been named or marked where the focus is.
void keep_focus_on_click(GtkDialog* dialog, int response)
{
    gtk_widget_set_focus_on_click(gtk_dialog_get_widget_for_response(dialog, response), false);
}

} // namespace

file_dialog::file_dialog(px_window_t* window, const char* title, GtkFileChooserAction action,
                         const_substring first_folder)
    : modal_dialog(gtk_file_chooser_dialog_new(title, nullptr, action, "_Cancel", GTK_RESPONSE_CANCEL, nullptr),
                   toplevel_of(window ? window : get_current_window()))
{
    const auto on_response = +[](GtkDialog* dialog, int response, file_dialog* self) {
        if (response > 0 && !self->take_answer(response))
            g_signal_stop_emission_by_name(dialog, "response");
    };
    const auto on_focus = +[](GtkWindow*, GtkWidget* focus) {
        if (GtkEntryCompletion* completion = completion_of(focus))
            complete_nothing_unasked(completion);
    };
    const auto on_key = +[](GtkWidget*, GdkEventKey* key, file_dialog* self) -> gboolean {
        if (key->keyval == GDK_KEY_Tab && !is_shortcut(*key))
            return self->complete_by_tab();
        if (self->is_searching() && edits_text(*key))
            self->go_on_searching();
        else if (types_text(*key))
            self->begin_name();
        return false;
    };
    const auto on_folder = +[](GtkFileChooser* chooser, file_dialog* self) { self->folder = folder_of(chooser); };

    g_signal_connect(get(), "response", G_CALLBACK(on_response), this);
    g_signal_connect(get(), "set-focus", G_CALLBACK(on_focus), this);
    g_signal_connect(get(), "key-press-event", G_CALLBACK(on_key), this);
    g_signal_connect(get(), "current-folder-changed", G_CALLBACK(on_folder), this);
    enter_folder(first_folder.empty() ? get_current_directory() : first_folder.str());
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
    keep_focus_on_click(get(), folder_response);
}

void file_dialog::add_choice_button(const char* label)
{
    add_default_button(label, choice_response);
    keep_focus_on_click(get(), choice_response);
}

bool file_dialog::choose(std::vector<std::string>* out)
{
    if (run() == GTK_RESPONSE_CANCEL)
        return false;
    for (const std::string& path : answer)
    {
        out->push_back(path);
        if (const c_ptr<char, g_free> uri{ g_filename_to_uri(path.c_str(), nullptr, nullptr) })
            gtk_recent_manager_add_item(gtk_recent_manager_get_default(), uri.get());
    }
    return true;
}

GtkWidget* file_dialog::focus() const
{
    return gtk_window_get_focus(GTK_WINDOW(get()));
}

bool file_dialog::is_for(GtkFileChooserAction action) const
{
    return gtk_file_chooser_get_action(chooser()) == action;
}

// What the focus is in, unless that is one of the buttons.
GtkWidget* file_dialog::contents() const
{
    return focus() ? gtk_widget_get_ancestor(focus(), GTK_TYPE_FILE_CHOOSER_WIDGET) : nullptr;
}

bool file_dialog::is_searching() const
{
    gboolean is_searching = false;
    if (contents())
        g_object_get(contents(), "search-mode", &is_searching, nullptr);
    return is_searching;
}

// What a search has found takes the focus, and would stay until GTK searches for what is typed next, a moment later.
void file_dialog::go_on_searching()
{
    if (GTK_IS_TREE_VIEW(focus()))
        gtk_tree_view_set_model(GTK_TREE_VIEW(focus()), nullptr);
}

// GTK would search all folders below for what is typed in its list, in its own time, and select what it finds.
void file_dialog::begin_name()
{
    if (!contents() || GTK_IS_ENTRY(focus()))
        return;
    // Or GTK would clear the name when it is that of the selected row.
    gtk_file_chooser_unselect_all(chooser());
    g_signal_emit_by_name(contents(), "location-popup", "");
    // Beside "Other Locations" the field has been hidden, and would miss the key.
    gtk_widget_realize(focus());
}

// The selected rows where the focus is in a list, and otherwise the name in the field.
std::vector<std::string> file_dialog::named_paths() const
{
    if (GTK_IS_SEARCH_ENTRY(focus()))
        return {};
    const bool saves = is_for(GTK_FILE_CHOOSER_ACTION_SAVE);
    const c_ptr<char, g_free> name(saves                   ? gtk_file_chooser_get_current_name(chooser())
                                   : GTK_IS_ENTRY(focus()) ? g_strdup(gtk_entry_get_text(GTK_ENTRY(focus())))
                                                           : nullptr);
    std::vector<std::string> paths =
        name && !GTK_IS_TREE_VIEW(focus()) ? std::vector{ path_of(name.get(), folder) } : chosen_paths(chooser());
    std::erase(paths, "");
    if (saves)
        return paths;
    if (paths.empty() && GTK_IS_TREE_VIEW(focus()))
    {
        select_cursor_row(GTK_TREE_VIEW(focus()));
        paths = chosen_paths(chooser());
    }
    if (file_info info; paths.size() == 1 && !stat_file(paths.front().c_str(), &info))
        paths.front() = complete(paths.front());
    return paths;
}

// To the only name that begins like this. What several have in common is left in the field, to go on from there.
std::string file_dialog::complete(const std::filesystem::path& path) const
{
    const std::vector<std::string> names = names_beginning_like(path, is_for(GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER));
    if (names.empty())
        return path;
    const std::string completed = names.size() == 1 ? path.parent_path() / names.front() : path;
    const char* const end = names.size() == 1 && directory_exists(completed.c_str()) ? "/" : "";
    if (GTK_IS_ENTRY(focus()))
        replace_name(GTK_ENTRY(focus()), path.filename(), shared_beginning(names) + end);
    return completed;
}

// GTK would do so only once it has listed the folder, and until then the next letters would follow what is incomplete.
// False leaves the key to GTK.
bool file_dialog::complete_by_tab() const
{
    if (!completion_of(focus()) || gtk_editable_get_selection_bounds(GTK_EDITABLE(focus()), nullptr, nullptr))
        return false;
    const std::string typed = gtk_entry_get_text(GTK_ENTRY(focus()));
    complete(path_of(typed, folder) + (typed.ends_with('/') ? "/" : ""));
    return true;
}

// False when the dialog goes on.
bool file_dialog::take_answer(int response)
{
    const auto is_folder = [](const std::string& path) { return directory_exists(path.c_str()); };
    answer = response == choice_response || GTK_IS_ENTRY(focus()) ? named_paths() : std::vector<std::string>();
    if (response == folder_response)
    {
        if (answer.empty())
            answer = { folder };
        return is_folder(answer.front());
    }
    if (is_for(GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER))
        return !answer.empty() && std::ranges::all_of(answer, is_folder);
    if (answer.size() == 1 && is_folder(answer.front()))
    {
        enter_folder(answer.front());
        return false;
    }
    const auto is_file = [](const std::string& path) { return file_exists(path.c_str()); };
    return !answer.empty() && (is_for(GTK_FILE_CHOOSER_ACTION_SAVE) || std::ranges::all_of(answer, is_file));
}

// What is typed next is the name of something in it, also while GTK still looks for it.
void file_dialog::enter_folder(const std::string& path)
{
    folder = path;
    if (GTK_IS_ENTRY(focus()))
        gtk_entry_set_text(GTK_ENTRY(focus()), "");
    gtk_file_chooser_set_current_folder(chooser(), path.c_str());
}
