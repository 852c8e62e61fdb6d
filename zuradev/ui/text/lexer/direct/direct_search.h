#pragma once

#include "zuradev/ui/text/lexer/direct/direct_pattern.h"

// One search for direct patterns, from the start of a range to the end of the subject.
class DirectSearch
{
public:
    // Work is taken from the effort. Once that is negative, no answer of this search counts.
    DirectSearch(zevur::usubstring range, zevur::usubstring subject, int64_t& effort)
        : range(range), subject(subject), effort(effort)
    {}

    bool gaveUp() const { return effort < 0; }

    // The leftmost match, and its groups.
    bool find(const DirectPattern& pattern, zevur::usubstring& found, std::vector<zevur::usubstring>& captures);
    // The match that begins at a position, and its groups.
    bool matchAt(const DirectPattern& pattern, const wchar_t* position, zevur::usubstring& found,
                 std::vector<zevur::usubstring>& captures)
    {
        attempt = position;
        markCount = 0;
        if (!run(pattern.start, position, 0))
            return false;
        found = { position, reached };
        collectGroups(pattern.groupCount, captures);
        return true;
    }

    // Calls visit(position, surroundings) from left to right, the end included, until it answers true.
    template <class Visitor>
    bool anyPosition(Visitor visit) const
    {
        const wchar_t* end = subject.end();
        const wchar_t* position = range.begin();
        Surroundings at = { beforeLineStart, symbolAt(position, end), symbolAfter(position, end) };
        if (position != subject.begin())
            at.before = beforeOfSymbol[symbolOf(position[-1])];
        else if (isBlank(at.first))
            at.second = symbolCount + symbolAt(std::find_if_not(position, end, isBlank), end);

        while (!visit(position, at))
        {
            if (position == end)
                return false;
            ++position;
            at = { beforeOfSymbol[at.first], symbolAt(position, end), symbolAfter(position, end) };
        }
        return true;
    }

    const zevur::usubstring range;
    const zevur::usubstring subject;

private:
    using Step = DirectPattern::Step;

    struct Mark
    {
        const wchar_t* position;
        int slot;
    };

    bool run(const Step* step, const wchar_t* position, int depth);
    bool tryStep(const Step* step, const wchar_t* position, int depth);
    template <class Visitor>
    bool anyBranch(const Step& choice, const wchar_t* position, Visitor visit) const;
    const wchar_t* skipMembers(const CharacterSet& set, const wchar_t* position, int most);
    bool isAt(Anchor anchor, const wchar_t* position) const;
    void collectGroups(int groupCount, std::vector<zevur::usubstring>& captures) const;
    bool giveUp();

    int64_t& effort;
    const wchar_t* attempt = nullptr; // where the match begins
    const wchar_t* reached = nullptr; // where it, or the last body, ended
    std::array<Mark, 128> marks;      // those on the way taken, in their order
    size_t markCount = 0;
};
