#include "zuradev/ui/text/buffer/text_difference.h"

#include <algorithm>
#include <unordered_map>

namespace
{

using std::wstring_view;

constexpr int64_t pieceLength = 256 * 1024;
// Longer texts are compared in stretches of this length, so that what is held of them stays small.
constexpr int64_t stretchLength = 16 * 1024 * 1024;

// Whoever gives out a text has other things to do as well, so it is asked for piece by piece.
std::wstring gather(const TextToCompare& text, SelectionRegion stretch)
{
    std::wstring gathered;
    gathered.reserve(size_t(stretch.size()));
    for (int64_t at = stretch.a; at < stretch.b; at += pieceLength)
        gathered += text.substr({ at, std::min(at + pieceLength, stretch.b) });
    return gathered;
}

// How much both texts begin with, in whole lines.
int64_t commonStart(const TextToCompare& old, const TextToCompare& fresh)
{
    int64_t lines = 0;
    for (int64_t at = 0;; at += pieceLength)
    {
        const std::wstring a = old.substr({ at, at + pieceLength }), b = fresh.substr({ at, at + pieceLength });
        const size_t same = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
        if (const size_t newline = wstring_view(a).substr(0, same).rfind('\n'); newline != a.npos)
            lines = at + int64_t(newline) + 1;
        if (int64_t(same) < pieceLength)
            return lines;
    }
}

// How much both end with, in whole lines, of what follows the given common start.
int64_t commonEnd(const TextToCompare& old, const TextToCompare& fresh, int64_t start)
{
    const int64_t most = std::min(old.size, fresh.size) - start;
    int64_t lines = 0;
    for (int64_t passed = 0; passed < most;)
    {
        const int64_t length = std::min(pieceLength, most - passed);
        const auto pieceOf = [&](const TextToCompare& text) {
            return text.substr({ text.size - passed - length, text.size - passed });
        };
        const std::wstring a = pieceOf(old), b = pieceOf(fresh);
        const size_t same = size_t(std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin());
        if (const size_t newline = a.find('\n', a.size() - same); newline != a.npos)
            lines = passed + length - int64_t(newline) - 1;
        passed += int64_t(same);
        if (int64_t(same) < length)
            return lines;
    }
    // The shorter text has been passed as far as the common start, where a line begins.
    const TextToCompare& longer = old.size > fresh.size ? old : fresh;
    const int64_t rest = longer.size - most;
    return rest == start || longer.substr({ rest - 1, rest }) == L"\n" ? most : lines;
}

std::vector<wstring_view> linesOf(wstring_view text)
{
    std::vector<wstring_view> lines;
    while (!text.empty())
    {
        lines.push_back(text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1));
        text.remove_prefix(lines.back().size());
    }
    return lines;
}

std::vector<wstring_view> withoutIndentation(const std::vector<wstring_view>& lines, size_t first, size_t last)
{
    std::vector<wstring_view> stripped(lines.begin() + int64_t(first), lines.begin() + int64_t(last));
    for (wstring_view& line : stripped)
        line.remove_prefix(std::min(line.find_first_not_of(L" \t"), line.size()));
    return stripped;
}

// The indices of a line that both texts have.
struct CommonLine
{
    size_t old, fresh;
};

// The lines that occur just once in both, in the order of the new text.
std::vector<CommonLine> uniqueLines(const std::vector<wstring_view>& old, const std::vector<wstring_view>& fresh)
{
    struct Occurrences
    {
        size_t index = 0;
        int inOld = 0, inFresh = 0;
    };
    std::unordered_map<wstring_view, Occurrences> known;
    for (size_t i = 0; i < old.size(); ++i)
    {
        Occurrences& line = known[old[i]];
        line.index = i;
        ++line.inOld;
    }
    for (wstring_view line : fresh)
        if (const auto found = known.find(line); found != known.end())
            ++found->second.inFresh;

    std::vector<CommonLine> unique;
    for (size_t i = 0; i < fresh.size(); ++i)
        if (const auto found = known.find(fresh[i]);
            found != known.end() && found->second.inOld == 1 && found->second.inFresh == 1)
            unique.push_back({ found->second.index, i });
    return unique;
}

// As many of them as can be kept in the order of both texts. Each goes onto the first pile whose top does not come
// before it, and then leads back to the top of the pile before.
std::vector<CommonLine> longestAscending(const std::vector<CommonLine>& lines)
{
    std::vector<size_t> tops, previous(lines.size());
    for (size_t i = 0; i < lines.size(); ++i)
    {
        const auto pile = std::ranges::lower_bound(tops, lines[i].old, {}, [&](size_t top) { return lines[top].old; });
        previous[i] = pile == tops.begin() ? i : pile[-1];
        pile == tops.end() ? tops.push_back(i) : void(*pile = i);
    }
    std::vector<CommonLine> kept(tops.size());
    size_t line = tops.empty() ? 0 : tops.back();
    for (auto place = kept.rbegin(); place != kept.rend(); ++place, line = previous[line])
        *place = lines[line];
    return kept;
}

// Walks through both texts and notes what it has to replace.
class LineComparison
{
public:
    LineComparison(wstring_view oldText, wstring_view freshText, int64_t oldStart, int64_t freshStart,
                   std::vector<TextChange>& out)
        : old(linesOf(oldText)), fresh(linesOf(freshText)), oldAt(oldStart), freshAt(freshStart), out(out)
    {}

    void run()
    {
        for (const CommonLine& line : longestAscending(uniqueLines(old, fresh)))
            goOnTo(line.old, line.fresh);
        goOnTo(old.size(), fresh.size());
    }

private:
    // Between here and there no line is known to be common, but those next to the known ones may be.
    void goOnTo(size_t oldLine, size_t freshLine)
    {
        while (i < oldLine && j < freshLine && old[i] == fresh[j])
            pass(1, 1);
        size_t oldEnd = oldLine, freshEnd = freshLine;
        while (oldEnd > i && freshEnd > j && old[oldEnd - 1] == fresh[freshEnd - 1])
            --oldEnd, --freshEnd;

        // A formatter may have indented them all.
        const size_t oldStart = i, freshStart = j;
        for (const CommonLine& line :
             longestAscending(uniqueLines(withoutIndentation(old, i, oldEnd), withoutIndentation(fresh, j, freshEnd))))
        {
            replaceUpTo(oldStart + line.old, freshStart + line.fresh);
            replaceUpTo(i + 1, j + 1);
        }
        replaceUpTo(oldEnd, freshEnd);
        pass(oldLine - i, freshLine - j);
    }

    // Line by line, and what is left as a whole, since a line may have been broken into several.
    void replaceUpTo(size_t oldLine, size_t freshLine)
    {
        while (i + 1 < oldLine && j + 1 < freshLine)
        {
            replace(old[i], fresh[j]);
            pass(1, 1);
        }
        replace(joined(old, i, oldLine), joined(fresh, j, freshLine));
        pass(oldLine - i, freshLine - j);
    }

    void pass(size_t oldLines, size_t freshLines)
    {
        for (; oldLines > 0; --oldLines)
            oldAt += std::ssize(old[i++]);
        for (; freshLines > 0; --freshLines)
            freshAt += std::ssize(fresh[j++]);
    }

    static wstring_view joined(const std::vector<wstring_view>& lines, size_t first, size_t last)
    {
        return first == last ? wstring_view() : wstring_view(lines[first].data(), lines[last - 1].end());
    }

    // Both stand here. What they begin and end with alike stays.
    void replace(wstring_view a, wstring_view b)
    {
        const size_t start = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
        a.remove_prefix(start);
        b.remove_prefix(start);
        const size_t end = size_t(std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin());
        a.remove_suffix(end);
        b.remove_suffix(end);
        if (a.empty() && b.empty())
            return;
        const int64_t from = oldAt + int64_t(start), to = freshAt + int64_t(start);
        out.push_back({ { from, from + std::ssize(a) }, { to, to + std::ssize(b) }, CompactCharacterBuffer(a) });
    }

    const std::vector<wstring_view> old, fresh;
    size_t i = 0, j = 0;
    int64_t oldAt, freshAt;
    std::vector<TextChange>& out;
};

} // namespace

std::vector<TextChange> compareTexts(const TextToCompare& old, const TextToCompare& fresh)
{
    const int64_t start = commonStart(old, fresh);
    const int64_t end = commonEnd(old, fresh, start);
    const auto stretchFrom = [end](const TextToCompare& text, int64_t at) {
        return SelectionRegion(std::min(at, text.size - end), std::min(at + stretchLength, text.size - end));
    };

    std::vector<TextChange> changes;
    for (int64_t at = start; at < std::max(old.size, fresh.size) - end; at += stretchLength)
    {
        const SelectionRegion a = stretchFrom(old, at), b = stretchFrom(fresh, at);
        LineComparison(gather(old, a), gather(fresh, b), a.a, b.a, changes).run();
    }
    return changes;
}
