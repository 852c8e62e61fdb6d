#pragma once

#include "px/detail/c_ptr.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/native_window.h"

#include <string>
#include <vector>

// A file chooser that has its Cancel button and shows its first folder. It takes a name that is typed at any speed.
class file_dialog : public modal_dialog
{
public:
    file_dialog(px_window_t* window, const char* title, GtkFileChooserAction action, const_substring folder);
    ~file_dialog();

    GtkFileChooser* chooser() const { return GTK_FILE_CHOOSER(get()); }

    void add_filter(const_substring label, const std::vector<std::string>& patterns);
    // Answers with the folder that is shown.
    void add_folder_button(const char* label);

    // Runs until the user has cancelled or has chosen something, which is appended.
    bool choose(std::vector<std::string>* out);

private:
    void enter_field(GtkWidget* focus);
    void go_elsewhere(GtkWidget* focus);
    void leave_first_row();
    bool take_typed_name();
    std::string typed_path() const;
    void enter_folder(const std::string& path);
    std::vector<std::string> answer_to(int response) const;

    std::string shown_folder, typed_choice;
    c_ptr<GtkEntry, g_object_unref> field; // in which a name has been typed, unless the user has gone elsewhere since
};

// Whether the file dialog that is open looks at the disk, after Enter or in a new folder. Keys typed meanwhile are for
// what comes of that.
bool is_file_dialog_busy();
