#pragma once

#include <iosfwd>
#include <vector>

// A set of row numbers, kept as sorted runs that neither overlap nor touch. Negative numbers are allowed.
class index_set
{
public:
    struct span
    {
        int start = 0;
        int end = 0; // lies outside

        bool operator==(const span&) const = default;
    };

    // Both do nothing unless start < end.
    void add(int start, int end);
    void remove(int start, int end);
    void clear();

    bool contains(int index) const;
    bool empty() const { return spans_.empty(); }
    const std::vector<span>& spans() const { return spans_; }

    // The members as a dense list. Each takes logarithmic time, once the sums behind a change have been made up.
    int size() const { return members_; }
    int count_below(int index) const;
    // The member with the number n, from 0. Past the last one: the end of the last run, or 0 in the empty set.
    int nth(int n) const;

    // Renumber the set after rows came or went. New rows are no members.
    friend void update_index_set_for_insert(index_set& set, int first, int count);
    friend void update_index_set_for_erase(index_set& set, int first, int count);

    void check() const;

private:
    size_t first_ending_after(int index) const;
    void replace(size_t first, size_t last, std::initializer_list<span> with);
    void shift_from(size_t first, int distance);
    void sum_up_to(size_t count) const;

    std::vector<span> spans_;
    int members_ = 0;
    mutable std::vector<int> sums; // the members up to the end of each run, for as many runs as are known
};

// Empty or inverted when the two lie apart.
index_set::span intersect(const index_set::span& a, const index_set::span& b);

// (0,3) and [(0,3), (5,6)]
std::ostream& operator<<(std::ostream& out, const index_set::span& s);
std::ostream& operator<<(std::ostream& out, const index_set& set);
