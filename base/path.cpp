#include "base/path.h"

#include <cstdlib>
#include <vector>

namespace
{

const std::string& home_directory()
{
    static const auto* home = new std::string(std::getenv("HOME") ? std::getenv("HOME") : "");
    return *home;
}

// From the last to the first. An empty component stands for a trailing "/", and one for the root.
std::vector<const_substring> components_backwards(const_substring path)
{
    std::vector<const_substring> components;
    if (path.ends_with("/"))
        components.emplace_back();
    for (const_substring rest = path; !rest.empty();)
    {
        const decomposed_path parts = decompose(rest);
        components.push_back(parts.leaf);
        rest = parts.branch;
    }
    if (path.begins_with("/"))
        components.emplace_back();
    return components;
}

} // namespace

decomposed_path decompose(const_substring path)
{
    return decomposed_path::of(path);
}

const_substring branch_path(const_substring path)
{
    return decompose(path).branch;
}

const_substring leaf_name(const_substring path)
{
    return path.empty() ? path : decompose(path).leaf;
}

const_substring base_name(const_substring path)
{
    return decompose(path).base;
}

const_substring extension(const_substring path)
{
    return decompose(path).extension;
}

std::string with_extension(const_substring path, const_substring ext)
{
    const const_substring base = base_name(path);
    if (base.empty())
        return {};
    return std::string(path.begin(), base.end()) + "." + ext.str();
}

const_substring compress_path(const_substring path, string_buffer* out)
{
    std::vector<const_substring> kept;
    int pending_ups = 0;
    for (const_substring component : components_backwards(path))
    {
        if (component == ".")
            continue;
        if (component == "..")
            ++pending_ups;
        else if (pending_ups > 0)
            --pending_ups;
        else
            kept.push_back(component);
    }

    out->clear();
    for (auto component = kept.rbegin(); component != kept.rend(); ++component)
    {
        if (component != kept.rbegin())
            out->push_back('/');
        out->append(*component);
    }
    return out->view();
}

std::string make_full_path(const_substring base, const_substring path)
{
    const std::string joined = path.begins_with("/") ? path.str() : base.str() + "/" + path.str();
    string_buffer buffer;
    const const_substring compressed = compress_path(joined, &buffer);
    if (joined.starts_with('/'))
        return "/" + trim_front(compressed, "/").str();
    return compressed.str();
}

const_substring make_relative_path(const_substring base, const_substring path)
{
    const bool below = !base.empty() && path.size() > base.size() && path.begins_with(base) && path[base.size()] == '/';
    return below ? path.substr(base.size() + 1) : path;
}

int compare_path(const_substring a, const_substring b)
{
    return a.icompare(b);
}

bool path_less(const_substring a, const_substring b)
{
    const int order = compare_path(a, b);
    return order != 0 ? order < 0 : a < b;
}

std::string display_path(const_substring path)
{
    const std::string& home = home_directory();
    if (home.empty() || !path.begins_with(home))
        return path.str();
    return "~" + path.substr(home.size()).str();
}

std::string convert_from_native_path(const_substring path)
{
    if (!path.begins_with("~"))
        return path.str();

    std::string expanded = home_directory();
    if (!expanded.empty() && !expanded.ends_with('/'))
        expanded += '/';
    return expanded + path.substr(path.begins_with("~/") ? 2 : 1).str();
}

std::string convert_to_native_path(const_substring path)
{
    return path.str();
}
