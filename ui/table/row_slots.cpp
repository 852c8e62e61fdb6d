#include "ui/table/row_slots.h"

int row_slots::row_of(const table_row* shown) const
{
    const auto entry = std::ranges::find_if(entries, [&](const row_entry& e) { return e.shown == shown; });
    return shown && entry != entries.end() ? first_row + int(entry - entries.begin()) : -1;
}

row_slots::row_list row_slots::cover(int first, int count)
{
    std::vector<row_entry> covered(count);
    for (int row = std::max(first, first_row); row < std::min(first + count, end()); ++row)
        covered[row - first] = std::move((*this)[row]);

    row_list left = take(first_row, end());
    entries = std::move(covered);
    first_row = first;
    return left;
}

row_slots::row_list row_slots::rows_inserted(int first, int count, bool appear)
{
    if (first <= first_row)
        first_row += count;
    if (first <= first_row || first >= end())
        return {};

    const int fitting = std::min(count, end() - first);
    row_list pushed_out = take(end() - fitting, end());
    entries.resize(size() - fitting);
    entries.insert(entries.begin() + (first - first_row), fitting, { nullptr, appear });
    return pushed_out;
}

row_slots::row_list row_slots::rows_erased(int first, int count)
{
    row_list erased = take(first, first + count);
    const auto place = [&](int row) { return entries.begin() + std::clamp(row - first_row, 0, size()); };
    entries.erase(place(first), place(first + count));
    first_row -= std::clamp(first_row - first, 0, count);
    return erased;
}

row_slots::row_list row_slots::take(int first, int end)
{
    row_list taken;
    for (int row = std::max(first, first_row); row < std::min(end, this->end()); ++row)
        if (SP<table_row>& shown = (*this)[row].shown)
            taken.push_back(std::move(shown));
    return taken;
}
