#pragma once

#include "px/gtk/modal_dialog.h"
#include "px/gtk/native_window.h"

#include <filesystem>
#include <string>
#include <vector>

// A file chooser that has its Cancel button and shows its first folder. What is typed is a name, also in the list of
// files, and every way to confirm it takes just that.
class file_dialog : public modal_dialog
{
public:
    file_dialog(px_window_t* window, const char* title, GtkFileChooserAction action, const_substring first_folder);
    ~file_dialog();

    GtkFileChooser* chooser() const { return GTK_FILE_CHOOSER(get()); }

    void add_filter(const_substring label, const std::vector<std::string>& patterns);
    // Answers with the folder that has been named, or else with the one that is shown.
    void add_folder_button(const char* label);

    // Takes the file or folder that has been named or marked. Enter presses it too.
    void add_choice_button(const char* label);

    // Runs until the user has cancelled or has chosen something, which is appended.
    bool choose(std::vector<std::string>* out);

private:
    GtkWidget* focus() const;
    GtkWidget* contents() const;
    bool is_for(GtkFileChooserAction action) const;
    bool is_searching() const;
    void go_on_searching();
    void begin_name();
    std::vector<std::string> named_paths() const;
    std::string complete(const std::filesystem::path& path) const;
    bool complete_by_tab() const;
    bool take_answer(int response);
    void enter_folder(const std::string& path);

    std::string folder;              // which GTK shows, or will when the disk has answered
    std::vector<std::string> answer; // of the last run
};
