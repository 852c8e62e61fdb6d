// How a data directory comes to have one editor, and how that one is reached: a lock file and a socket, both in there.
// No child process inherits any of the descriptors.
#pragma once

#include "base/unique_fd.h"

#include <string>

class editor_lock
{
public:
    // Does not wait. False only when somebody else has the lock: an editor must also run where there are no locks.
    [[nodiscard]] bool try_lock(const std::string& data_path);

private:
    unique_fd file;
};

// For the holder of the lock: replaces an old socket with one that only this user can open, and that does not block.
// After a failure, errno tells why.
unique_fd listen_as_editor(const std::string& data_path);
// The holder of the lock calls this when it stops listening.
void remove_editor_socket(const std::string& data_path);
// Accepts the next connection, which does not block either. None when nobody waits, or when it was another user.
unique_fd accept_own_user(int listening_fd);

// None when no editor listens.
unique_fd connect_to_editor(const std::string& data_path);
