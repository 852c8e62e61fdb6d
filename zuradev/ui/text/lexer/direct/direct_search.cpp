#include "zuradev/ui/text/lexer/direct/direct_search.h"

#include <span>

namespace
{
// Every way that is kept open costs a frame of the stack.
constexpr int maxDepth = 200;

inline bool isWordCharacter(wchar_t c)
{
    Before kind = beforeOfSymbol[symbolOf(c)];
    return kind == beforeUnknown ? CharacterSet::word().contains(c) : kind == beforeWord;
}
} // namespace

bool DirectSearch::find(const DirectPattern& pattern, zevur::usubstring& found,
                        std::vector<zevur::usubstring>& captures)
{
    const Outlook& outlook = pattern.start->outlook;
    return anyPosition([&](const wchar_t* position, Surroundings at) {
        return outlook.allows(at) && (matchAt(pattern, position, found, captures) || gaveUp());
    });
}

inline const wchar_t* DirectSearch::skipMembers(const CharacterSet& set, const wchar_t* position, int most)
{
    const wchar_t* start = position;
    const wchar_t* limit = position + std::min<ptrdiff_t>(most, subject.end() - position);
    for (; position != limit; ++position)
    {
        unsigned symbol = symbolOf(*position);
        if (!set.containsAscii(symbol) &&
            !(symbol == beyondAscii && (set.ignoresCase() ? giveUp() : set.contains(*position))))
            break;
    }
    effort -= position - start;
    return position;
}

inline bool DirectSearch::isAt(Anchor anchor, const wchar_t* position) const
{
    bool atBegin = position == subject.begin();
    bool atEnd = position == subject.end();
    bool searchingFromBegin = range.begin() == subject.begin();
    switch (anchor)
    {
    case Anchor::lineStart: return atBegin ? searchingFromBegin : position[-1] == '\n' && !atEnd;
    case Anchor::lineEnd: return atEnd || *position == '\n';
    case Anchor::subjectStart: return atBegin && searchingFromBegin;
    case Anchor::subjectEnd: return atEnd;
    case Anchor::searchStart: return position == range.begin();
    case Anchor::wordBoundary:
    case Anchor::notWordBoundary: break;
    }
    bool boundary = (!atBegin && isWordCharacter(position[-1])) != (!atEnd && isWordCharacter(*position));
    return boundary == (anchor == Anchor::wordBoundary);
}

// Runs one of several ways; if it fails, it leaves no marks.
inline bool DirectSearch::tryStep(const Step* step, const wchar_t* position, int depth)
{
    if (!step->outlook.anyFirst()[symbolAt(position, subject.end())])
        return false;
    size_t marksBefore = markCount;
    if (run(step, position, depth + 1))
        return true;
    markCount = marksBefore;
    return false;
}

// Visits the branches that may match here, until the visitor answers true.
template <class Visitor>
inline bool DirectSearch::anyBranch(const Step& choice, const wchar_t* position, Visitor visit) const
{
    unsigned first = symbolAt(position, subject.end());
    if (choice.candidates.size() == 0)
    {
        for (const Step* branch : choice.branches)
            if (branch->outlook.anyFirst()[first] && visit(branch))
                return true;
        return false;
    }
    return choice.candidates.anyOf({ beforeUnknown, first, symbolAfter(position, subject.end()) },
                                   [&](size_t index) { return visit(choice.branches[index]); });
}

// Whether the steps from here on lead to their end.
bool DirectSearch::run(const Step* step, const wchar_t* position, int depth)
{
    if (--effort < 0 || depth > maxDepth)
        return giveUp();

    const wchar_t* const end = subject.end();
    for (;;)
    {
        switch (step->op)
        {
        case Step::Op::text:
            for (wchar_t c : step->text)
                if (position == end || *position++ != c)
                    return false;
            break;

        case Step::Op::character:
            if (skipMembers(*step->set, position, 1) == position)
                return false;
            ++position;
            break;

        case Step::Op::span:
        {
            const wchar_t* longest = skipMembers(*step->set, position, step->max);
            if (longest - position < step->min)
                return false;
            // All lengths but the last are tried on the side; the last one goes on here.
            const wchar_t* shortest = step->greed == Greed::possessive ? longest : position + step->min;
            bool lazy = step->greed == Greed::lazy;
            const wchar_t* last = lazy ? longest : shortest;
            for (position = lazy ? shortest : longest; position != last; position += lazy ? 1 : -1)
            {
                if (tryStep(step->next, position, depth))
                    return true;
                if (gaveUp())
                    return false;
            }
            break;
        }

        case Step::Op::choice:
        {
            // Likewise all branches but the last, so that a loop with one way on needs no stack.
            const Step* last = nullptr;
            auto tryEarlier = [&](const Step* branch) {
                const Step* earlier = std::exchange(last, branch);
                return earlier && tryStep(earlier, position, depth);
            };
            if (anyBranch(*step, position, tryEarlier))
                return true;
            if (!last || --effort < 0)
                return false;
            step = last;
            continue;
        }

        case Step::Op::anchor:
            if (!isAt(step->anchor, position))
                return false;
            break;

        case Step::Op::mark:
            if (markCount == marks.size())
                return giveUp();
            marks[markCount++] = { position, step->slot };
            break;

        case Step::Op::stepBack:
            if (position - subject.begin() < step->min)
                return false;
            position -= step->min;
            break;

        case Step::Op::look:
            if (tryStep(step->body, position, depth) == step->negated)
                return false;
            break;

        case Step::Op::atomic:
            if (!tryStep(step->body, position, depth))
                return false;
            position = reached;
            break;

        case Step::Op::leave: reached = position; return true;

        case Step::Op::accept: reached = position; return position - attempt >= step->min;
        }
        step = step->next;
    }
}

void DirectSearch::collectGroups(int groupCount, std::vector<zevur::usubstring>& captures) const
{
    captures.assign(groupCount, { subject.begin(), subject.begin() });
    for (const Mark& mark : std::span(marks.data(), markCount))
    {
        zevur::usubstring& group = captures[mark.slot / 2];
        group = { mark.slot % 2 == 0 ? mark.position : group.begin(), mark.position };
    }
}

bool DirectSearch::giveUp()
{
    effort = -1;
    return false;
}
