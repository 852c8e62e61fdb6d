// Files and folders that no other user may read.
#pragma once

#include <cstdint>
#include <string>

// Creates the folder, or takes all rights to an existing one from other users.
bool create_private_dir(const char* path);

// Like write_file_unasked of base/file.h.
[[nodiscard]] bool write_private_file(const char* path, const void* data, uint64_t n, std::string* reason);
