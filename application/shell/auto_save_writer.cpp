#include "application/shell/auto_save_writer.h"

#include "application/shell/session_files.h"
#include "base/guarded.h"
#include "px/main_queue.h"

namespace
{

template <class Function>
void for_each_long_text(value& session, Function function)
{
    for (value& window : session.as_map().at("windows").as_vector())
        if (const auto buffers = window.as_map().find("buffers"); buffers != window.as_map().end())
            for (value& entry : buffers->second.as_vector())
                if (const auto id = entry.as_map().find("long_text"); id != entry.as_map().end())
                    function(id->second.as_integer(), entry);
}

bool has_contents(const value& entry)
{
    return entry.as_map().contains("contents");
}

void move_missing_long_texts(std::optional<value>& from, value& to)
{
    std::map<int64_t, value*> known;
    if (from)
        for_each_long_text(*from, [&](int64_t id, value& entry) {
            if (has_contents(entry))
                known[id] = &entry;
        });
    for_each_long_text(to, [&](int64_t id, value& entry) {
        if (const auto found = known.find(id); found != known.end() && !has_contents(entry))
            entry = std::move(*found->second);
    });
    from.reset();
}

} // namespace

auto_save_writer::auto_save_writer(std::function<void(const std::string&)> on_failure)
    : on_failure(std::make_shared<const std::function<void(const std::string&)>>(std::move(on_failure)))
{}

void auto_save_writer::write(value session)
{
    {
        const lock_guard guard(lock);
        move_missing_long_texts(next, session);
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
    while (std::optional<value> session = take_next())
    {
        std::string reason;
        move_missing_long_texts(last, *session);
        const bool written = guarded([&] { return write_auto_save(*session, &reason); });
        last = std::move(session);
        if (written)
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
