#include "application/sheet/disk_check.h"

#include "application/sheet/file_source.h"
#include "application/sheet/sheet.h"
#include "px/file_system.h"
#include "px/main_queue.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/file_reader.h"

namespace
{

constexpr int stat_priority = 0;
constexpr int retry_delay_ms = 100;

// A missing file has the size and the time of a default record.
bool is_same_state(const file_info& a, const file_info& b)
{
    return a.size == b.size && a.mtime == b.mtime;
}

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
        if (source && !is_same_state(source->fileInfo, found ? info : file_info()))
            check->examine_again();
    }

private:
    const std::weak_ptr<disk_check> asker;
};

void disk_check::start()
{
    if (settled_source(owner))
        file_system->stat_file(owner.get_file_path(), std::make_unique<check_changed_callback>(weak_from_this()),
                               stat_priority);
}

void disk_check::examine_again()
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

    const std::optional<file_info> now = examineFile(owner.get_file_path());
    if (asking || is_same_state(file_source(buffer)->fileInfo, now.value_or(file_info())))
        return;

    // The change counts as known only after the answer: a session that is written meanwhile must ask again.
    const bool reloads = now && agrees_to_reload();
    if (FileBufferSource* const source = file_source(buffer))
        source->fileInfo = now.value_or(file_info());
    if (reloads)
        buffer.revert();
    else if (!now)
        buffer.markDirty();
}

bool disk_check::agrees_to_reload()
{
    NotificationManager& user = *NotificationManager::instance();
    const std::string path = owner.get_file_path();
    if (!owner.is_dirty())
    {
        user.statusMessage("Reloading " + path);
        return true;
    }
    asking = true;
    const bool agreed = user.confirm(path + "\n\nHas changed on disk.\nDo you want to reload it?", "Reload");
    asking = false;
    return agreed;
}
