#pragma once

#include <cerrno>
#include <unistd.h>
#include <utility>

// Owns a file descriptor, or none.
class unique_fd
{
public:
    unique_fd() = default;
    explicit unique_fd(int fd) : fd(fd) {}
    unique_fd(unique_fd&& other) noexcept : fd(other.release()) {}
    unique_fd& operator=(unique_fd other) noexcept
    {
        std::swap(fd, other.fd);
        return *this;
    }
    // Keeps errno, which may still be on its way to the caller.
    ~unique_fd()
    {
        const int pending = errno;
        close();
        errno = pending;
    }

    int get() const { return fd; }
    explicit operator bool() const { return fd >= 0; }

    int release() { return std::exchange(fd, -1); }
    // False when the system reports an error, as it may for writes that it had put off.
    bool close() { return fd < 0 || ::close(release()) == 0; }

private:
    int fd = -1;
};
