#include "application/find/file_search.h"

#include "application/find/search_report.h"
#include "application/find/text_file_reader.h"
#include "base/file.h"
#include "base/thread.h"
#include "px/main_queue.h"

#include <cerrno>
#include <utility>

namespace
{

constexpr int delivery_interval_ms = 100;
constexpr size_t piece_length = 64 * 1024;

// A search that finds more than the window can take waits for it.
constexpr size_t max_waiting_pieces = 64;

// Goes through the files of a search, and puts what it finds into the report.
class file_walker
{
public:
    file_walker(search_spec& spec, search_report& report, const std::atomic<bool>& cancelled)
        : spec(spec), report(report), cancelled(cancelled), reader(spec.fallback_encoding)
    {}

    search_outcome walk()
    {
        const std::vector<std::string> names = spec.scope.list_files(cancelled);
        report.begin(names.size(), spec.find_text);
        for (auto name = names.begin(); name != names.end() && !cancelled; ++name)
            if (const std::optional<std::wstring_view> text = text_worth_searching(*name))
                search(*name, *text);
        report.end(left_out);
        return { report.match_count(), std::move(files_with_matches), std::move(left_out) };
    }

private:
    std::optional<std::wstring_view> text_worth_searching(const std::string& name)
    {
        if (const auto unsaved = spec.unsaved_texts.find(name); unsaved != spec.unsaved_texts.end())
            return unsaved->second;
        if (!reader.read(name))
            note_failure(name, errno);
        else if (spec.pattern->may_match(reader.bytes(), reader.encoding(), reader.fallback))
            return reader.decode();
        return std::nullopt;
    }

    // What is gone or holds no text is not missed.
    void note_failure(const std::string& name, int error)
    {
        if (error == EFBIG)
            left_out.add(name, "above 64 MB");
        else if (error == EACCES || error == EPERM || error == EIO)
            left_out.add(name, "that cannot be read", system_error_text(error).c_str());
    }

    void search(const std::string& name, std::wstring_view text)
    {
        const size_t matches_before = report.match_count();
        report.begin_file(name, text);
        try
        {
            spec.pattern->find_all(text, [this](size_t position) {
                report.add_match(position);
                return !cancelled;
            });
        }
        catch (const std::exception& error)
        {
            left_out.add(name, "in which the pattern gave up", error.what());
        }
        report.end_file();
        if (report.match_count() > matches_before)
            files_with_matches.push_back(name);
    }

    search_spec& spec;
    search_report& report;
    const std::atomic<bool>& cancelled;
    text_file_reader reader;
    std::vector<std::string> files_with_matches;
    left_out_files left_out;
};

} // namespace

std::shared_ptr<file_search> file_search::start(search_spec spec, listener told)
{
    const std::shared_ptr<file_search> search(new file_search(std::move(told)));
    const auto work = [search, given = std::make_shared<search_spec>(std::move(spec))] { search->run(*given); };
    return thread().run(work) == 0 ? search : nullptr;
}

void file_search::cancel()
{
    told = {};
    const std::lock_guard held(lock);
    cancelled = true;
    pieces.clear();
    room_made.notify_one();
}

void file_search::run(search_spec& spec)
{
    search_report report([this](std::wstring_view lines) { write(lines); });
    finish(file_walker(spec, report, cancelled).walk());
}

void file_search::write(std::wstring_view lines)
{
    std::unique_lock held(lock);
    room_made.wait(held, [this] { return pieces.size() < max_waiting_pieces; });
    if (cancelled)
        return;
    if (pieces.empty() || pieces.back().size() >= piece_length)
        pieces.emplace_back();
    pieces.back() += lines;
    if (!std::exchange(delivery_due, true))
        deliver_after(delivery_interval_ms);
}

// The end does not wait for the interval.
void file_search::finish(search_outcome found)
{
    const std::lock_guard held(lock);
    outcome = std::move(found);
    deliver_after(0);
}

void file_search::deliver_after(int ms)
{
    px_set_timeout([search = shared_from_this()] { search->deliver(); }, ms);
}

void file_search::deliver()
{
    std::unique_lock held(lock);
    std::wstring piece;
    if (!pieces.empty())
    {
        piece = std::move(pieces.front());
        pieces.pop_front();
        room_made.notify_one();
    }
    delivery_due = !pieces.empty();
    if (delivery_due)
        deliver_after(0);
    std::optional<search_outcome> found = delivery_due ? std::nullopt : std::exchange(outcome, std::nullopt);
    held.unlock();

    // Copies, since the listener may cancel the search.
    if (const auto on_text = told.on_text; on_text && !piece.empty())
        on_text(piece);
    if (found)
        if (const listener last = std::exchange(told, {}); last.on_done)
            last.on_done(std::move(*found));
}
