#pragma once

#include "base/mutex.h"
#include "base/thread.h"
#include "ui/settings/value.h"

#include <functional>
#include <memory>
#include <optional>

class string_buffer;
class TextBuffer;

// Writes the auto saves on a thread of its own, since a disk may take seconds for one. Of the sessions that come
// meanwhile only the newest is written. The unsaved texts come apart from them, so that each is copied only when it has
// changed. One that is not given again stays in the auto saves as it was, until it is saved or closed.
class auto_save_writer
{
public:
    // The function runs on the main thread, with the reason, unless the writer has gone by then.
    explicit auto_save_writer(std::function<void(const std::string&)> on_failure);
    ~auto_save_writer() { finish(); }

    // Takes the texts of these documents for the sessions to come. Once it has copied so many characters, it leaves the
    // rest to the next call and answers false.
    [[nodiscard]] bool take_texts(std::vector<const TextBuffer*> documents, int64_t enough);

    // Has the thread write a session that was made with open_files_for_auto_save.
    void write(value session);

    // Waits until the last session that came is on the disk, or has failed.
    void finish();

private:
    struct text
    {
        int64_t order = 0; // in which the texts were copied
        uint32_t edit_count = 0;
        std::shared_ptr<const string_buffer> contents;
        value_map description;
    };
    using text_map = std::map<int64_t, text>; // by "changed_since"

    struct auto_save
    {
        value session;
        text_map texts;
    };

    bool has_copy(const TextBuffer& document) const;
    int64_t take_text(const TextBuffer& document); // answers how much it has copied
    static void add_texts(auto_save* to);
    void write_what_has_come();
    std::optional<auto_save> take_next();

    const std::shared_ptr<const std::function<void(const std::string&)>> on_failure; // the reports watch it
    text_map texts;
    int64_t texts_copied = 0;
    std::unique_ptr<thread> writer;

    mutex lock; // guards the rest
    std::optional<auto_save> next;
    bool writing = false;
};
