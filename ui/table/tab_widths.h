// How the tabs of a strip share its width.
#pragma once

#include <vector>

struct tab_wish
{
    int trimmed;   // the width that shows all of the content, between narrowed margins
    int preferred; // the same with the whole margins
};

// All start at the minimum, even when there are too many for the budget. While that lasts they grow to their trimmed
// widths, to their preferred ones, to the median of those if that is below the full width, and to the full width.
std::vector<int> calculate_tab_widths(const std::vector<tab_wish>& wishes, int min_width, int full_width, int budget);

// Lets the tabs that are narrower than wanted grow evenly, until none is or the widths add up to the budget.
void distribute_tab_widths(const std::vector<int>& wanted, int budget, std::vector<int>* widths);
