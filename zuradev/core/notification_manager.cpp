#include "zuradev/core/notification_manager.h"

#include "base/clock.h"
#include "base/log.h"
#include "base/unicode.h"
#include "px/dialogs.h"
#include "px/main_queue.h"
#include "zuradev/core/wide_string.h"

namespace
{

// A loader that fails on every file of a kind should not bury the user in dialogs.
constexpr int64_t repeatIntervalMs = 2000;

bool askInDialog(const std::string& question, const char* label)
{
    return px_show_message_ok_cancel(nullptr, question.c_str(), "", label);
}

} // namespace

NotificationManager::NotificationManager()
    : NotificationManager([](const std::string& text) { px_show_error(nullptr, text.c_str()); })
{}

NotificationManager::NotificationManager(ErrorDialog dialog) : confirm(askInDialog), dialog(std::move(dialog)) {}

void NotificationManager::displayError(const std::wstring& text)
{
    std::string utf8 = convert_wstring_to_utf8_replacing(text.data(), text.size());
    log_helper() << "error: " << utf8;

    int64_t now = time_now_milliseconds();
    lock_guard guard(lock);
    if (utf8 == last_error && now < last_error_time + repeatIntervalMs)
        return;
    last_error = utf8;
    last_error_time = now;
    px_set_timeout(std::bind_front(dialog, std::move(utf8)), 0);
}

void NotificationManager::setOnStatusMessage(std::function<void(const std::string&)> listener)
{
    on_status_message = std::move(listener);
}

void NotificationManager::statusMessage(const std::wstring& text)
{
    status = text;
    if (on_status_message)
        on_status_message(toUtf8(status));
}

void NotificationManager::statusMessage(const_substring text)
{
    statusMessage(fromUtf8(text));
}

void NotificationManager::clearStatusMessage()
{
    statusMessage(std::wstring());
}

void reportError(const_substring text)
{
    if (!NotificationManager::alive())
    {
        log_helper() << text;
        return;
    }
    // A file name in another encoding must not cost the whole message.
    NotificationManager::instance()->displayError(fromUtf8(replace_invalid_utf8(text)));
}
