#pragma once

#include "base/file.h"

#include <functional>
#include <string>
#include <sys/stat.h>

// Gives a file new contents without ever leaving it half written. Every save of the program goes through it.
//
// The contents go into a temporary file beside the target, which is synced and then renamed over it; links are
// followed, and mode, owner and group are kept. Where a rename will not do (several hard links, no regular file, a
// folder that takes no new file, an owner that cannot be kept) the synced temporary file is copied into the target, and
// is kept when that fails. A target that cannot be opened for writing is never replaced.
//
// What is written without being asked for may lie among a stranger's files, where a link could lead the text to any
// other file. With `not_through_links` a link in the target's place is not followed: the new file replaces it, and also
// a file that has further names.
//
// Where the file system can, the temporary file has no name until it is complete, so that a kill leaves nothing behind,
// or at the worst one complete file that the next save of the same target takes away.
class file_writer
{
public:
    struct not_through_links
    {};

    explicit file_writer(const char* path);
    file_writer(const char* path, not_through_links);
    file_writer(const file_writer&) = delete;
    file_writer& operator=(const file_writer&) = delete;
    // Without a commit the target stays as it was.
    ~file_writer();

    // Before the first write: keeps the contents, the old ones too, from all other users. A file that belongs to one of
    // them gives way to a new one.
    void close_to_others();
    // Spares the wait for the disk, but a power cut may cost the contents: for what can be made anew, such as a cache.
    void leave_unsynced() { is_synced = false; }

    // After a failure, further calls do nothing, so it is enough to look at what commit answers.
    bool write(const void* data, size_t n);
    // Completes the new file and leaves the target alone, so that a commit after a last look at the target takes only a
    // moment. A commit without this call does it first.
    [[nodiscard]] bool prepare();
    [[nodiscard]] bool commit();

    bool failed() const { return !failure_.empty(); }
    // Why it failed, for the user.
    const std::string& failure() const { return failure_; }
    // The file as commit has left it. Another program may have changed it again by now.
    const file_info& written() const { return written_; }

private:
    void begin(bool is_open);
    bool open_target(const char* path, int link_flag);
    bool open_nameless(const char* path);
    void forget_target();
    bool choose_way();
    bool create_temporary();
    bool create_temporary_in(const std::string& folder);
    bool name_temporary(const std::function<bool(const char* path)>& make_entry);
    std::string unique_path() const;
    bool sync(const unique_fd& file) const;
    bool finish_temporary();
    bool note_written(const unique_fd& file);
    bool rename_into_place();
    bool copy_into_place();
    // Takes the reason from errno, and answers false.
    bool fail();

    std::string target_path; // with links resolved
    unique_fd target;        // none for a new file
    struct stat target_status = {};
    std::string temporary_folder;
    std::string temporary_path; // empty while it has no name
    unique_fd temporary;
    unique_fd claim; // keeps the temporary file locked, also when it has been closed for the rename
    bool in_place = false;
    bool is_synced = true;
    std::string failure_;
    file_info written_;
};
