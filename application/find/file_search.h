#pragma once

#include "application/find/file_pattern.h"
#include "application/find/left_out_files.h"
#include "application/find/search_places.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>

// All that a search needs. It shares nothing with the main thread.
struct search_spec
{
    std::wstring find_text;
    std::unique_ptr<file_pattern> pattern;
    search_scope scope;
    std::map<std::string, std::wstring> unsaved_texts; // stand in place of the files of those names
    FileEncoding fallback_encoding = FileEncoding::Windows1252;
};

struct search_outcome
{
    size_t matches = 0;
    std::vector<std::string> files; // with matches
    left_out_files left_out;
};

// One search through files, on a thread of its own.
class file_search : public std::enable_shared_from_this<file_search>
{
public:
    // Both run on the main thread. on_text gets the report in pieces of whole lines, each small enough for one frame.
    struct listener
    {
        std::function<void(std::wstring_view)> on_text;
        std::function<void(search_outcome)> on_done;
    };

    // The search keeps itself alive until it has ended. Answers null when no thread can be started.
    static std::shared_ptr<file_search> start(search_spec spec, listener told);

    // Releases the listener, which hears nothing more. Does not wait for the thread.
    void cancel();

private:
    explicit file_search(listener told) : told(std::move(told)) {}

    // These run on the search's thread.
    void run(search_spec& spec);
    void write(std::wstring_view lines);
    void finish(search_outcome found);

    // Has the main thread call deliver after that time.
    void deliver_after(int ms);
    void deliver();

    listener told;
    std::atomic<bool> cancelled = false;

    std::mutex lock; // guards the rest
    std::condition_variable room_made;
    std::deque<std::wstring> pieces;
    std::optional<search_outcome> outcome;
    bool delivery_due = false;
};
