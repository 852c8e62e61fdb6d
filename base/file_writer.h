#pragma once

#include "base/unique_fd.h"

#include <string>

// Gives a file new contents without ever leaving it half written. Every save of the program goes through it.
//
// The contents go into a temporary file beside the target, which is synced and then renamed over it; links are
// followed, and mode, owner and group are kept. Where a rename will not do (several hard links, no regular file, a
// folder that takes no new file, an owner that cannot be kept) the synced temporary file is copied into the target, and
// is kept when that fails. A target that cannot be opened for writing is never replaced.
class file_writer
{
public:
    explicit file_writer(const char* path);
    file_writer(const file_writer&) = delete;
    file_writer& operator=(const file_writer&) = delete;
    // Without a commit the target stays as it was.
    ~file_writer();

    // After a failure this does nothing, so it is enough to look at the commit.
    bool write(const void* data, size_t n);
    [[nodiscard]] bool commit();

    bool failed() const { return !failure_.empty(); }
    // Why it failed, for the user.
    const std::string& failure() const { return failure_; }

private:
    bool open_target(const char* path);
    bool create_temporary(const std::string& folder);
    bool rename_into_place();
    bool copy_into_place();
    // Takes the reason from errno, and answers false.
    bool fail();

    std::string target_path; // with links resolved
    unique_fd target;        // none for a new file
    std::string temporary_path;
    unique_fd temporary;
    bool in_place = false;
    std::string failure_;
};
