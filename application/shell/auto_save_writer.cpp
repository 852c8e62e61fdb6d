#include "application/shell/auto_save_writer.h"

#include "application/shell/session_files.h"
#include "base/guarded.h"
#include "px/main_queue.h"

auto_save_writer::auto_save_writer(std::function<void(const std::string&)> on_failure)
    : on_failure(std::make_shared<const std::function<void(const std::string&)>>(std::move(on_failure)))
{}

void auto_save_writer::write(value session)
{
    {
        const lock_guard guard(lock);
        next = std::move(session);
        if (std::exchange(writing, true))
            return;
    }
    finish();
    writer = std::make_unique<thread>();
    if (writer->run([this] { write_what_has_come(); }) != 0)
        write_what_has_come();
}

void auto_save_writer::finish()
{
    if (const std::unique_ptr<thread> last = std::move(writer))
        last->join();
}

void auto_save_writer::write_what_has_come()
{
    while (const std::optional<value> session = take_next())
    {
        std::string reason;
        if (guarded([&] { return write_auto_save(*session, &reason); }))
            continue;
        const auto report = [told = std::weak_ptr(on_failure), reason] {
            if (const auto alive = told.lock())
                (*alive)(reason);
        };
        px_set_timeout(report, 0);
    }
}

std::optional<value> auto_save_writer::take_next()
{
    const lock_guard guard(lock);
    writing = next.has_value();
    return std::exchange(next, std::nullopt);
}
