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

// More would not fit on the screen.
constexpr size_t mostInOneDialog = 10;

bool askInDialog(const std::string& question, const char* label)
{
    return px_show_message_ok_cancel(nullptr, question.c_str(), "", label);
}

} // namespace

// With those on the screen. A session may have twenty files on a drive that is not there.
struct NotificationManager::UnreadErrors
{
    // Whether it is the first.
    bool add(std::string text)
    {
        const lock_guard guard(lock);
        texts.push_back(std::move(text));
        return texts.size() == 1;
    }

    void show(const ErrorDialog& dialog)
    {
        for (size_t shown = 0; const size_t count = drop_and_count(shown); shown = count)
            dialog(joined(count));
    }

private:
    size_t drop_and_count(size_t shown)
    {
        const lock_guard guard(lock);
        texts.erase(texts.begin(), texts.begin() + ptrdiff_t(shown));
        return texts.size();
    }

    std::string joined(size_t count)
    {
        const lock_guard guard(lock);
        std::string all = texts.front();
        for (size_t i = 1; i < std::min(count, mostInOneDialog); ++i)
            all += "\n\n" + texts[i];
        if (count > mostInOneDialog)
            all += "\n\nThe console names " + std::to_string(count - mostInOneDialog) + " more.";
        return all;
    }

    mutex lock;
    std::vector<std::string> texts;
};

NotificationManager::NotificationManager()
    : NotificationManager([](const std::string& text) { px_show_error(nullptr, text.c_str()); })
{}

NotificationManager::NotificationManager(ErrorDialog dialog)
    : confirm(askInDialog), dialog(std::move(dialog)), unread(std::make_shared<UnreadErrors>())
{}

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
    if (unread->add(std::move(utf8)))
        px_set_timeout([show = dialog, errors = unread] { errors->show(show); }, 0);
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
