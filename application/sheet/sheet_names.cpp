#include "application/sheet/sheet_names.h"

#include "application/sheet/sheet.h"

void sheet_names::note(sheet* member)
{
    identity now = { member->get_name(), member->get_file_path() };
    if (const auto known = identities.find(member); known != identities.end() && known->second == now)
        return;
    forget(member);
    by_path.emplace(now.path, member);
    by_name.emplace(now.name, now.path);
    identities[member] = std::move(now);
}

void sheet_names::forget(sheet* former)
{
    const auto known = identities.find(former);
    if (known == identities.end())
        return;
    const auto& [name, path] = known->second;
    by_path.erase({ path, former });
    by_name.erase(by_name.find({ name, path }));
    identities.erase(known);
}

std::vector<sheet*> sheet_names::get_sheets_of_file(const std::string& path) const
{
    std::vector<sheet*> found;
    for (auto entry = by_path.lower_bound({ path, nullptr }); entry != by_path.end() && entry->first == path; ++entry)
        found.push_back(entry->second);
    return found;
}

// Namesakes stand side by side in the order of their paths, so the first and the last tell of all.
bool sheet_names::is_shared(const std::string& name, const std::string& path) const
{
    const auto first = by_name.lower_bound({ name, "" });
    const auto end = by_name.lower_bound({ name + '\0', "" });
    return first != end && (first->second != path || std::prev(end)->second != path);
}
