#include "ui/settings/startup_cache.h"

#include "base/binary_stream.h"
#include "base/file.h"
#include "base/log.h"
#include "base/mutex.h"
#include "base/path.h"
#include "base/wildcard.h"
#include "ui/settings/compressed_container.h"

#include <map>

namespace
{

using cache_entries = std::map<std::string, SP<file_data>, std::less<>>; // by full path

constexpr uint32_t cache_magic = 0x552ECACE;

// Never destroyed, since threads may still be reading files while the program ends.
auto& g_cache_mutex = *new mutex; // guards the next three, and the hits of every entry
auto& g_startup_cache = *new cache_entries;
auto& g_cache_file = *new std::string;
auto& g_excluded_file_patterns = *new std::vector<parsed_pattern>;
std::atomic<bool> g_cache_open = false;

// Those that are whole.
cache_entries load_entries(const char* cache_file)
{
    std::string bytes;
    if (!read_file(cache_file, &bytes, max_settings_file_size))
        return {};
    const std::string body = unpack_container(cache_magic, bytes).value_or("");

    cache_entries entries;
    binary_input_stream in(body);
    uint32_t count = 0;
    for (in >> count; count > 0; --count)
    {
        std::string path;
        const auto entry = make_sp<file_data>();
        if ((in >> path >> entry->mtime >> entry->data).damaged())
            break;
        entries[path] = entry;
    }
    return entries;
}

bool save_entries(const cache_entries& entries, const std::string& cache_file)
{
    binary_output_stream body;
    body << uint32_t(entries.size());
    for (const auto& [path, entry] : entries)
        body << path << entry->mtime << entry->data;
    const std::optional<std::string> bytes = pack_container(cache_magic, body.bytes());
    return bytes && write_cache_below(branch_path(cache_file).str().c_str(), leaf_name(cache_file), bytes->data(),
                                      bytes->size());
}

SP<file_data> find_entry(const_substring path)
{
    const lock_guard lock(g_cache_mutex);
    const auto found = g_startup_cache.find(path.view());
    return found != g_startup_cache.end() ? found->second : SP<file_data>();
}

} // namespace

void init_startup_cache(const char* path, const std::vector<std::string>& excluded)
{
    const lock_guard lock(g_cache_mutex);
    g_excluded_file_patterns.clear();
    for (const std::string& pattern : excluded)
        g_excluded_file_patterns.push_back(parse_pattern(pattern));
    g_cache_file = path;
    g_startup_cache = load_entries(path);
    g_cache_open = true;
}

bool read_from_startup_cache(const_substring path, SP<file_data>* entry)
{
    const SP<file_data> found = g_cache_open ? find_entry(path) : SP<file_data>();
    file_info info;
    if (!found || !stat_file(string_buffer(path).c_str(), &info) || info.mtime != found->mtime ||
        uint64_t(info.size) != found->data.size())
        return false;

    const lock_guard lock(g_cache_mutex);
    ++found->hits;
    *entry = found;
    return true;
}

bool read_from_startup_cache(const_substring path, const unsigned char** data, uint64_t* size)
{
    SP<file_data> entry;
    if (!read_from_startup_cache(path, &entry))
        return false;
    *data = entry->bytes();
    *size = entry->data.size();
    return true;
}

bool copy_from_startup_cache(const_substring path, unsigned char** data, uint64_t* size)
{
    SP<file_data> entry;
    if (!read_from_startup_cache(path, &entry))
        return false;
    *size = entry->data.size();
    *data = new unsigned char[*size];
    std::copy_n(entry->bytes(), *size, *data);
    return true;
}

bool will_write_to_startup_cache(const_substring path)
{
    if (!g_cache_open)
        return false;
    const lock_guard lock(g_cache_mutex);
    return !wildcard_imatch(g_excluded_file_patterns, path);
}

int64_t startup_cache_stamp(const_substring path)
{
    return will_write_to_startup_cache(path) ? file_write_time(string_buffer(path).c_str()) : -1;
}

void write_to_startup_cache(const_substring path, const unsigned char* data, uint64_t size, int64_t stamp_before_read)
{
    if (stamp_before_read == -1 || startup_cache_stamp(path) != stamp_before_read)
        return;
    const auto entry = make_sp<file_data>();
    entry->added = true;
    entry->mtime = stamp_before_read;
    entry->data.assign(data, data + size);

    const lock_guard lock(g_cache_mutex);
    if (g_cache_open)
        g_startup_cache[path.str()] = entry;
}

void write_startup_cache()
{
    const lock_guard lock(g_cache_mutex);
    g_cache_open = false;
    cache_entries entries = std::exchange(g_startup_cache, {});

    const size_t orphaned =
        std::erase_if(entries, [](const auto& e) { return e.second->hits == 0 && !e.second->added; });
    size_t hits = 0;
    size_t added = 0;
    for (const auto& [path, entry] : entries)
    {
        hits += entry->hits;
        added += entry->added;
    }

    if (orphaned == 0 && added == 0)
        log_helper() << "startup cache, total files: " << entries.size() << " cache hits: " << hits;
    else if (save_entries(entries, g_cache_file))
        log_helper() << "wrote startup cache, added files: " << added << " orphaned files: " << orphaned
                     << " total files: " << entries.size() << " cache hits: " << hits;
    else
        log_helper() << "unable to write startup cache to " << g_cache_file;
}
