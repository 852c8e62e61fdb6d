#include "ui/table/index_set.h"

#include <algorithm>
#include <cassert>
#include <ostream>

void index_set::add(int start, int end)
{
    if (end <= start)
        return;
    const size_t first = first_ending_after(start - 1);
    size_t last = first;
    for (; last < spans_.size() && spans_[last].start <= end; ++last)
    {
        start = std::min(start, spans_[last].start);
        end = std::max(end, spans_[last].end);
    }
    replace(first, last, { { start, end } });
}

void index_set::remove(int start, int end)
{
    if (end <= start)
        return;
    const size_t first = first_ending_after(start);
    size_t last = first;
    while (last < spans_.size() && spans_[last].start < end)
        ++last;
    if (first != last)
        replace(first, last, { { spans_[first].start, start }, { end, spans_[last - 1].end } });
}

void index_set::clear()
{
    replace(0, spans_.size(), {});
}

bool index_set::contains(int index) const
{
    const size_t i = first_ending_after(index);
    return i < spans_.size() && spans_[i].start <= index;
}

int index_set::count_below(int index) const
{
    const size_t i = first_ending_after(index);
    if (i == spans_.size())
        return members_;
    sum_up_to(i + 1);
    return sums[i] - (spans_[i].end - std::max(index, spans_[i].start));
}

int index_set::nth(int n) const
{
    if (n >= members_)
        return spans_.empty() ? 0 : spans_.back().end;
    while (sums.empty() || sums.back() <= n)
        sum_up_to(sums.size() + 1);
    const auto sum = std::ranges::upper_bound(sums, n);
    return spans_[sum - sums.begin()].end - (*sum - n);
}

void update_index_set_for_insert(index_set& set, int first, int count)
{
    size_t i = set.first_ending_after(first);
    if (i == set.spans_.size() || count < 1)
        return;
    if (const index_set::span cut = set.spans_[i]; cut.start < first)
    {
        set.replace(i, i + 1, { { cut.start, first }, { first, cut.end } });
        ++i;
    }
    set.shift_from(i, count);
}

void update_index_set_for_erase(index_set& set, int first, int count)
{
    if (count < 1)
        return;
    set.remove(first, first + count);
    const size_t i = set.first_ending_after(first);
    set.shift_from(i, -count);
    const auto& spans = set.spans_;
    if (i > 0 && i < spans.size() && spans[i - 1].end == spans[i].start)
        set.replace(i - 1, i + 1, { { spans[i - 1].start, spans[i].end } });
}

void index_set::check() const
{
    int sum = 0;
    for (size_t i = 0; i < spans_.size(); ++i)
    {
        sum += spans_[i].end - spans_[i].start;
        assert(spans_[i].start < spans_[i].end);
        assert(i == 0 || spans_[i - 1].end < spans_[i].start);
        assert(i >= sums.size() || sums[i] == sum);
    }
    assert(sum == members_);
}

size_t index_set::first_ending_after(int index) const
{
    return size_t(std::ranges::upper_bound(spans_, index, {}, &span::end) - spans_.begin());
}

// Empty runs are left out. Places are reused, so that growing a run moves none of those behind it.
void index_set::replace(size_t first, size_t last, std::initializer_list<span> with)
{
    sums.resize(std::min(sums.size(), first));
    for (size_t i = first; i < last; ++i)
        members_ -= spans_[i].end - spans_[i].start;
    for (const span& s : with)
    {
        if (s.end <= s.start)
            continue;
        members_ += s.end - s.start;
        if (first == last)
            spans_.emplace(spans_.begin() + last++);
        spans_[first++] = s;
    }
    spans_.erase(spans_.begin() + first, spans_.begin() + last);
}

void index_set::shift_from(size_t first, int distance)
{
    for (size_t i = first; i < spans_.size(); ++i)
        spans_[i] = { spans_[i].start + distance, spans_[i].end + distance };
}

void index_set::sum_up_to(size_t count) const
{
    for (size_t i = sums.size(); i < count; ++i)
        sums.push_back((i > 0 ? sums.back() : 0) + spans_[i].end - spans_[i].start);
}

index_set::span intersect(const index_set::span& a, const index_set::span& b)
{
    return { std::max(a.start, b.start), std::min(a.end, b.end) };
}

std::ostream& operator<<(std::ostream& out, const index_set::span& s)
{
    return out << '(' << s.start << ',' << s.end << ')';
}

std::ostream& operator<<(std::ostream& out, const index_set& set)
{
    out << '[';
    for (const index_set::span& s : set.spans())
        out << (&s == set.spans().data() ? "" : ", ") << s;
    return out << ']';
}
