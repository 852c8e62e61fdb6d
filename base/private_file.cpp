#include "base/private_file.h"

#include "base/file_writer.h"

#include <cerrno>
#include <sys/stat.h>

bool create_private_dir(const char* path)
{
    return mkdir(path, 0700) == 0 || (errno == EEXIST && chmod(path, 0700) == 0);
}

bool write_private_file(const char* path, const void* data, uint64_t n, std::string* reason)
{
    file_writer writer(path, file_writer::not_through_links());
    writer.close_to_others();
    writer.write(data, n);
    if (writer.commit())
        return true;
    *reason = writer.failure();
    return false;
}
