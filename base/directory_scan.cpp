#include "base/directory_scan.h"

#include "base/path.h"
#include "base/wildcard.h"

#include <dirent.h>
#include <memory>
#include <set>
#include <span>

namespace
{

// An open folder, whose entries are examined without walking its path again.
class directory_reader
{
public:
    explicit directory_reader(const_substring path) : stream(opendir(string_buffer(path).c_str()), closedir) {}

    // Null at the end, and for a folder that could not be opened.
    const dirent* next()
    {
        while (const dirent* entry = stream ? readdir(stream.get()) : nullptr)
            if (const const_substring name = entry->d_name; name != "." && name != "..")
                return entry;
        return nullptr;
    }

    bool examine(const char* name, file_info* out) const
    {
        if (!stat_file_at(dirfd(stream.get()), name, out))
            return false;
        if (name[0] == '.')
            out->flags |= file_info::hidden;
        return true;
    }

private:
    std::unique_ptr<DIR, int (*)(DIR*)> stream;
};

} // namespace

void scan_single_dir(const_substring dir, std::vector<file_info>* out, memory_arena* arena)
{
    directory_reader reader(dir);
    const size_t first = out->size();
    while (const dirent* entry = reader.next())
        out->push_back(
            { .name = dupstr0(entry->d_name, arena), .inode = entry->d_ino, .is_link = entry->d_type == DT_LNK });

    // Inodes that are examined in their order lie together on the disk.
    const std::span entries = std::span(*out).subspan(first);
    std::ranges::sort(entries, cmp_inode);
    for (file_info& entry : entries)
    {
        const bool is_link = entry.is_link;
        reader.examine(entry.name.data(), &entry);
        entry.is_link = is_link;
    }
}

void scan_dir(const_substring dir, const_substring wildcard, bool recursive, bool (*filter)(const file_info*, void*),
              void* context, std::vector<file_info>* out, memory_arena* arena)
{
    file_info root;
    if (!stat_file(string_buffer(dir).c_str(), &root))
        return;

    // Some file systems give every entry the inode 0.
    std::set<std::pair<uint64_t, int64_t>> visited;
    const auto first_visit = [&](const file_info& info) {
        return info.inode == 0 || visited.emplace(info.inode, info.device).second;
    };
    first_visit(root);

    std::vector<std::string> prefixes = { dir.ends_with("/") ? dir.str() : dir.str() + "/" };
    while (!prefixes.empty())
    {
        const std::string prefix = std::move(prefixes.back());
        prefixes.pop_back();

        directory_reader reader(prefix);
        while (const dirent* entry = reader.next())
        {
            const bool matched = wildcard_imatch(wildcard, entry->d_name);
            const bool may_enter = recursive && entry->d_type != DT_REG;
            file_info info;
            if ((!matched && !may_enter) || !reader.examine(entry->d_name, &info))
                continue;

            const std::string path = prefix + entry->d_name;
            info.name = matched ? dupstr0(path, arena) : const_substring(path);
            if (matched)
                out->push_back(info);
            if (may_enter && info.is_directory() && (!filter || filter(&info, context)) && first_visit(info))
                prefixes.push_back(path + "/");
        }
    }
    std::ranges::sort(*out, cmp_file_info);
}

bool cmp_inode(const file_info& a, const file_info& b)
{
    return a.inode < b.inode;
}

bool cmp_file_info(const file_info& a, const file_info& b)
{
    return path_less(a.name, b.name);
}
