// The desktop's own dialogs. Main thread only. Each call returns when the user has answered, and work items run
// meanwhile, so its caller holds no lock and leaves nothing half changed. A dialog belongs to the window that is given,
// or, for null, to the current one. A person answers one at a time: what comes meanwhile waits until that has closed.
#pragma once

#include "base/substring.h"

#include <utility>
#include <vector>

struct px_window_t;

// Whether one of them is open or waits to open. A question that can be asked later is not asked meanwhile.
bool px_is_dialog_open();

// Kinds of files: each a label and its extensions, without the dot.
using px_file_filters = std::vector<std::pair<const_substring, std::vector<const_substring>>>;

constexpr unsigned px_open_multiple = 0x1;
constexpr unsigned px_open_folders_too = 0x2;

// These start in the folder, or in the current directory when it is empty. They answer false, and leave out as it was,
// when the user cancels. The first two append to out.
bool px_show_open_dialog(px_window_t* window, const px_file_filters& filters, const_substring folder, unsigned flags,
                         std::vector<std::string>* out);
bool px_show_select_folder_dialog(px_window_t* window, const_substring folder, bool multiple,
                                  std::vector<std::string>* out);
// When one of the filters has the extension, a name that the user types without any gets it.
bool px_show_save_dialog(px_window_t* window, const px_file_filters& filters, const_substring folder,
                         const_substring name, const_substring extension, std::string* out);

// Without a display these two log their text. While another dialog is open they return at once, and show it afterwards.
void px_show_error(px_window_t* window, const char* text);
void px_show_message(px_window_t* window, const char* text);
// True for the button with the label, which is "OK" when null. Enter presses "Cancel", since what the other button does
// may destroy a text. The title is not shown.
bool px_show_message_ok_cancel(px_window_t* window, const char* text, const char* title, const char* ok_label);

enum class px_unsaved_changes
{
    cancel,
    save,
    dont_save,
};

px_unsaved_changes px_show_unsaved_changes_dialog(px_window_t* window, const_substring document_name);
