#include "zuradev/ui/text/encoding/line_ending.h"

namespace
{

using enum LineEnding;

struct Style
{
    const wchar_t* description;
    const wchar_t* characters;
};

// In the order of LineEnding.
constexpr Style styles[] = {
    { L"Windows", L"\r\n" },
    { L"LFCR", L"\n\r" },
    { L"Unix", L"\n" },
    { L"CR", L"\r" },
};

const Style& styleOf(LineEnding ending)
{
    return styles[size_t(size_t(ending) < std::size(styles) ? ending : Unix)];
}

} // namespace

zevur::usubstring lineEndingDescription(LineEnding ending)
{
    return styleOf(ending).description;
}

zevur::usubstring lineEndingCharacters(LineEnding ending)
{
    return styleOf(ending).characters;
}

bool lineEndingFromDescription(zevur::usubstring description, LineEnding& out)
{
    for (size_t i = 0; i < std::size(styles); ++i)
    {
        if (description.equalsIgnoreCase(styles[i].description))
        {
            out = LineEnding(i);
            return true;
        }
    }
    return false;
}

LineEnding detectNewlines(zevur::usubstring text, LineEnding defaultEnding)
{
    size_t counts[std::size(styles)] = {};
    for (size_t i = 0; i < text.size(); ++i)
    {
        if (text[i] != '\n' && text[i] != '\r')
            continue;
        bool lineFeed = text[i] == '\n';
        bool paired = i + 1 < text.size() && text[i + 1] == (lineFeed ? '\r' : '\n');
        ++counts[size_t(lineFeed ? (paired ? LFCR : Unix) : (paired ? Windows : CR))];
        i += paired;
    }

    auto count = [&](LineEnding ending) { return counts[size_t(ending)]; };
    LineEnding winner = std::ranges::max({ Unix, Windows, CR, LFCR }, {}, count); // the first of the largest
    return count(winner) > 0 ? winner : defaultEnding;
}

void LineEndingDetector::add(zevur::usubstring piece, bool final)
{
    noteStyles(piece, final);
    if (found_ || (piece.empty() && !final))
        return;

    auto isBreak = [](wchar_t c) { return c == '\n' || c == '\r'; };
    if (!undecided.empty())
        found_ = detectNewlines(undecided.append(piece.view().substr(0, 1)), Unix);
    else if (!final && isBreak(piece.back()))
        undecided = piece.view();
    else if (std::ranges::any_of(piece, isBreak))
        found_ = detectNewlines(piece, Unix);
}

void LineEndingDetector::noteStyles(zevur::usubstring piece, bool final)
{
    const auto note = [this](LineEnding ending) { styles |= 1U << unsigned(ending); };
    const auto endBreak = [&] {
        if (const wchar_t last = std::exchange(lastBreak, 0))
            note(last == '\n' ? Unix : CR);
    };

    std::wstring_view rest = piece.view();
    // Most texts have line feeds alone, which takes no look at every character.
    if (lastBreak != '\r' && rest.find('\r') == rest.npos && rest.find('\n') != rest.npos)
    {
        note(Unix);
        lastBreak = 0;
        rest = rest.back() == '\n' ? L"\n" : L"";
    }
    for (const wchar_t c : rest)
    {
        const bool isBreak = c == '\n' || c == '\r';
        if (isBreak && lastBreak != 0 && lastBreak != c)
        {
            note(std::exchange(lastBreak, 0) == '\n' ? LFCR : Windows);
            continue;
        }
        endBreak();
        if (isBreak)
            lastBreak = c;
    }
    if (final)
        endBreak();
}

// Answers the end of what is left.
template <class Char>
static Char* normaliseInPlace(std::span<Char> text, NewlineState& state)
{
    using enum NewlineState;
    Char* out = text.data();
    for (std::basic_string_view<Char> rest(text.data(), text.size()); !rest.empty();)
    {
        // Up to a carriage return nothing changes, but for a line feed that completes the break before.
        if (state == AfterCarriageReturn && rest.front() == '\n')
        {
            rest.remove_prefix(1);
            state = None;
        }
        else if (size_t plain = std::min(rest.find('\r'), rest.size()); plain > 0)
        {
            state = rest[plain - 1] == '\n' ? AfterLineFeed : None;
            if (out != rest.data())
                std::char_traits<Char>::move(out, rest.data(), plain);
            out += plain;
            rest.remove_prefix(plain);
        }
        else
        {
            if (state != AfterLineFeed)
                *out++ = '\n';
            state = state == AfterLineFeed ? None : AfterCarriageReturn;
            rest.remove_prefix(1);
        }
    }
    return out;
}

template <class Char>
static void normaliseWhole(std::basic_string<Char>& text)
{
    NewlineState state = NewlineState::None;
    text.resize(size_t(normaliseInPlace<Char>(text, state) - text.data()));
}

zevur::usubstring normaliseNewlines(std::span<wchar_t> text, NewlineState& state)
{
    return { text.data(), normaliseInPlace(text, state) };
}

void normaliseNewlines(std::wstring& text)
{
    normaliseWhole(text);
}

void normaliseNewlines(std::string& utf8)
{
    normaliseWhole(utf8);
}

void copyWithNormalisedNewlines(zevur::usubstring text, std::wstring& out, LineEnding& found)
{
    found = detectNewlines(text, Unix);
    out = text.view();
    normaliseNewlines(out);
}

void convertToWindowsNewlines(std::wstring& text)
{
    std::wstring converted;
    converted.reserve(text.size() + size_t(std::ranges::count(text, '\n')));
    for (wchar_t c : text)
    {
        if (c == '\n')
            converted += '\r';
        converted += c;
    }
    text = std::move(converted);
}
