#include "tests/support/scripted_dialogs.h"

#include "base/path.h"
#include "px/dialogs.h"
#include "px/window.h"

#include <sstream>

namespace
{

scripted_dialogs* g_user = nullptr;
int g_open_dialogs = 0;

void tell(px_window_t* parent, std::string dialog)
{
    // A real dialog looks at its parent too, so the sanitizer is to see one that has been freed.
    if (parent)
        (void)px_window_lifetime(parent);
    if (!g_user)
        return;
    g_user->shown.push_back(std::move(dialog));
    g_open_dialogs++;
    if (const auto meanwhile = g_user->meanwhile)
        meanwhile();
    g_open_dialogs--;
}

std::string ask(px_window_t* parent, std::string dialog)
{
    tell(parent, std::move(dialog));
    if (!g_user || g_user->answers.empty())
        return "cancel";
    std::string answer = std::move(g_user->answers.front());
    g_user->answers.pop_front();
    return answer;
}

bool ask_for_paths(px_window_t* parent, std::string dialog, std::vector<std::string>* out)
{
    const std::string answer = ask(parent, std::move(dialog));
    if (answer == "cancel")
        return false;
    std::istringstream lines(answer);
    for (std::string path; std::getline(lines, path);)
        out->push_back(path);
    return true;
}

} // namespace

scripted_dialogs::scripted_dialogs()
{
    g_user = this;
}

scripted_dialogs::~scripted_dialogs()
{
    g_user = nullptr;
}

bool px_is_dialog_open()
{
    return g_open_dialogs > 0;
}

bool px_show_open_dialog(px_window_t* parent, const px_file_filters&, const_substring, unsigned,
                         std::vector<std::string>* out)
{
    return ask_for_paths(parent, "open", out);
}

bool px_show_select_folder_dialog(px_window_t* parent, const_substring, bool, std::vector<std::string>* out)
{
    return ask_for_paths(parent, "folder", out);
}

bool px_show_save_dialog(px_window_t* parent, const px_file_filters&, const_substring folder, const_substring name,
                         const_substring, std::string* out)
{
    const std::string answer = ask(parent, "save as: " + name.str());
    // A bare name goes to the folder in which the dialog opens, as it does when it is typed.
    if (answer != "cancel")
        *out = make_full_path(folder, answer);
    return answer != "cancel";
}

void px_show_error(px_window_t* parent, const char* text)
{
    tell(parent, std::string("error: ") + text);
}

void px_show_message(px_window_t* parent, const char* text)
{
    tell(parent, std::string("message: ") + text);
}

bool px_show_message_ok_cancel(px_window_t* parent, const char* text, const char*, const char*)
{
    return ask(parent, std::string("question: ") + text) == "ok";
}

px_unsaved_changes px_show_unsaved_changes_dialog(px_window_t* parent, const_substring document_name)
{
    const std::string answer = ask(parent, "unsaved: " + document_name.str());
    return answer == "save"      ? px_unsaved_changes::save
           : answer == "discard" ? px_unsaved_changes::dont_save
                                 : px_unsaved_changes::cancel;
}
