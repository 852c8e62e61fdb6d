#include "base/long_work.h"
#include "zuradev/ui/text/token/find_within.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/token/token_storage.h"

namespace
{

// Enough for any everyday pattern in 100 MB. Whoever has more patience searches in slices.
constexpr std::chrono::seconds patience(5);

// Gives the function a search, and a call that notes the replacement of the last match if those are wanted.
template <class Function>
void runSearch(const TokenStorage& storage, const std::wstring& pattern, unsigned flags, const std::wstring* format,
               std::vector<std::wstring>* replacements, Function function)
{
    std::optional<TextSearch> search;
    try
    {
        search.emplace(storage, pattern, flags);
        const time_limit limit(patience);
        function(*search, [&] {
            if (format && replacements)
                replacements->push_back(search->replacement(*format));
        });
    }
    catch (const std::exception& error)
    {
        if (search)
            throw SearchGivenUp(error.what(), pattern);
        throw RegexError(error.what(), pattern);
    }
}

} // namespace

SelectionRegion wholeText(const TokenStorage& storage)
{
    return { 0, storage.size() + 1 };
}

SelectionRegion findFromWithin(const TokenStorage& storage, const std::wstring& pattern, unsigned flags,
                               const SelectionSet& within, int64_t position, const std::wstring* format,
                               std::vector<std::wstring>* replacements)
{
    position = storage.clamped(position);
    std::optional<SelectionRegion> match;
    runSearch(storage, pattern, flags, format, replacements, [&](TextSearch& search, auto addReplacement) {
        for (const SelectionRegion region : within)
        {
            if (match || region.end() < position)
                continue;
            search.start(region, position);
            if ((match = search.next()))
                addReplacement();
        }
    });
    return match.value_or(SelectionRegion(-1, -1));
}

SelectionRegion TokenStorage::findFrom(const std::wstring& pattern, unsigned flags, int64_t position,
                                       const std::wstring* format, std::vector<std::wstring>* replacements) const
{
    return findFromWithin(*this, pattern, flags, SelectionSet(wholeText(*this)), position, format, replacements);
}

SelectionRegion TokenStorage::findBefore(const std::wstring& pattern, unsigned flags, int64_t position,
                                         const std::wstring* format, std::vector<std::wstring>* replacements) const
{
    std::optional<SelectionRegion> match;
    runSearch(*this, pattern, flags, format, replacements, [&](TextSearch& search, auto addReplacement) {
        if ((match = search.lastBefore(wholeText(*this), position)))
            addReplacement();
    });
    return match.value_or(SelectionRegion(-1, -1));
}

void TokenStorage::findAll(const std::wstring& pattern, unsigned flags, SelectionSet& out, const std::wstring* format,
                           std::vector<std::wstring>* replacements) const
{
    findAllWithin(pattern, flags, SelectionSet(wholeText(*this)), out, format, replacements);
}

void TokenStorage::findAllWithin(const std::wstring& pattern, unsigned flags, const SelectionSet& within,
                                 SelectionSet& out, const std::wstring* format,
                                 std::vector<std::wstring>* replacements) const
{
    runSearch(*this, pattern, flags, format, replacements, [&](TextSearch& search, auto addReplacement) {
        for (SelectionRegion region : within)
        {
            search.start(region, region.begin());
            while (auto match = search.next())
            {
                if (match->empty() && !out.empty() && out.back().end() == match->a)
                    continue;
                addReplacement();
                out.unsafeAdd(*match);
            }
        }
    });
}
