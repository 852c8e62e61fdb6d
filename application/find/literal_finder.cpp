#include "application/find/literal_finder.h"

#include "zuradev/ui/text/encoding/encoder.h"

#include <cwctype>

namespace
{

// Each spelling is looked for in a pass of its own. Going by blocks keeps one that never occurs from running to the
// end of the text at every call.
constexpr size_t block_size = 4096;

// No script with cases lies beyond.
constexpr wchar_t end_of_cased_characters = 0x1F000;

// The characters of source code, the most frequent first.
constexpr std::wstring_view by_frequency = L" etira_nsocld\tpu,fm*()/h.g;b=-0y>v\"x1k:w{}#2";

constexpr size_t max_bytes_per_character = 4;

wchar_t lower(wchar_t c)
{
    return wchar_t(std::towlower(wint_t(c)));
}

// More than the two obvious ones: the Kelvin sign is a "k" too.
std::wstring all_cases_of(wchar_t c)
{
    static const std::multimap<wchar_t, wchar_t>& by_lower_case = *[] {
        auto* const table = new std::multimap<wchar_t, wchar_t>;
        for (wchar_t each = 0; each < end_of_cased_characters; ++each)
            if (lower(each) != each)
                table->emplace(lower(each), each);
        return table;
    }();
    std::wstring cases(1, lower(c));
    for (auto [other, end] = by_lower_case.equal_range(lower(c)); other != end; ++other)
        cases += other->second;
    return cases;
}

size_t rarest_character(const literal& text)
{
    const auto rarity = [](const std::wstring& cases) { return by_frequency.find(cases.front()); };
    return size_t(std::ranges::max_element(text, {}, rarity) - text.begin());
}

// The function spells one character, or gives nothing for one that cannot occur.
template <class Char, class Spell>
literal_finder<Char> make_finder(const std::vector<literal>& literals, Spell spell)
{
    literal_finder<Char> finder;
    for (const literal& text : literals)
    {
        std::vector<typename literal_finder<Char>::spellings> characters(text.size());
        for (size_t i = 0; i < text.size(); ++i)
            for (const wchar_t c : text[i])
                if (std::basic_string<Char> units = spell(c); !units.empty())
                    characters[i].push_back(std::move(units));
        finder.add(std::move(characters), rarest_character(text));
    }
    return finder;
}

std::string encoded(wchar_t c, FileEncoding encoding)
{
    if (!isRepresentable(encoding, c))
        return {};
    unsigned char bytes[max_bytes_per_character];
    zevur::usubstring text(&c, &c + 1);
    return { bytes, bytes + encode(encoding, text, bytes, sizeof bytes) };
}

} // namespace

literal make_literal(std::wstring_view text, bool ignore_case)
{
    literal made;
    for (const wchar_t c : text)
        made.push_back(ignore_case ? all_cases_of(c) : std::wstring(1, c));
    return made;
}

template <class Char>
bool literal_finder<Char>::needle::surrounds(view before, view after) const
{
    for (size_t i = anchor + 1; i < characters.size(); ++i)
    {
        const auto next = std::ranges::find_if(characters[i], [&](view units) { return after.starts_with(units); });
        if (next == characters[i].end())
            return false;
        after.remove_prefix(next->size());
    }
    for (size_t i = anchor; i-- > 0;)
    {
        const auto last = std::ranges::find_if(characters[i], [&](view units) { return before.ends_with(units); });
        if (last == characters[i].end())
            return false;
        before.remove_suffix(last->size());
    }
    return true;
}

// Answers the end when there is nothing before it. The last unit of a spelling is the one that varies most in UTF-8.
template <class Char>
size_t literal_finder<Char>::needle::find(view text, size_t start, size_t end) const
{
    for (const view units : characters[anchor])
        for (size_t at = start; (at = text.substr(0, end).find(units.back(), at)) != view::npos; ++at)
            if (const view head = text.substr(0, at + 1);
                head.ends_with(units) && surrounds(head.substr(0, head.size() - units.size()), text.substr(at + 1)))
                end = at;
    return end;
}

template <class Char>
void literal_finder<Char>::add(std::vector<spellings> characters, size_t anchor)
{
    needles.push_back({ std::move(characters), anchor });
}

template <class Char>
size_t literal_finder<Char>::find(view text, size_t start) const
{
    for (; start < text.size(); start += block_size)
    {
        const size_t end = std::min(start + block_size, text.size());
        size_t first = end;
        for (const needle& each : needles)
            first = each.find(text, start, first);
        if (first < end)
            return first;
    }
    return view::npos;
}

template <class Char>
bool literal_finder<Char>::covers(const literal_finder& other) const
{
    const auto has_all = [](const spellings& own, const spellings& others) {
        return std::ranges::all_of(others, [&](const auto& units) { return std::ranges::count(own, units) > 0; });
    };
    return std::ranges::equal(needles, other.needles, [&](const needle& own, const needle& others) {
        return std::ranges::equal(own.characters, others.characters, has_all);
    });
}

template class literal_finder<char>;
template class literal_finder<wchar_t>;

literal_finder<wchar_t> make_text_finder(const std::vector<literal>& literals)
{
    return make_finder<wchar_t>(literals, [](wchar_t c) { return std::wstring(1, c); });
}

const literal_finder<char>& byte_filter::finder_for(FileEncoding encoding)
{
    const auto [entry, is_new] = finders.try_emplace(encoding);
    if (is_new)
        entry->second = make_finder<char>(literals, [&](wchar_t c) { return encoded(c, encoding); });
    return entry->second;
}

bool byte_filter::may_hold(std::string_view bytes, FileEncoding encoding, FileEncoding fallback)
{
    const auto finds = [&](const literal_finder<char>& finder) { return finder.find(bytes, 0) != bytes.npos; };
    if (encoding != FileEncoding::Undefined)
        return finds(finder_for(encoding));
    const literal_finder<char>& as_utf8 = finder_for(FileEncoding::Utf8);
    const literal_finder<char>& as_fallback = finder_for(fallback);
    return finds(as_utf8) || (!as_utf8.covers(as_fallback) && finds(as_fallback));
}
