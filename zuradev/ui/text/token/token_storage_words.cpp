#include "base/ascii.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <bitset>
#include <unordered_map>

using zevur::usubstring;

namespace
{

// On either side of the position, as many characters are read for words.
constexpr int64_t nearbyLength = 128 * 1024;
// Enough from farther away: a longer beginning of a word gives others.
constexpr size_t mostDistantWords = 10'000;

// The characters between words: white space, and those that are given.
class Separators
{
public:
    explicit Separators(const std::wstring& given) : all(L" \t\n" + given)
    {
        for (char32_t c : all)
            if (c < ascii.size())
                ascii.set(c);
    }

    bool operator()(wchar_t c) const { return char32_t(c) < ascii.size() ? ascii[c] : all.find(c) != all.npos; }

private:
    std::wstring all;
    std::bitset<128> ascii;
};

bool holdsInOrder(usubstring text, const std::wstring& typed)
{
    auto next = typed.begin();
    for (const wchar_t c : text)
        if (next != typed.end() && ascii_lower(c) == ascii_lower(*next))
            ++next;
    return next == typed.end();
}

template <class Score>
using Scores = std::unordered_map<usubstring, Score, usubstring_hash>;

// The highest score first, and among equals the text that sorts last.
template <class Score>
std::vector<std::pair<Score, usubstring>> ranked(const Scores<Score>& scores)
{
    std::vector<std::pair<Score, usubstring>> ranking;
    for (auto [text, score] : scores)
        ranking.emplace_back(score, text);
    std::ranges::sort(ranking,
                      [](auto& a, auto& b) { return a.first != b.first ? a.first > b.first : b.second < a.second; });
    return ranking;
}

// The words of a text, each with the sum of its weights.
class WordScores
{
public:
    WordScores(const std::wstring& separators, int minLength, memory_arena* arena)
        : isSeparator(separators), minLength(minLength), arena(arena)
    {}

    void add(usubstring run, double weight)
    {
        run = zevur::trim_if(run, [this](wchar_t c) { return c == '-' || isSeparator(c); });
        while (!run.empty())
        {
            const usubstring word(run.begin(), std::ranges::find_if(run, std::cref(isSeparator)));
            run = run.substr(std::min(word.size() + 1, run.size()));
            if (word.empty() || std::ssize(word) < minLength)
                continue;
            if (const auto known = scores.find(word); known != scores.end())
                known->second += weight;
            else
                scores.emplace(u_dupstr(word, arena), weight);
        }
    }

    const Separators isSeparator;
    Scores<double> scores;

private:
    const int minLength;
    memory_arena* const arena;
};

} // namespace

bool TokenStorage::extractWords(const std::wstring& separators, int minLength, int64_t position,
                                const std::wstring& typed, std::vector<usubstring>& out, memory_arena* arena) const
{
    const bool hasPosition = position == clamped(position);
    WordScores words(separators, minLength, arena);

    // A word may be spread over several tokens, so they are joined up to one that ends with a separator.
    const SelectionRegion nearby =
        hasPosition ? SelectionRegion(clamped(position - nearbyLength), clamped(position + nearbyLength))
                    : SelectionRegion(0, size());
    const Location start = find(nearby.a);
    std::wstring run;
    int64_t end = nearby.a - start.offset;
    bool isWhole = end == 0; // otherwise the run may have begun before
    for (TokenIterator token = start.token(); !token.atEnd() && (end < nearby.b || !run.empty()); ++token)
    {
        run += token->text().view();
        end += token->length();
        if (!words.isSeparator(run.back()) && end < size())
            continue;
        if (std::exchange(isWhole, true) && !SelectionRegion(end - std::ssize(run), end).contains(position))
            words.add(run, hasPosition ? 1.0 / double(std::abs(end - position)) : 1.0);
        run.clear();
    }

    // The rest of the text consists of tokens that are known without reading it.
    const bool isLong = nearby.size() < size();
    if (isLong && !typed.empty())
        tokenTable_->forEachId([&, limit = words.scores.size() + mostDistantWords](TokenId id) {
            const usubstring text = tokenTable()[id].text();
            if (words.scores.size() < limit && holdsInOrder(text, typed))
                words.add(text, 0);
        });

    for (auto [score, word] : ranked(words.scores))
        out.push_back(word);
    return isLong;
}

void TokenStorage::extractCompletions(int64_t position, const std::wstring& prefix, const std::wstring& separators,
                                      std::vector<std::wstring>& out) const
{
    if (prefix.empty())
        return;
    const Separators isSeparator(separators);
    const bool hasPosition = position == clamped(position);
    Scores<float> scores;

    int64_t end = 0;
    for (const Token& token : buffers)
    {
        usubstring text = token.text();
        int64_t start = std::exchange(end, end + token.length());
        if (text[0] != prefix[0] || !text.view().starts_with(prefix) || (start < position && position < end))
            continue;
        while (text.size() > prefix.size() && isSeparator(text.back()))
            text = text.substr(0, text.size() - 1);
        if (text.size() == prefix.size())
            continue;
        float nearness = hasPosition ? 1 - std::abs(float(position - start) / float(size())) : 1;
        scores[text] += nearness * nearness;
    }

    for (auto [score, text] : ranked(scores))
        out.push_back(text.str());
}

std::wstring TokenStorage::extractPrefix(int64_t position)
{
    updateLexerState(position);
    position = clamped(position);
    if (position == 0)
        return {};
    Location last = find(position - 1);
    return last.token()->text().substr(0, last.offset + 1).str();
}
