#pragma once

#include "base/mutex.h"
#include "base/substring.h"
#include "zuradev/core/singleton.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

// The engine's way to tell the user something without knowing of windows: errors in a dialog, news in the status bar.
class NotificationManager : public Singleton<NotificationManager>
{
public:
    // Shows an error's text on the main thread.
    using ErrorDialog = std::function<void(const std::string&)>;

    // Errors are shown in the platform's dialog, or by the function that is given.
    NotificationManager();
    explicit NotificationManager(ErrorDialog dialog);

    // Logs the error and has it shown, unless it repeats the last one within two seconds. Those that come before the
    // dialog opens, or while it is open, share one. Any thread may call.
    void displayError(const std::wstring& text);

    // Asks, on the main thread, whether to go on; the label is that of the button that does. Work items run meanwhile.
    std::function<bool(const std::string& question, const char* label)> confirm;

    // The status belongs to the main thread. Its one listener gets every new text as UTF-8.
    void setOnStatusMessage(std::function<void(const std::string&)> listener);
    void statusMessage(const std::wstring& text);
    void statusMessage(const_substring text);
    void clearStatusMessage();
    const std::wstring& statusMessage() const { return status; }

private:
    const ErrorDialog dialog;

    mutex lock; // guards the next two
    int64_t last_error_time = 0;
    std::string last_error;

    struct UnreadErrors;
    const std::shared_ptr<UnreadErrors> unread; // outlives the manager until they have been shown

    std::wstring status;
    std::function<void(const std::string&)> on_status_message;
};

// Displays the error through the manager; before the engine has started, it is only logged.
void reportError(const_substring text);
