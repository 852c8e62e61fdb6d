#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives, every write beyond so many bytes of a file fails, as on a disk that has just filled up.
class full_disk
{
public:
    explicit full_disk(rlim_t bytes_per_file)
    {
        getrlimit(RLIMIT_FSIZE, &previous);
        const rlimit limit = { bytes_per_file, previous.rlim_max };
        setrlimit(RLIMIT_FSIZE, &limit);
        std::signal(SIGXFSZ, SIG_IGN);
    }
    full_disk(const full_disk&) = delete;
    full_disk& operator=(const full_disk&) = delete;
    ~full_disk() { setrlimit(RLIMIT_FSIZE, &previous); }

private:
    rlimit previous{};
};
