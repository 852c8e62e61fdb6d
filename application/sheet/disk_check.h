#pragma once

#include <memory>

class px_file_system;
class sheet;

// Finds out whether another program has changed or deleted the file of a sheet. A changed file is read again, after a
// question when that would replace unsaved text; a deleted one leaves its document unsaved.
class disk_check : public std::enable_shared_from_this<disk_check>
{
public:
    disk_check(sheet& owner, px_file_system* file_system) : owner(owner), file_system(file_system) {}

    // The file is examined in the background.
    void start();

private:
    class check_changed_callback;

    void examine_again();
    bool agrees_to_reload();

    sheet& owner;
    px_file_system* const file_system;
    bool asking = false; // further checks may come in while the question is open
};
