#pragma once

#include "px/directory_watch.h"

#include <memory>
#include <string>

class px_file_system;
class sheet;
class value;
struct file_info;

// Keeps the document of a sheet in step with its file, which other programs change and delete. A changed file is read
// again, after a question when that would replace unsaved text. A deleted one leaves its document unsaved.
class disk_check : public std::enable_shared_from_this<disk_check>
{
public:
    disk_check(sheet& owner, px_file_system* file_system);
    ~disk_check();

    // Examines the file in the background. From then on a short one is also followed while it is in view.
    void start();

    // For whoever is about to use the text or places in it: a file that has changed is being read again afterwards. It
    // asks nothing, so unsaved text stays as it is.
    void catch_up();

    // For a user who has just been told of a change, and is not to be asked about it again at once.
    void pass_over_change();

    // Whether the document counts as unsaved only because its file has gone.
    bool is_merely_gone() const;

private:
    class check_changed_callback;

    void did_write_file(const value& details);
    void watch_folder();
    void folder_changed();
    void follow_file();
    bool may_reload(const file_info& now);

    sheet& owner;
    px_file_system* const file_system;
    std::string watched_folder;
    std::unique_ptr<px_watch_t, void (*)(px_watch_t*)> watch{ nullptr, px_cancel_watch };
    bool asking = false; // further checks may come in while the question is open
};
