#include "zuradev/ui/text/util/pattern_outline.h"

#include "base/ascii.h"

#include <algorithm>
#include <utility>

namespace
{

bool is_one_of(wchar_t c, std::wstring_view set)
{
    return set.find(c) != set.npos;
}

// Line breaks are rewritten, "?" may stand for an illegal byte, and the others have no bytes in some encodings.
bool is_read_as_written(wchar_t c)
{
    return !is_one_of(c, L"\n\r?") && c != 0 && !(c >= 0xD800 && c <= 0xDFFF);
}

bool is_punctuation(wchar_t c)
{
    return c >= ' ' && c <= '~' && !is_ascii_digit(char32_t(c)) && ascii_lower(c) == ascii_upper(c);
}

// The longest run of plain characters so far.
class run_keeper
{
public:
    void add(wchar_t c)
    {
        if (is_read_as_written(c))
            run += c;
        else
            end_run();
    }

    void drop_last()
    {
        if (!run.empty())
            run.pop_back();
    }

    void end_run()
    {
        if (run.size() > longest.size())
            longest = run;
        run.clear();
    }

    std::wstring take_longest()
    {
        end_run();
        return std::exchange(longest, {});
    }

private:
    std::wstring run, longest;
};

// Reads everyday patterns. Each step answers false for what it does not know.
class regex_reader
{
public:
    explicit regex_reader(std::wstring_view pattern) : rest(pattern) {}

    PatternOutline read()
    {
        while (!rest.empty())
            if (!read_item(take()))
                return {};
        outline.required.push_back(runs.take_longest());
        if (std::ranges::any_of(outline.required, &std::wstring::empty))
            outline.required.clear();
        return outline;
    }

private:
    wchar_t take()
    {
        const wchar_t c = rest.empty() ? 0 : rest.front();
        rest.remove_prefix(rest.empty() ? 0 : 1);
        return c;
    }

    bool take(std::wstring_view text)
    {
        const bool there = rest.starts_with(text);
        rest.remove_prefix(there ? text.size() : 0);
        return there;
    }

    bool read_item(wchar_t c)
    {
        if (c == '\\')
            return read_escape(take());
        if (!is_one_of(c, L"()[|*+?{.^$"))
            return add_character(c);
        if (is_one_of(c, L"*+?{"))
            runs.drop_last();
        runs.end_run();
        switch (c)
        {
        case '(': return open_group();
        case ')': return --depth >= 0;
        case '[': return read_class();
        case '{': return read_count();
        case '|':
            if (depth == 0)
                outline.required.push_back(runs.take_longest());
            return true;
        default: return true;
        }
    }

    // What a group holds may be optional, so only the characters outside all groups count.
    bool add_character(wchar_t c)
    {
        outline.withinLine &= c != '\n';
        if (depth == 0)
            runs.add(c);
        return true;
    }

    bool read_escape(wchar_t c)
    {
        if (is_punctuation(c) && !is_one_of(c, L"<>`'"))
            return add_character(c);
        runs.end_run();
        outline.withinLine &= is_one_of(c, L"bdwSt<>");
        return is_one_of(c, L"bdwSt<>BDWsnrAzZ");
    }

    bool open_group()
    {
        ++depth;
        if (take(L"?:") || take(L"?=") || take(L"?!") || take(L"?<=") || take(L"?<!"))
            return true;
        return !rest.starts_with('?') && !rest.starts_with('*');
    }

    bool read_class()
    {
        outline.withinLine &= !take(L"^");
        take(L"]");
        for (wchar_t c = take(); c != ']'; c = take())
        {
            const wchar_t escaped = c == '\\' ? take() : 0;
            if (c == 0 || c == '[' || (c == '\\' && !is_punctuation(escaped) && !is_one_of(escaped, L"dwsDWStnr")))
                return false;
            // A range that begins below the line feed may hold it.
            outline.withinLine &= c > '\n' && !is_one_of(escaped, L"sDWtn");
        }
        return true;
    }

    bool read_count()
    {
        rest.remove_prefix(std::min(rest.find_first_not_of(L"0123456789,"), rest.size()));
        return take(L"}");
    }

    std::wstring_view rest;
    PatternOutline outline{ .withinLine = true };
    run_keeper runs;
    int depth = 0;
};

} // namespace

PatternOutline PatternOutline::ofText(std::wstring_view text)
{
    run_keeper runs;
    for (const wchar_t c : text)
        runs.add(c);
    PatternOutline outline{ .withinLine = !is_one_of('\n', text) };
    if (std::wstring longest = runs.take_longest(); !longest.empty())
        outline.required.push_back(std::move(longest));
    return outline;
}

PatternOutline PatternOutline::ofRegex(std::wstring_view pattern)
{
    return regex_reader(pattern).read();
}
