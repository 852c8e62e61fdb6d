// Files of derived data that the engine keeps between runs. Paths are real ones, and reads go through the start-up
// cache. A read that fails leaves the stream as it was.
#pragma once

#include "zuradev/ui/text/files/binary_streams.h"

[[nodiscard]] bool readFromFile(const std::wstring& path, BinaryInputStream& in);

// Every kind of cache has a version number of its own, and a file with another one is refused. Only those in the
// packages folder count, since the file that another one lies beside may be a stranger's. They are written through no
// link.
bool writeToFileCompressed(const std::wstring& path, uint32_t version, const BinaryOutputStream& out,
                           bool also_startup_cache);
[[nodiscard]] bool readFromFileCompressed(const std::wstring& path, uint32_t version, BinaryInputStream& in);
