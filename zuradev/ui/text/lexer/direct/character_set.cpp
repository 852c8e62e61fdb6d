#include "zuradev/ui/text/lexer/direct/character_set.h"

#include "base/mutex.h"

#include <map>
#include <numeric>

namespace
{
constexpr size_t rememberedAnswers = 16381; // a prime

// Whether the item is written with ASCII characters alone, and so treats all others alike.
bool namesOnlyAscii(std::wstring_view item)
{
    for (size_t i = 0; i < item.size(); ++i)
    {
        if (symbolOf(item[i]) == beyondAscii || item.substr(i).starts_with(L"[:"))
            return false;
        if (item[i] == '\\' && i + 1 < item.size() && std::wcschr(L"wWdDsSpPxuo", item[i + 1]))
            return false;
    }
    return true;
}
} // namespace

const CharacterSet& CharacterSet::of(const std::wstring& item, Case letterCase)
{
    static mutex lock;
    static auto& known = *new std::map<std::pair<std::wstring, Case>, CharacterSet>;

    lock_guard guard(lock);
    auto set = known.find({ item, letterCase });
    if (set == known.end())
        set = known.emplace(std::pair(item, letterCase), CharacterSet(item, letterCase)).first;
    return set->second;
}

const CharacterSet& CharacterSet::word()
{
    static const CharacterSet& set = of(L"\\w");
    return set;
}

CharacterSet::CharacterSet(const std::wstring& item, Case letterCase)
    : letterCase(letterCase), uniformBeyondAscii(!ignoresCase() && namesOnlyAscii(item)),
      run((ignoresCase() ? L"(?i:" : L"(?:") + item + L")+", 0)
{
    wchar_t all[beyondAscii];
    std::iota(all, std::end(all), 0);
    oniguruma::wcmatch match;
    for (const wchar_t* from = all; regex_search(from, std::end(all), all, std::end(all), match, run);)
    {
        for (wchar_t c : match.str(0))
            symbols_[c] = ascii[c] = true;
        from = match.end(0);
    }
    symbols_[beyondAscii] = !uniformBeyondAscii || ask(L'é');
}

bool CharacterSet::containsBeyondAscii(wchar_t c) const
{
    if (uniformBeyondAscii)
        return symbols_[beyondAscii];

    // A text uses few such characters, and those again and again.
    struct Answer
    {
        const CharacterSet* set;
        wchar_t c;
        bool member;
    };
    thread_local std::vector<Answer> recent(rememberedAnswers);
    Answer& answer = recent[(reinterpret_cast<uintptr_t>(this) + size_t(c)) % rememberedAnswers];
    if (answer.set != this || answer.c != c)
        answer = { this, c, ask(c) };
    return answer.member;
}

bool CharacterSet::ask(wchar_t c) const
{
    oniguruma::wcmatch match;
    return regex_search(&c, &c + 1, &c, &c + 1, match, run);
}
