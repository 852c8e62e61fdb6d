// The contents of all the small files that one start-up reads, kept in one compressed file for the next.
//
// An entry is served while its file's stamp and size are unchanged. The cache is open from init_startup_cache to
// write_startup_cache; at other times every lookup misses and nothing is stored. Any thread may look up and store.
#pragma once

#include "base/ref_counted.h"
#include "base/substring.h"

#include <vector>

// The contents of one file.
struct file_data : ref_counted
{
    const unsigned char* bytes() const { return reinterpret_cast<const unsigned char*>(data.data()); }

    uint32_t hits = 0;  // reads served in this run
    bool added = false; // stored in this run
    int64_t mtime = 0;
    std::string data;
};

// Opens the cache, empty when its file is missing or damaged. A path that matches an excluded pattern is never stored.
void init_startup_cache(const char* path, const std::vector<std::string>& excluded);

// These are false when the cache has no current copy.

[[nodiscard]] bool read_from_startup_cache(const_substring path, SP<file_data>* entry);
// The bytes last until the path is stored again or the cache is written.
[[nodiscard]] bool read_from_startup_cache(const_substring path, const unsigned char** data, uint64_t* size);
// The caller frees the copy with delete[].
[[nodiscard]] bool copy_from_startup_cache(const_substring path, unsigned char** data, uint64_t* size);

bool will_write_to_startup_cache(const_substring path);
// The stamp to take before reading a file for the cache; -1, without asking the disk, when it would not be stored.
int64_t startup_cache_stamp(const_substring path);
// Stores what was read, unless the file no longer has the stamp that it had before.
void write_to_startup_cache(const_substring path, const unsigned char* data, uint64_t size, int64_t stamp_before_read);

// Closes the cache, and rewrites its file when this run has added entries or left some unused.
void write_startup_cache();
