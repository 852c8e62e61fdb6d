#include "ui/settings/changed_list.h"

#include <algorithm>
#include <iterator>
#include <set>

value_array with_changed_entries(const value_array& target, const value_array& before, const value_array& after)
{
    if (target == before)
        return after;

    const std::set<value> old(before.begin(), before.end()), wanted(after.begin(), after.end()),
        present(target.begin(), target.end());
    value_array result;
    std::ranges::copy_if(target, std::back_inserter(result),
                         [&](const value& entry) { return wanted.contains(entry) || !old.contains(entry); });
    std::ranges::copy_if(after, std::back_inserter(result),
                         [&](const value& entry) { return !old.contains(entry) && !present.contains(entry); });
    return result;
}
