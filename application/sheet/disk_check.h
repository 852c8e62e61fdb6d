#pragma once

#include "application/sheet/file_change.h"
#include "px/file_watch.h"

#include <memory>
#include <string>

class FileBufferSource;
class px_file_system;
class sheet;

// Where the path of a file leads. The folder there may be replaced by another of its name.
struct file_place
{
    std::string target; // as by follow_links
    uint64_t folder_inode = 0;

    bool operator==(const file_place&) const = default;
};

// Keeps the document of a sheet in step with its file, which other programs change and delete. It looks at the file
// when something may have happened to that, and does what file_change.h says.
class disk_check : public std::enable_shared_from_this<disk_check>
{
public:
    disk_check(sheet& owner, px_file_system* file_system);
    ~disk_check();

    // Once the document has been read. From then on it hears what happens to the file.
    void follow() { look(cause::file_changed); }

    // The editor has written the file itself: this document or another, or a file of its own, such as settings.
    void did_write_file() { look(cause::own_write); }

    // For a user who comes to the document, and may be asked about it.
    void user_came() { look(cause::user_came); }

    // For whoever is about to use the text or places in it: a file that has changed is being read again afterwards. It
    // asks nothing, so unsaved text stays as it is.
    void catch_up();

    // After each edit, and when the user has not saved after all. What another program has written is welcome once
    // there is no unsaved text.
    void text_changed();

    // Whether the document counts as unsaved only because its file has gone.
    bool is_merely_gone() const;

private:
    // Why it looks. The later ones allow more.
    enum class cause
    {
        file_changed, // reads short files again, and only in view
        own_write,
        user_came, // may ask
    };
    class look_callback;

    FileBufferSource* source() const;
    text_state state_of_text() const;

    void look(cause why);
    void begin_look();
    // True when nobody has watched the file there so far. Otherwise the watch stays, with what it has yet to tell.
    bool begin_watch(const file_place& place);
    void look_again(cause why);
    // False when it must look again.
    bool respond(cause why, file_state file, const std::optional<file_info>& now);
    void note_presence(bool is_there);
    void reload(cause why, const file_info& now);
    void ask();

    sheet& owner;
    px_file_system* const file_system;
    std::optional<px_file_watch> watch;
    file_place watched;

    // One look at a time, however often something happens.
    bool is_looking = false;
    std::optional<cause> next_look;
    int waits = 0; // how often in a row it had to look again
};
