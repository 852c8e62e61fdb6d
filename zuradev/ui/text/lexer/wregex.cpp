#include "zuradev/ui/text/lexer/wregex.h"

#include "base/ascii.h"
#include "base/mutex.h"
#include "base/unicode.h"

#include <oniguruma.h>

#include <cwchar>
#include <vector>

namespace oniguruma
{
namespace
{
// How often one search may backtrack: as often as a pattern needs that tries every stretch of a usual line, which takes
// some milliseconds at most.
constexpr unsigned long retries_per_character = 500;
constexpr unsigned long retries_per_further_character = 50;
constexpr size_t short_line = 100;
constexpr size_t usual_line = 1000;

mutex compile_mutex;

const OnigUChar* bytes(const wchar_t* text)
{
    return reinterpret_cast<const OnigUChar*>(text ? text : L"");
}

std::string error_text(int code, OnigErrorInfo* info)
{
    OnigUChar text[ONIG_MAX_ERROR_MESSAGE_LEN];
    onig_error_code_to_str(text, code, info);
    return reinterpret_cast<const char*>(text);
}

// Reads up to most digits from the start of the text, and answers how many there were.
size_t read_digits(std::wstring_view text, int base, size_t most, int* number)
{
    size_t count = 0;
    for (*number = 0; count < std::min(most, text.size()); ++count)
    {
        int digit = hex_digit_value(text[count]);
        if (digit < 0 || digit >= base)
            break;
        *number = *number * base + digit;
    }
    return count;
}

// The length of the byte escape at the start of what follows a backslash, or 0.
size_t read_byte_escape(std::wstring_view text, bool in_class, int* code)
{
    if (text.starts_with('x'))
    {
        size_t digits = read_digits(text.substr(1), 16, 2, code);
        return digits > 0 ? digits + 1 : 0;
    }
    // Outside a class, "\1" and "\12" are back references.
    size_t digits = read_digits(text, 8, 3, code);
    return in_class || digits == 3 || text.starts_with('0') ? digits : 0;
}

// For the next search of this thread. They depend on the text alone: what a line looks like must not change with what
// was searched before.
OnigMatchParam* limits_for(size_t length)
{
    thread_local std::unique_ptr<OnigMatchParam, decltype(&onig_free_match_param)> limits(onig_new_match_param(),
                                                                                          onig_free_match_param);
    onig_set_retry_limit_in_search_of_match_param(limits.get(),
                                                  retries_per_character * std::clamp(length, short_line, usual_line) +
                                                      retries_per_further_character * length);
    return limits.get();
}

bool has_matched(RE& re, int result)
{
    if (result >= ONIG_MISMATCH)
        return result != ONIG_MISMATCH;
    re.ran_away = true;
    OnigErrorInfo info = {};
    throw regex_error(error_text(result, &info));
}
// Answers the library's code.
int compile(std::wstring_view text, OnigOptionType options, OnigRegex* compiled, OnigErrorInfo* info)
{
    lock_guard guard(compile_mutex);
    static OnigEncoding encoding = ONIG_ENCODING_UTF32_LE;
    [[maybe_unused]] static int initialised = onig_initialize(&encoding, 1);
    return onig_new(compiled, bytes(text.data()), bytes(text.data() + text.size()), options, encoding, ONIG_SYNTAX_RUBY,
                    info);
}

// False also for a text that is no class.
bool class_refuses_null(std::wstring_view text)
{
    OnigRegex compiled;
    OnigErrorInfo info = {};
    if (compile(text, ONIG_OPTION_NONE, &compiled, &info) != ONIG_NORMAL)
        return false;
    const wchar_t null[] = { 0 };
    wcmatch match;
    return !regex_search(null, null + 1, null, null + 1, match, wregex(new RE(compiled)));
}

// Where a class inside another is the negation of something that holds U+0000, the library's complement takes in
// every character. So U+0000 is taken out before the negation, and again after it.
std::wstring rewrite_inner_negations(std::wstring_view pattern)
{
    constexpr std::wstring_view but_null = L"&&\\x{1}-\\x{7FFFFFFF}]";
    std::wstring result;
    std::vector<size_t> open; // where the classes begin in the result
    for (size_t i = 0; i < pattern.size(); ++i)
    {
        result += pattern[i];
        if (pattern[i] == '\\' && i + 1 < pattern.size())
            result += pattern[++i];
        else if (pattern[i] == '[')
            open.push_back(result.size() - 1);
        else if (pattern[i] == ']' && !open.empty())
        {
            const size_t begin = open.back();
            const std::wstring_view item = std::wstring_view(result).substr(begin);
            if (item == L"[]" || item == L"[^]") // a member when it comes first
                continue;
            open.pop_back();
            if (!open.empty() && item.starts_with(L"[^") && class_refuses_null(item))
                result.replace(result.size() - 1, 1, but_null).append(but_null).insert(begin, L"[");
        }
    }
    return result;
}

} // namespace

std::wstring rewrite_byte_escapes(zevur::usubstring pattern)
{
    std::wstring result;
    int class_depth = 0;
    for (size_t i = 0; i < pattern.size(); ++i)
    {
        result += pattern[i];
        if (pattern[i] == '[')
            ++class_depth;
        else if (pattern[i] == ']' && class_depth > 0)
            --class_depth;
        else if (pattern[i] == '\n') // a "[" that is still open stood in a comment
            class_depth = 0;
        if (pattern[i] != '\\' || i + 1 == pattern.size())
            continue;

        int code;
        if (size_t length = read_byte_escape(pattern.view().substr(i + 1), class_depth > 0, &code))
        {
            wchar_t escape[16];
            std::swprintf(escape, std::size(escape), L"x{%X}", code);
            result += escape;
            i += length;
        }
        else
            result += pattern[++i];
    }
    return result;
}

RE::~RE()
{
    onig_free(compiled);
}

wregex::wregex(const zevur::usubstring& pattern, unsigned int flags)
{
    std::wstring text = rewrite_inner_negations(rewrite_byte_escapes(pattern));
    OnigOptionType options = ONIG_OPTION_CAPTURE_GROUP;
    if (flags & ignore_empty_matches)
        options |= ONIG_OPTION_FIND_NOT_EMPTY;

    OnigRegex compiled;
    OnigErrorInfo info = {};
    int code = compile(text, options, &compiled, &info);
    if (code != ONIG_NORMAL)
        throw regex_error(error_text(code, &info) + " in regex " +
                          convert_wstring_to_utf8_replacing(pattern.data(), pattern.size()));
    re = make_sp<RE>(compiled);
}

int wregex::mark_count() const
{
    return 1 + (re ? onig_number_of_captures(re->compiled) : 0);
}

wcmatch::wcmatch() : region(onig_region_new()) {}

wcmatch::~wcmatch()
{
    onig_region_free(region, 1);
}

bool wcmatch::matched(int group) const
{
    return group < region->num_regs && region->beg[group] != ONIG_REGION_NOTPOS;
}

const wchar_t* wcmatch::begin(int group) const
{
    return subject + (matched(group) ? region->beg[group] / sizeof(wchar_t) : 0);
}

const wchar_t* wcmatch::end(int group) const
{
    return subject + (matched(group) ? region->end[group] / sizeof(wchar_t) : 0);
}

bool regex_search(const wchar_t* start, const wchar_t* limit, const wchar_t* subject_begin, const wchar_t* subject_end,
                  wcmatch& match, const wregex& regex)
{
    match.subject = subject_begin;
    RE* re = regex.get();
    if (!re)
        throw regex_error("no regex");

    OnigOptionType options = ONIG_OPTION_NONE;
    if (start != subject_begin)
        options |= ONIG_OPTION_NOTBOL;
    if (limit != subject_end)
        options |= ONIG_OPTION_NOTEOL;

    return has_matched(*re, onig_search_with_param(re->compiled, bytes(subject_begin), bytes(subject_end), bytes(start),
                                                   bytes(limit), match.region, options, limits_for(limit - start)));
}

bool matches_at_start(zevur::usubstring subject, const wregex& regex)
{
    RE* re = regex.get();
    if (!re)
        throw regex_error("no regex");
    if (subject.empty())
        subject = L""; // the library takes no null pointer
    return has_matched(*re, onig_match_with_param(re->compiled, bytes(subject.begin()), bytes(subject.end()),
                                                  bytes(subject.begin()), nullptr, ONIG_OPTION_NONE,
                                                  limits_for(subject.size())));
}
} // namespace oniguruma
