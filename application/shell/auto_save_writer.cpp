#include "application/shell/auto_save_writer.h"

#include "application/sheet/unsaved_text.h"
#include "application/shell/session_files.h"
#include "base/guarded.h"
#include "px/main_queue.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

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

} // namespace

auto_save_writer::auto_save_writer(std::function<void(const std::string&)> on_failure)
    : on_failure(std::make_shared<const std::function<void(const std::string&)>>(std::move(on_failure)))
{}

// It begins with the oldest copies, so that somebody who types on in one text does not keep the others waiting.
bool auto_save_writer::take_texts(std::vector<const TextBuffer*> documents, int64_t enough)
{
    std::ranges::sort(documents, {}, [this](const TextBuffer* document) {
        const auto known = texts.find(document->lastSave());
        return known != texts.end() ? known->second.order : 0;
    });
    int64_t copied = 0;
    for (const TextBuffer* document : documents)
    {
        if (copied >= enough && !has_copy(*document))
            return false;
        copied += take_text(*document);
    }
    return true;
}

bool auto_save_writer::has_copy(const TextBuffer& document) const
{
    const auto known = texts.find(document.lastSave());
    return known != texts.end() && known->second.edit_count == document.editCount();
}

int64_t auto_save_writer::take_text(const TextBuffer& document)
{
    const bool is_new = !has_copy(document);
    if (is_new)
    {
        const auto contents = std::make_shared<string_buffer>();
        append_contents(document, contents.get());
        texts[document.lastSave()] = { ++texts_copied, document.editCount(), contents, {} };
    }
    text& taken = texts[document.lastSave()];
    taken.description = describe_text(document);
    return is_new ? int64_t(taken.contents->size()) : 0;
}

void auto_save_writer::write(value session)
{
    text_map named;
    for_each_unsaved_text(session, [&](int64_t id, const value_map&) {
        if (const auto known = texts.find(id); known != texts.end())
            named.insert(*known);
    });
    texts = named;
    {
        const lock_guard guard(lock);
        next = { std::move(session), std::move(named) };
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
    while (std::optional<auto_save> coming = take_next())
    {
        std::string reason;
        const bool written = guarded([&] {
            add_texts(&*coming);
            return write_auto_save(coming->session, &reason);
        });
        if (written)
            continue;
        const auto report = [told = std::weak_ptr(on_failure), reason] {
            if (const auto alive = told.lock())
                (*alive)(reason);
        };
        px_set_timeout(report, 0);
    }
}

// Two windows may show one document. That of a window which is coming back has its text already.
void auto_save_writer::add_texts(auto_save* to)
{
    for_each_unsaved_text(to->session, [&](int64_t id, value_map& entry) {
        const auto known = to->texts.find(id);
        if (known == to->texts.end() || entry.contains("contents"))
            return;
        entry["contents"] = known->second.contents->view();
        entry.insert(known->second.description.begin(), known->second.description.end());
    });
}

std::optional<auto_save_writer::auto_save> auto_save_writer::take_next()
{
    const lock_guard guard(lock);
    writing = next.has_value();
    return std::exchange(next, std::nullopt);
}
