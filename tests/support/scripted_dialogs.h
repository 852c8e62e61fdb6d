#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

// The user in front of the dialogs of px/dialogs.h. A program that uses this class has no others: the linker takes its
// functions in place of the desktop's, which have tests of their own. One at a time.
class scripted_dialogs
{
public:
    scripted_dialogs();
    scripted_dialogs(const scripted_dialogs&) = delete;
    ~scripted_dialogs();

    // One for each dialog that asks: "save" or "discard" for unsaved changes, "ok" for a question, paths with line
    // feeds between them for a chooser, and "cancel" for any. A dialog for which none is left is cancelled.
    std::deque<std::string> answers;

    // Runs while a dialog is open, as the main loop would.
    std::function<void()> meanwhile;

    // Each dialog so far: "unsaved: NAME", "question: TEXT", "error: TEXT", "message: TEXT", "save as: NAME", "open",
    // or "folder".
    std::vector<std::string> shown;
};
