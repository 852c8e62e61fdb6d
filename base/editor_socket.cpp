#include "base/editor_socket.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

namespace
{
constexpr char lock_name[] = "/Editor.lock";
constexpr char socket_name[] = "/Editor.socket";
constexpr mode_t owner_only = 0600;

// An address has room for 107 bytes. A longer path is reached through its open folder, for as long as this lives.
class socket_address
{
public:
    explicit socket_address(const std::string& data_path)
    {
        std::string path = data_path + socket_name;
        if (path.size() >= sizeof address.sun_path)
        {
            folder = unique_fd(open(data_path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
            path = "/proc/self/fd/" + std::to_string(folder.get()) + socket_name;
        }
        path.copy(address.sun_path, path.size());
    }

    const char* path() const { return address.sun_path; }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&address); }
    socklen_t size() const { return sizeof address; }

private:
    sockaddr_un address = { AF_UNIX };
    unique_fd folder;
};
} // namespace

bool editor_lock::try_lock(const std::string& data_path)
{
    if (!file)
        file = unique_fd(open((data_path + lock_name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, owner_only));
    return !file || flock(file.get(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

unique_fd listen_as_editor(const std::string& data_path)
{
    const socket_address address(data_path);
    unlink(address.path());

    // The file takes the mode that the socket has when it is bound, so it is never open to others.
    unique_fd fd(socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (!fd || fchmod(fd.get(), owner_only) != 0 || bind(fd.get(), address.get(), address.size()) != 0 ||
        listen(fd.get(), SOMAXCONN) != 0)
        return {};
    return fd;
}

void remove_editor_socket(const std::string& data_path)
{
    unlink(socket_address(data_path).path());
}

unique_fd accept_own_user(int listening_fd)
{
    unique_fd fd(accept4(listening_fd, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    ucred peer{};
    socklen_t size = sizeof peer;
    if (!fd || getsockopt(fd.get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.uid != geteuid())
        return {};
    return fd;
}

unique_fd connect_to_editor(const std::string& data_path)
{
    const socket_address address(data_path);
    unique_fd fd(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (!fd || connect(fd.get(), address.get(), address.size()) != 0)
        return {};
    return fd;
}
