#include "ui/table/tab_widths.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <numeric>

std::vector<int> calculate_tab_widths(const std::vector<tab_wish>& wishes, int min_width, int full_width, int budget)
{
    const size_t count = wishes.size();
    if (count == 0)
        return {};
    std::vector<int> widths(count, min_width), wanted(count);

    for (const auto stage : { &tab_wish::trimmed, &tab_wish::preferred })
    {
        std::ranges::transform(wishes, wanted.begin(), stage);
        distribute_tab_widths(wanted, budget, &widths);
    }

    std::ranges::sort(wanted);
    for (const int width : { std::min(wanted[count / 2], full_width), full_width })
        distribute_tab_widths(std::vector(count, width), budget, &widths);
    return widths;
}

void distribute_tab_widths(const std::vector<int>& wanted, int budget, std::vector<int>* widths)
{
    for (int64_t remaining = budget - std::accumulate(widths->begin(), widths->end(), int64_t(0)); remaining > 0;)
    {
        int64_t smallest_shortfall = INT_MAX, growing = 0;
        for (size_t i = 0; i < widths->size(); ++i)
            if ((*widths)[i] < wanted[i])
            {
                smallest_shortfall = std::min(smallest_shortfall, int64_t(wanted[i]) - (*widths)[i]);
                ++growing;
            }
        if (growing == 0)
            return;

        const int64_t spent = std::min(remaining, smallest_shortfall * growing);
        int64_t extra = spent % growing;
        for (size_t i = 0; i < widths->size(); ++i)
            if ((*widths)[i] < wanted[i])
                (*widths)[i] += int(spent / growing) + (extra-- > 0);
        remaining -= spent;
    }
}
