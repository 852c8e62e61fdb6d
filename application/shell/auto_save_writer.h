#pragma once

#include "base/mutex.h"
#include "base/thread.h"
#include "ui/settings/value.h"

#include <functional>
#include <memory>
#include <optional>

// Writes the auto saves on a thread of its own, since a disk may take seconds for one. Of the sessions that come
// meanwhile only the newest is written. A long unsaved text, which an everyday session leaves out, stays as it was last
// written until it is saved or closed. Only its file, encoding and so on are those of now.
class auto_save_writer
{
public:
    // Runs on the main thread, with the reason, unless the writer has gone by then.
    explicit auto_save_writer(std::function<void(const std::string&)> on_failure);
    ~auto_save_writer() { finish(); }

    void write(value session);

    // Waits until the last session that came is on the disk, or has failed.
    void finish();

private:
    void write_what_has_come();
    std::optional<value> take_next();

    const std::shared_ptr<const std::function<void(const std::string&)>> on_failure; // the reports watch it
    std::unique_ptr<thread> writer;
    std::optional<value> last; // the session that was written; the thread's

    mutex lock; // guards the rest
    std::optional<value> next;
    bool writing = false;
};
