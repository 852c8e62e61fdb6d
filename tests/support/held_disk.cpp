#include "tests/support/held_disk.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <sys/syscall.h>
#include <unistd.h>

namespace
{

constexpr auto patience = std::chrono::seconds(20);

std::mutex lock;
std::condition_variable changed;
bool held = false;
bool gave_up = false;
int syncs = 0;

} // namespace

// Takes the place of the system's.
extern "C" int fsync(int file)
{
    {
        std::unique_lock guard(lock);
        syncs += held;
        gave_up |= !changed.wait_for(guard, patience, [] { return !held; });
    }
    return int(syscall(SYS_fsync, file));
}

held_disk::held_disk()
{
    const std::lock_guard guard(lock);
    held = true;
    gave_up = false;
    syncs = 0;
}

held_disk::~held_disk()
{
    const std::lock_guard guard(lock);
    held = false;
    changed.notify_all();
}

int held_disk::waiting() const
{
    const std::lock_guard guard(lock);
    return syncs;
}

bool held_disk::has_held_up_its_owner() const
{
    const std::lock_guard guard(lock);
    return gave_up;
}
