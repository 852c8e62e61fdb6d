#include "zuradev/ui/text/lexer/direct/pattern_tree.h"

#include "zuradev/core/wide_string.h"

#include <optional>

namespace
{
using Kind = PatternNode::Kind;

constexpr int maxNesting = 64;

bool isOneOf(wchar_t c, std::wstring_view set)
{
    return set.find(c) != set.npos;
}

bool isAsciiLetter(wchar_t c)
{
    return ascii_lower(c) != ascii_upper(c);
}

PatternNode around(PatternNode outer, PatternNode inner)
{
    outer.children.push_back(std::move(inner));
    return outer;
}

PatternNode simplified(PatternNode list)
{
    return list.children.size() == 1 ? std::move(list.children[0]) : std::move(list);
}

class Parser
{
public:
    explicit Parser(zevur::usubstring pattern) : rest(pattern.view()) {}

    PatternNode whole(int* groupCount)
    {
        PatternNode node = alternatives();
        supportedIf(rest.empty());
        *groupCount = groups;
        return node;
    }

private:
    struct Options
    {
        bool ignoreCase = false;
        bool extended = false;
        bool dotMatchesAll = false;
    };

    bool accept(std::wstring_view text)
    {
        if (!rest.starts_with(text))
            return false;
        rest.remove_prefix(text.size());
        return true;
    }
    std::wstring_view take(size_t count)
    {
        supportedIf(count <= rest.size());
        return std::exchange(rest, rest.substr(count)).substr(0, count);
    }
    wchar_t next() { return take(1)[0]; }
    std::wstring_view takeAll(std::wstring_view set)
    {
        return take(std::min(rest.find_first_not_of(set), rest.size()));
    }
    std::wstring_view takeUntil(wchar_t last) { return take(rest.find(last)); }

    void skipLayout()
    {
        while (options.extended && !rest.empty() && isOneOf(rest[0], L" \t\n\r\f#"))
            take(rest[0] == '#' ? std::min(rest.find('\n'), rest.size()) : 1);
    }

    PatternNode alternatives()
    {
        supportedIf(++nesting <= maxNesting);
        PatternNode node{ Kind::alternatives };
        do
            node.children.push_back(sequence());
        while (accept(L"|"));
        --nesting;
        return simplified(std::move(node));
    }

    PatternNode sequence()
    {
        PatternNode node{ Kind::sequence };
        for (skipLayout(); !rest.empty() && !isOneOf(rest[0], L"|)"); skipLayout())
        {
            PatternNode item = repeated(atom());
            if (item.kind == Kind::text && !node.children.empty() && node.children.back().kind == Kind::text)
                node.children.back().text += item.text;
            else
                node.children.push_back(std::move(item));
        }
        return simplified(std::move(node));
    }

    PatternNode repeated(PatternNode item)
    {
        skipLayout();
        bool braces = rest.starts_with('{');
        std::optional<PatternNode> repeat = quantifier();
        if (!repeat)
            return item;
        if (repeat->min != repeat->max && accept(L"?"))
            repeat->greed = Greed::lazy;
        else if (!braces && accept(L"+"))
            repeat->greed = Greed::possessive;

        // The library has rules of its own for a loop that may stand still, and rewrites a repeat of a repeat.
        supportedIf(repeat->min <= repeat->max && repeat->max > 0);
        supportedIf(repeat->max == 1 || item.lengths().first > 0);
        supportedIf(item.kind != Kind::repeat);
        if (item.kind == Kind::text && item.text.size() == 1 && symbolOf(item.text[0]) != beyondAscii)
            item = characterSet((beforeOfSymbol[item.text[0]] == beforeWord ? L"" : L"\\") + item.text);
        return around(*repeat, std::move(item));
    }

    std::optional<PatternNode> quantifier()
    {
        auto repeat = [](int min, int max) { return PatternNode{ .kind = Kind::repeat, .min = min, .max = max }; };
        if (accept(L"?"))
            return repeat(0, 1);
        if (accept(L"*"))
            return repeat(0, PatternNode::unbounded);
        if (accept(L"+"))
            return repeat(1, PatternNode::unbounded);

        std::wstring_view start = rest;
        if (accept(L"{"))
        {
            std::wstring_view min = takeAll(L"0123456789");
            std::wstring_view max = accept(L",") ? takeAll(L"0123456789") : min;
            if (accept(L"}") && !(min.empty() && max.empty()))
                return repeat(atoi(min), max.empty() ? PatternNode::unbounded : atoi(max));
        }
        rest = start; // a plain brace
        return std::nullopt;
    }

    PatternNode atom()
    {
        supportedIf(!quantifier());
        if (rest.starts_with('['))
            return bracketClass();
        switch (wchar_t c = next())
        {
        case '(': return group();
        case '\\': return escape();
        case '.': return characterSet(options.dotMatchesAll ? L"(?m:.)" : L".");
        case '^': return anchor(Anchor::lineStart);
        case '$': return anchor(Anchor::lineEnd);
        default: return literal(c);
        }
    }

    PatternNode group()
    {
        if (accept(L"?=") || accept(L"?!"))
            return enclosed({ .kind = Kind::lookAhead, .negated = rest.data()[-1] == '!' });
        if (accept(L"?<=") || accept(L"?<!"))
            return enclosed({ .kind = Kind::lookBehind, .negated = rest.data()[-1] == '!' });
        if (accept(L"?>"))
            return enclosed({ Kind::atomic });
        if (accept(L"?<"))
            take(takeUntil('>').empty() ? 0 : 1);
        else if (accept(L"?"))
            return withOptions();
        return enclosed({ .kind = Kind::capture, .group = ++groups });
    }

    PatternNode enclosed(PatternNode outer)
    {
        outer.children.push_back(alternatives());
        supportedIf(accept(L")"));
        return outer;
    }

    // "(?i:a)" and "(?:a)", or "(?i)", which takes in the rest of the group around it with all its alternatives.
    PatternNode withOptions()
    {
        Options outside = options;
        bool on = true;
        for (wchar_t letter : takeAll(L"imx-"))
        {
            if (letter == '-')
                on = false;
            else
                (letter == 'i' ? options.ignoreCase : letter == 'x' ? options.extended : options.dotMatchesAll) = on;
        }
        bool isolated = accept(L")");
        supportedIf(isolated || accept(L":"));
        PatternNode node = alternatives();
        supportedIf(isolated || accept(L")"));
        options = outside;
        return node;
    }

    PatternNode escape()
    {
        switch (wchar_t c = next())
        {
        case 'b': return anchor(Anchor::wordBoundary);
        case 'B': return anchor(Anchor::notWordBoundary);
        case 'A': return anchor(Anchor::subjectStart);
        case 'z': return anchor(Anchor::subjectEnd);
        case 'G': return anchor(Anchor::searchStart);
        case 't': return literal('\t');
        case 'n': return literal('\n');
        case 'r': return literal('\r');
        case 'f': return literal('\f');
        case 'x':
        case 'p':
        case 'P':
        {
            supportedIf(!options.ignoreCase && rest.starts_with('{'));
            // After "\x", braces may also hold several codes or be a quantifier.
            std::wstring name(takeUntil('}'));
            supportedIf(c != 'x' ||
                        (name.size() > 1 && name.find_first_not_of(L"0123456789abcdefABCDEF", 1) == name.npos));
            return characterSet(std::wstring{ '\\', c } + name + next());
        }
        default:
            if (isOneOf(c, L"wWdDsShH"))
                return characterSet({ '\\', c });
            supportedIf(!isAsciiLetter(c) && !is_ascii_digit(c));
            return literal(c);
        }
    }

    PatternNode bracketClass()
    {
        const wchar_t* begin = rest.data();
        skipBracketClass();
        std::wstring item(begin, rest.data());
        if (!options.ignoreCase)
            return characterSet(item);

        // With a member like "ß" the class would match two characters.
        supportedIf(!CharacterSet::of(item).symbols()[beyondAscii] || item[1] == '^');
        return characterSet(item, CharacterSet::Case::ignored);
    }

    void skipBracketClass()
    {
        supportedIf(++nesting <= maxNesting && accept(L"["));
        accept(L"^");
        accept(L"]"); // a member when it comes first
        while (!accept(L"]"))
        {
            if (accept(L"[:"))
            {
                takeAll(L"^abcdefghijklmnopqrstuvwxyz");
                supportedIf(accept(L":]"));
            }
            else if (rest.starts_with('['))
                skipBracketClass();
            else if (next() == '\\')
                supportedIf(!isOneOf(next(), L"cCM"));
        }
        --nesting;
    }

    PatternNode literal(wchar_t c) const
    {
        supportedIf(!options.ignoreCase || symbolOf(c) != beyondAscii);
        if (options.ignoreCase && isAsciiLetter(c))
            return characterSet({ ascii_lower(c) }, CharacterSet::Case::ignored);
        return { .kind = Kind::text, .text = { c } };
    }

    static PatternNode characterSet(const std::wstring& item, CharacterSet::Case letterCase = {})
    {
        return { .kind = Kind::set, .set = &CharacterSet::of(item, letterCase) };
    }

    static PatternNode anchor(Anchor which) { return { .kind = Kind::anchor, .anchor = which }; }

    std::wstring_view rest;
    Options options;
    int groups = 0;
    int nesting = 0;
};

int saturated(int64_t length)
{
    return int(std::min<int64_t>(length, PatternNode::unbounded));
}
} // namespace

std::pair<int, int> PatternNode::lengths() const
{
    if (kind == Kind::text)
        return { int(text.size()), int(text.size()) };
    if (kind == Kind::set)
        return { 1, 1 };
    if (kind == Kind::lookAhead || kind == Kind::lookBehind)
        return { 0, 0 };

    bool either = kind == Kind::alternatives;
    int least = either ? unbounded : 0;
    int most = 0;
    for (const PatternNode& child : children)
    {
        auto [low, high] = child.lengths();
        least = either ? std::min(least, low) : saturated(least + int64_t(low) * min);
        most = either ? std::max(most, high) : saturated(most + int64_t(high) * max);
    }
    return { least, most };
}

PatternNode parsePattern(zevur::usubstring pattern, int* groupCount)
{
    try
    {
        return Parser(pattern).whole(groupCount);
    }
    catch (const oniguruma::regex_error&) // of a class that is none on its own
    {
        throw UnsupportedPattern();
    }
}
