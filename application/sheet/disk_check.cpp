#include "application/sheet/disk_check.h"

#include "application/sheet/file_source.h"
#include "application/sheet/text_sheet.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "px/file_system.h"
#include "px/main_queue.h"
#include "ui/control/control.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/file_reader.h"

namespace
{

constexpr int stat_priority = 0;
constexpr int next_look_ms = 100;

// Then a file that is still being written is read as it is: it may be a log, and go on for good.
constexpr int longest_wait = 10'000 / next_look_ms;

// A longer file may be a log that grows all the time, and every reload holds up the keys.
constexpr int64_t longest_followed_at_once = 1024 * 1024;

// Whether a program goes on with what it was writing, as into a log. After each answer the window gets the focus back,
// and would ask about that without end.
bool is_same_writing(const file_info& before, const file_info& now)
{
    constexpr int64_t longest_pause = 1'000'000; // in microseconds
    return now.mtime >= before.mtime && now.mtime - before.mtime <= longest_pause;
}

// This may block.
file_place place_of(const char* path)
{
    const std::string target = follow_links(path);
    file_info folder;
    stat_file((branch_path(target).str() + '/').c_str(), &folder);
    return { target, folder.inode };
}

} // namespace

class disk_check::look_callback final : public stat_file_callback
{
public:
    look_callback(std::weak_ptr<disk_check> asker, cause why, const std::optional<file_info>& known)
        : asker(std::move(asker)), why(why), known(known)
    {}

    void async_stat_file(const_substring path, bool found, const file_info& info) override
    {
        if (found && !info.is_directory())
            now = info;
        place = place_of(path.str().c_str());
        state = examine_change(path.str().c_str(), known, now);
    }

    void main_stat_file(const_substring path, bool, const file_info&) override
    {
        const std::shared_ptr<disk_check> check = asker.lock();
        if (!check)
            return;
        const SP<sheet> held = &check->owner;
        // The document may have been read, saved or given another name in between, or the file changed unwatched.
        const FileBufferSource* const source = check->source();
        const bool still_counts = source && path == held->get_file_path() && isSameState(known, source->record.file) &&
                                  !check->begin_watch(place);
        if (still_counts && !check->respond(why, state, now))
            return check->look_again(why);
        if (!still_counts)
            check->next_look = std::max(check->next_look, std::optional(why));
        check->waits = 0;
        check->begin_look();
    }

private:
    const std::weak_ptr<disk_check> asker;
    const cause why;
    const std::optional<file_info> known;
    std::optional<file_info> now;
    file_place place;
    file_state state = file_state::as_read;
};

disk_check::disk_check(sheet& owner, px_file_system* file_system) : owner(owner), file_system(file_system) {}

disk_check::~disk_check() = default;

void disk_check::catch_up()
{
    if (!source() || owner.get_buffer().isReading())
        return;
    const std::string path = owner.get_file_path();
    const std::optional<file_info> now = examineFile(path);
    if (!respond(cause::own_write, examine_change(path.c_str(), source()->record.file, now), now))
        look(cause::own_write);
}

void disk_check::text_changed()
{
    if (owner.get_buffer().isEdited() || !source())
        return;
    source()->record.passedOver.reset();
    look(cause::own_write);
}

bool disk_check::is_merely_gone() const
{
    return source() && source()->isGone() && !owner.get_buffer().isEdited();
}

// Null without a file.
FileBufferSource* disk_check::source() const
{
    return owner.get_file_path().empty() ? nullptr : file_source(owner.get_buffer());
}

text_state disk_check::state_of_text() const
{
    const TextBuffer& buffer = owner.get_buffer();
    // The click that has brought the focus is an open action until its release, and no action can be reverted.
    if (buffer.isReading() || buffer.actionDepth() > 0)
        return text_state::in_use;
    return buffer.isEdited() ? text_state::unsaved : text_state::clean;
}

// When to look.

void disk_check::look(cause why)
{
    // The end of the first read looks too.
    if (owner.get_buffer().isReading() && !owner.get_buffer().isReverting())
        return;
    next_look = std::max(next_look, std::optional(why));
    if (!is_looking)
        begin_look();
}

void disk_check::begin_look()
{
    const std::optional<cause> why = std::exchange(next_look, std::nullopt);
    is_looking = why && source();
    if (!is_looking)
        return;
    file_system->stat_file(owner.get_file_path(),
                           std::make_unique<look_callback>(weak_from_this(), *why, source()->record.file),
                           stat_priority);
}

bool disk_check::begin_watch(const file_place& place)
{
    if (watch && place == watched)
        return false;
    watched = place;
    watch.emplace(place.target, [this] { follow(); });
    return true;
}

void disk_check::look_again(cause why)
{
    waits++;
    next_look = std::max(next_look, std::optional(why));
    const auto begin = [asker = weak_from_this()] {
        if (const auto check = asker.lock())
            check->begin_look();
    };
    px_set_timeout(begin, next_look_ms);
}

// What to do.

bool disk_check::respond(cause why, file_state file, const std::optional<file_info>& now)
{
    FileRecord& record = source()->record;
    if (record.isPassedOver(now))
        return true;

    note_presence(file != file_state::gone);
    // It may be a log that has only been added to. That needs no care, and whoever reads it finds out.
    const bool may_be_whole =
        now && (!record.file || now->size >= record.file->size) && record.change != FileRecord::Change::HalfWritten;
    if (file == file_state::growing && (may_be_whole || waits >= longest_wait))
        file = file_state::changed;
    switch (response_to(file, state_of_text()))
    {
    case file_response::none: break;
    case file_response::reload: reload(why, *now); break;
    case file_response::ask:
        // While a question is open, whoever asks wants to hear of what has come since.
        if (!px_is_dialog_open() && record.passedOver && is_same_writing(*record.passedOver, *now))
            record.passedOver = now;
        else if (why == cause::user_came)
            ask();
        break;
    case file_response::look_again: return false;
    }
    return true;
}

void disk_check::note_presence(bool is_there)
{
    if (is_there != source()->isGone())
        return;
    source()->record.change = is_there ? FileRecord::Change::None : FileRecord::Change::Gone;
    source()->record.passedOver.reset();
    announce_new_name(owner.get_buffer());
}

void disk_check::reload(cause why, const file_info& now)
{
    const bool can_wait = !owner.get_content()->get_window() || now.size > longest_followed_at_once;
    if (can_wait && why == cause::file_changed)
        return;
    NotificationManager::instance()->statusMessage("Reloading " + owner.get_file_path());
    owner.get_buffer().revert();
}

void disk_check::ask()
{
    // A person answers one question at a time, about the document that has the keys. When another has been answered,
    // the window gets the focus back, and this is looked at again.
    if (px_is_dialog_open() || !owner.get_view_control()->has_input_focus())
        return;

    const std::string question = owner.get_file_path() + "\n\nHas changed on disk.\nDo you want to reload it?";
    const bool agrees = NotificationManager::instance()->confirm(question, "Reload");
    if (!source())
        return;
    source()->noteChange(); // the answer holds for what has come since, too
    if (!agrees)
        return;
    source()->record.change = FileRecord::Change::HalfWritten; // so that it takes what is there, as it was asked to
    owner.get_buffer().revert();
}
