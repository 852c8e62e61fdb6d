#include "application/shell/auto_save_writer.h"

#include "application/shell/session_files.h"
#include "base/guarded.h"
#include "px/main_queue.h"

namespace
{

template <class Function>
void for_each_unsaved_text(value& session, Function function)
{
    for (value& window : session.as_map().at("windows").as_vector())
        if (const auto buffers = window.as_map().find("buffers"); buffers != window.as_map().end())
            for (value& entry : buffers->second.as_vector())
                if (const auto id = entry.as_map().find("changed_since"); id != entry.as_map().end())
                    function(id->second.as_integer(), entry.as_map());
}

void add_missing_texts(std::optional<value> from, value& to)
{
    std::map<int64_t, const value_map*> known;
    if (from)
        for_each_unsaved_text(*from, [&](int64_t id, const value_map& entry) {
            if (entry.contains("contents"))
                known[id] = &entry;
        });
    for_each_unsaved_text(to, [&](int64_t id, value_map& entry) {
        if (const auto found = known.find(id); found != known.end() && !entry.contains("contents"))
            entry.insert(found->second->begin(), found->second->end()); // a copy: two windows may show one document
    });
}

} // namespace

auto_save_writer::auto_save_writer(std::function<void(const std::string&)> on_failure)
    : on_failure(std::make_shared<const std::function<void(const std::string&)>>(std::move(on_failure)))
{}

void auto_save_writer::write(value session)
{
    {
        const lock_guard guard(lock);
        add_missing_texts(std::exchange(next, std::nullopt), session);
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
        add_missing_texts(std::exchange(last, std::nullopt), *session);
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
