#pragma once

#include "px/file_system.h"

#include <memory>

// A file system that answers read_file from the start-up cache and records there what it had to read. Everything else
// goes to inner, which outlives it.
std::unique_ptr<px_file_system> create_startup_cache_fs(px_file_system* inner);
