#include "application/sheet/disk_check.h"

#include "application/sheet/file_source.h"
#include "application/sheet/sheet.h"
#include "base/file.h"
#include "base/path.h"
#include "px/file_system.h"
#include "px/main_queue.h"
#include "ui/control/control.h"
#include "ui/model/notifications.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/file_reader.h"

namespace
{

constexpr int stat_priority = 0;
constexpr int retry_delay_ms = 100;

// A longer file may be a log that grows all the time, and every reload holds up the keys.
constexpr int64_t longest_followed_at_once = 1024 * 1024;

// Null while there is nothing to compare.
FileBufferSource* settled_source(const sheet& owner)
{
    return owner.get_file_path().empty() || owner.get_buffer().isReading() ? nullptr : file_source(owner.get_buffer());
}

} // namespace

class disk_check::check_changed_callback final : public stat_file_callback
{
public:
    explicit check_changed_callback(std::weak_ptr<disk_check> asker) : asker(std::move(asker)) {}

    void async_stat_file(const_substring, bool, const file_info&) override {}

    void main_stat_file(const_substring, bool found, const file_info& info) override
    {
        const std::shared_ptr<disk_check> check = asker.lock();
        const FileBufferSource* const source = check ? settled_source(check->owner) : nullptr;
        // The editor's own save may have come in between.
        if (source && !isSameState(source->fileInfo, found ? info : file_info()))
            check->follow_file();
    }

private:
    const std::weak_ptr<disk_check> asker;
};

disk_check::disk_check(sheet& owner, px_file_system* file_system) : owner(owner), file_system(file_system)
{
    // The editor writes files itself: documents, perhaps from another window, and others such as settings.
    const auto on_written = [this](const value& details) { did_write_file(details); };
    subscribe_to_notifications(this, "did_write_file", on_written);
    subscribe_to_notifications(this, "did_write_other_file", on_written);
    g_on_file_written = [](const char* path) {
        post_async_notification("did_write_other_file", value_map{ { "file", path } });
    };
}

disk_check::~disk_check()
{
    unsubscribe_from_notifications(this);
}

void disk_check::did_write_file(const value& details)
{
    if (const_substring file; get_child(details, "file", &file) && file == owner.get_file_path())
        catch_up();
}

void disk_check::start()
{
    if (!settled_source(owner))
        return;
    watch_folder();
    file_system->stat_file(owner.get_file_path(), std::make_unique<check_changed_callback>(weak_from_this()),
                           stat_priority);
}

void disk_check::watch_folder()
{
    const std::string path = owner.get_file_path();
    std::string folder = path.rfind('/') == 0 ? "/" : branch_path(path).str();
    if (folder == watched_folder)
        return;
    watched_folder = std::move(folder);
    const auto on_change = [](const char*, bool, void* self) { static_cast<disk_check*>(self)->folder_changed(); };
    watch.reset(px_watch_dir(watched_folder.c_str(), on_change, this));
}

// A formatter may rewrite what the user has just saved and goes on typing in. Documents out of view can wait until they
// are needed, and an empty file is one that another program has only begun to write. A reload would forget what can be
// redone, so that waits for the user too.
void disk_check::folder_changed()
{
    if (!owner.get_content()->get_window() || owner.get_buffer().canRedo())
        return;
    const std::optional<file_info> now = examineFile(owner.get_file_path());
    if (now && now->size > 0 && now->size <= longest_followed_at_once)
        catch_up();
}

void disk_check::catch_up()
{
    if (settled_source(owner) && (!owner.is_dirty() || is_merely_gone()))
        follow_file();
}

void disk_check::pass_over_change()
{
    if (FileBufferSource* const source = file_source(owner.get_buffer()))
        source->passedOver = examineFile(owner.get_file_path());
}

bool disk_check::is_merely_gone() const
{
    const FileBufferSource* const source = file_source(owner.get_buffer());
    return source && source->editsWhenGone == owner.get_buffer().editCount();
}

void disk_check::follow_file()
{
    const SP<sheet> held = &owner;
    TextBuffer& buffer = owner.get_buffer();
    // The click that has brought the focus is an open action until its release, and no action can be reverted.
    if (buffer.actionDepth() > 0)
    {
        const auto retry = [asker = weak_from_this()] {
            if (const auto check = asker.lock())
                check->start();
        };
        return px_set_timeout(retry, retry_delay_ms);
    }

    FileBufferSource& source = *file_source(buffer);
    const std::optional<file_info> now = examineFile(owner.get_file_path());
    if (isSameState(source.fileInfo, now.value_or(file_info())))
        return;
    if (!now)
    {
        source.fileInfo = {};
        source.editsWhenGone = owner.is_dirty() ? std::nullopt : std::optional(buffer.editCount());
        buffer.markDirty();
    }
    else if (!(source.passedOver && isSameState(*source.passedOver, *now)) && may_reload(*now))
        buffer.revert();
}

bool disk_check::may_reload(const file_info& now)
{
    NotificationManager& user = *NotificationManager::instance();
    const std::string path = owner.get_file_path();
    if (!owner.is_dirty() || is_merely_gone())
    {
        user.statusMessage("Reloading " + path);
        return true;
    }
    // The user is asked about the document that has the keys.
    if (asking || !owner.get_view_control()->has_input_focus())
        return false;

    asking = true;
    const bool agreed = user.confirm(path + "\n\nHas changed on disk.\nDo you want to reload it?", "Reload");
    asking = false;
    // Only now: a session that is written during the question must ask again.
    if (FileBufferSource* const source = file_source(owner.get_buffer()); source && !agreed)
        source->passedOver = now;
    return agreed;
}
