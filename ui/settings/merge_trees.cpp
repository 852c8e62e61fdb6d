#include "ui/settings/merge_trees.h"

namespace
{

// Empty for an item without one.
const_substring id_of(const value& item)
{
    if (!item.is_map())
        return {};
    const auto id = item.as_map().find("id");
    return id != item.as_map().end() && id->second.is_string() ? const_substring(id->second.as_string())
                                                               : const_substring();
}

void merge_members(value_map& into, const value_map& from)
{
    for (const auto& [key, member] : from)
    {
        if (key == "children")
            merge_trees(&into[key], &member);
        else
            into[key] = member;
    }
}

} // namespace

void merge_trees(value* into, const value* from)
{
    if (into->is_null())
        *into = value_array();
    if (!into->is_array() || !from->is_array())
        return;

    value_array merged;
    auto next = from->as_vector().begin();
    const auto end = from->as_vector().end();
    for (value& item : into->as_vector())
    {
        if (const const_substring id = id_of(item); !id.empty())
        {
            while (next != end && id_of(*next).empty())
                merged.push_back(*next++);
            if (next != end && id_of(*next) == id)
                merge_members(item.as_map(), next++->as_map());
        }
        merged.push_back(std::move(item));
    }
    merged.insert(merged.end(), next, end);
    *into = std::move(merged);
}
