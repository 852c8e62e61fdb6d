#include "zuradev/ui/text/buffer/text_difference.h"

#include <algorithm>
#include <cwctype>
#include <unordered_map>

namespace
{

using std::wstring_view;

constexpr wstring_view blanks = L" \t\n";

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

// How much both texts begin with, in whole lines. Empty lines at its end are left to the comparison, since a formatter
// may take some of them away.
int64_t commonStart(const TextToCompare& old, const TextToCompare& fresh)
{
    int64_t lines = 0;
    for (int64_t at = 0;; at += pieceLength)
    {
        const std::wstring a = old.substr({ at, at + pieceLength }), b = fresh.substr({ at, at + pieceLength });
        const size_t same = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
        const wstring_view common = wstring_view(a).substr(0, same);
        const size_t word = common.find_last_not_of(blanks);
        size_t newline = word != a.npos ? common.find('\n', word) : a.npos;
        if (word != a.npos && newline == a.npos)
            newline = common.rfind('\n', word);
        if (newline != a.npos)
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

// A line, or else a word or sign with the blanks before it.
struct Piece
{
    wstring_view text;
    wstring_view key; // what tells it from others: all but the blanks at its ends
};
using Pieces = std::vector<Piece>;

Pieces linesOf(wstring_view text)
{
    Pieces lines;
    while (!text.empty())
    {
        const wstring_view line = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
        const size_t start = std::min(line.find_first_not_of(blanks), line.size());
        lines.push_back({ line, line.substr(start, line.find_last_not_of(blanks) + 1 - start) });
        text.remove_prefix(line.size());
    }
    return lines;
}

// A formatter may put any blanks between them.
Pieces wordsOf(wstring_view text)
{
    const auto isOfWord = [](wchar_t c) { return c == '_' || std::iswalnum(wint_t(c)); };
    Pieces words;
    while (!text.empty())
    {
        const size_t start = std::min(text.find_first_not_of(blanks), text.size());
        const auto wordEnd = std::find_if_not(text.begin() + int64_t(start), text.end(), isOfWord);
        const size_t end = std::min(std::max(size_t(wordEnd - text.begin()), start + 1), text.size());
        const wstring_view word = text.substr(start, end - start);
        words.push_back({ text.substr(0, end), word == L"'" ? L"\"" : word }); // a formatter may exchange them
        text.remove_prefix(end);
    }
    return words;
}

// The indices of a piece that both texts have.
struct CommonPiece
{
    size_t old, fresh;
};

// Those that occur just once in both, in the order of the new text.
std::vector<CommonPiece> uniquePieces(const Pieces& old, const Pieces& fresh)
{
    struct Occurrences
    {
        size_t index = 0;
        int inOld = 0, inFresh = 0;
    };
    std::unordered_map<wstring_view, Occurrences> known;
    for (size_t i = 0; i < old.size(); ++i)
    {
        Occurrences& piece = known[old[i].key];
        piece.index = i;
        ++piece.inOld;
    }
    for (const Piece& piece : fresh)
        if (const auto found = known.find(piece.key); found != known.end())
            ++found->second.inFresh;

    std::vector<CommonPiece> unique;
    for (size_t i = 0; i < fresh.size(); ++i)
        if (const auto found = known.find(fresh[i].key);
            found != known.end() && !found->first.empty() && found->second.inOld == 1 && found->second.inFresh == 1)
            unique.push_back({ found->second.index, i });
    return unique;
}

// As many of them as can be kept in the order of both texts. Each goes onto the first pile whose top does not come
// before it, and then leads back to the top of the pile before.
std::vector<CommonPiece> longestAscending(const std::vector<CommonPiece>& pieces)
{
    std::vector<size_t> tops, previous(pieces.size());
    for (size_t i = 0; i < pieces.size(); ++i)
    {
        const auto pile =
            std::ranges::lower_bound(tops, pieces[i].old, {}, [&](size_t top) { return pieces[top].old; });
        previous[i] = pile == tops.begin() ? i : pile[-1];
        pile == tops.end() ? tops.push_back(i) : void(*pile = i);
    }
    std::vector<CommonPiece> kept(tops.size());
    size_t piece = tops.empty() ? 0 : tops.back();
    for (auto place = kept.rbegin(); place != kept.rend(); ++place, piece = previous[piece])
        *place = pieces[piece];
    return kept;
}

// Walks through both texts and notes what it has to replace.
class Comparison
{
public:
    // The old pieces are part of a text that begins there.
    Comparison(const wchar_t* oldText, Pieces oldPieces, Pieces freshPieces, int64_t oldStart, int64_t freshStart,
               std::vector<TextChange>& out)
        : oldText(oldText), old(std::move(oldPieces)), fresh(std::move(freshPieces)), oldAt(oldStart),
          freshAt(freshStart), out(out)
    {}

    void compareLines()
    {
        run([this](size_t oldEnd, size_t freshEnd) {
            const wstring_view a = joined(old, i, oldEnd), b = joined(fresh, j, freshEnd);
            if (a.size() + b.size() <= longestInWords)
                return Comparison(oldText, wordsOf(a), wordsOf(b), oldAt, freshAt, out).compareWords();
            while (i + 1 < oldEnd && j + 1 < freshEnd)
                passPair();
            replace(joined(old, i, oldEnd), joined(fresh, j, freshEnd));
        });
    }

    void compareWords()
    {
        run([this](size_t oldEnd, size_t freshEnd) { replace(joined(old, i, oldEnd), joined(fresh, j, freshEnd)); });
    }

private:
    static constexpr size_t longestInWords = 256 * 1024;

    template <class CompareRest>
    void run(const CompareRest& compareRest)
    {
        for (const CommonPiece& piece : longestAscending(uniquePieces(old, fresh)))
            goOnTo(piece.old, piece.fresh, compareRest);
        goOnTo(old.size(), fresh.size(), compareRest);
    }

    // Between here and there no piece is known to be common, but those next to the known ones may be.
    template <class CompareRest>
    void goOnTo(size_t oldNext, size_t freshNext, const CompareRest& compareRest)
    {
        while (i < oldNext && j < freshNext && old[i].key == fresh[j].key)
            passPair();
        size_t oldEnd = oldNext, freshEnd = freshNext;
        while (oldEnd > i && freshEnd > j && old[oldEnd - 1].key == fresh[freshEnd - 1].key)
            --oldEnd, --freshEnd;
        compareRest(oldEnd, freshEnd);
        pass(oldEnd - i, freshEnd - j);
        while (i < oldNext)
            passPair();
    }

    // The blanks in front are compared by themselves, so that a caret behind them stays where it is.
    void passPair()
    {
        const wstring_view a = old[i].text, b = fresh[j].text;
        const size_t oldStart = std::min(a.find_first_not_of(blanks), a.size());
        const size_t freshStart = std::min(b.find_first_not_of(blanks), b.size());
        replace(a.substr(0, oldStart), b.substr(0, freshStart));
        replaceOnce(a.substr(oldStart), b.substr(freshStart), oldAt + int64_t(oldStart), freshAt + int64_t(freshStart),
                    L' ');
        pass(1, 1);
    }

    void pass(size_t oldPieces, size_t freshPieces)
    {
        for (; oldPieces > 0; --oldPieces)
            oldAt += std::ssize(old[i++].text);
        for (; freshPieces > 0; --freshPieces)
            freshAt += std::ssize(fresh[j++].text);
    }

    static wstring_view joined(const Pieces& pieces, size_t first, size_t last)
    {
        return first == last ? wstring_view() : wstring_view(pieces[first].text.data(), pieces[last - 1].text.end());
    }

    // Both stand here, and may begin with empty lines. Each of these is compared by itself, so that a caret in one
    // stays there when the blanks around it change.
    void replace(wstring_view a, wstring_view b)
    {
        int64_t from = oldAt, to = freshAt;
        wchar_t before = i > 0 ? old[i - 1].text.back() : L'\n';
        while (true)
        {
            const size_t oldEnd = endOfEmptyLine(a), freshEnd = endOfEmptyLine(b);
            if (oldEnd != a.npos && freshEnd == b.npos && before == '\n')
            {
                const wstring_view gone = a.substr(0, emptyLinesAtStart(a));
                eraseEmptyLines(gone, from, to);
                a.remove_prefix(gone.size());
                from += std::ssize(gone);
            }
            if (oldEnd == a.npos || freshEnd == b.npos)
                return replaceOnce(a, b, from, to, before);
            replaceOnce(a.substr(0, oldEnd), b.substr(0, freshEnd), from, to, before);
            a.remove_prefix(oldEnd + 1);
            b.remove_prefix(freshEnd + 1);
            from += int64_t(oldEnd) + 1;
            to += int64_t(freshEnd) + 1;
            before = '\n';
        }
    }

    static size_t endOfEmptyLine(wstring_view text)
    {
        const size_t end = text.find_first_not_of(L" \t");
        return end != text.npos && text[end] == '\n' ? end : text.npos;
    }

    static size_t emptyLinesAtStart(wstring_view text)
    {
        size_t length = 0;
        for (size_t end = 0; (end = endOfEmptyLine(text.substr(length))) != text.npos;)
            length += end + 1;
        return length;
    }

    // Where an empty line above stays, they go with its line end in place of their own. So a caret in them comes to
    // stand in that line, and not before the next statement.
    void eraseEmptyLines(wstring_view lines, int64_t from, int64_t to)
    {
        const wstring_view above(oldText, size_t(lines.data() - oldText));
        const size_t word = above.find_last_not_of(L" \t", above.size() - 2);
        const bool isEmptyAbove = above.size() > 1 ? word == above.npos || above[word] == '\n' : above.size() == 1;
        const bool isFree = out.empty() || (out.back().old.b < from && out.back().fresh.b < to);
        const int64_t shift = isEmptyAbove && isFree ? 1 : 0;
        out.push_back({ { from - shift, from - shift + std::ssize(lines) },
                        { to - shift, to - shift },
                        CompactCharacterBuffer(wstring_view(lines.data() - shift, lines.size())),
                        0 });
    }

    // What both begin and end with alike stays.
    void replaceOnce(wstring_view a, wstring_view b, int64_t from, int64_t to, wchar_t before)
    {
        const size_t start = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
        if (start > 0)
            before = a[start - 1];
        a.remove_prefix(start);
        b.remove_prefix(start);
        const size_t end = size_t(std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin());
        a.remove_suffix(end);
        b.remove_suffix(end);
        if (a.empty() && b.empty())
            return;
        from += int64_t(start);
        to += int64_t(start);
        const size_t kept = std::min(a.size(), b.size());
        if (kept > 0)
            before = b[kept - 1];
        const size_t joined =
            blanks.find(before) != blanks.npos ? b.size() : std::min(b.find_first_of(blanks, kept), b.size());
        out.push_back({ { from, from + std::ssize(a) },
                        { to, to + std::ssize(b) },
                        CompactCharacterBuffer(a),
                        int64_t(joined - kept) });
    }

    const wchar_t* const oldText;
    const Pieces old, fresh;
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
        const std::wstring oldText = gather(old, a), freshText = gather(fresh, b);
        Comparison(oldText.data(), linesOf(oldText), linesOf(freshText), a.a, b.a, changes).compareLines();
    }
    return changes;
}
