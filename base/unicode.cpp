#include "base/unicode.h"

#include "base/convert_utf.h"

#include <array>
#include <bit>
#include <cstring>

namespace
{

constexpr size_t max_sequence_length = 4;
constexpr char32_t invalid_byte_base = 0xDC00;

// Encodes through a small buffer, so that no room for the worst case is ever allocated. False for an illegal text.
template <class Text>
bool append_as_utf8(const wchar_t* text, size_t n, ConversionFlags flags, Text* out)
{
    UTF8 chunk[4096];
    bool legal = true;
    for (const wchar_t* end = text + n; text != end && (legal || flags == lenientConversion);)
    {
        UTF8* written = chunk;
        const wchar_t* chunk_end = text + std::min(size_t(end - text), sizeof chunk / max_sequence_length);
        legal = ConvertUTF32toUTF8(&text, chunk_end, &written, std::end(chunk), flags) == conversionOK;
        out->append(reinterpret_cast<const char*>(chunk), size_t(written - chunk));
    }
    return legal;
}

// The states of the automaton that accepts one UTF-8 sequence. Four lead bytes narrow the range of the byte after them.
enum utf8_state : uint8_t
{
    accepted,
    rejected,
    one_more,
    two_more,
    three_more,
    after_e0,
    after_ed,
    after_f0,
    after_f4,
    state_count,
};

// The next state, by state and byte. A sequence starts in "accepted".
constexpr auto utf8d = [] {
    const struct
    {
        utf8_state from;
        int first, last;
        utf8_state to;
    } transitions[] = {
        { accepted, 0x00, 0x7F, accepted },   { accepted, 0xC2, 0xDF, one_more },   { accepted, 0xE1, 0xEF, two_more },
        { accepted, 0xE0, 0xE0, after_e0 },   { accepted, 0xED, 0xED, after_ed },   { accepted, 0xF0, 0xF0, after_f0 },
        { accepted, 0xF1, 0xF3, three_more }, { accepted, 0xF4, 0xF4, after_f4 },   { one_more, 0x80, 0xBF, accepted },
        { two_more, 0x80, 0xBF, one_more },   { three_more, 0x80, 0xBF, two_more }, { after_e0, 0xA0, 0xBF, one_more },
        { after_ed, 0x80, 0x9F, one_more },   { after_f0, 0x90, 0xBF, two_more },   { after_f4, 0x80, 0x8F, two_more },
    };
    std::array<std::array<utf8_state, 256>, state_count> table{};
    for (auto& row : table)
        row.fill(rejected);
    for (auto [from, first, last, to] : transitions)
        for (int byte = first; byte <= last; ++byte)
            table[from][byte] = to;
    return table;
}();

// Most of a long text is passed so.
bool begins_with_eight_ascii(const char* text, const char* end)
{
    uint64_t bytes = 0;
    if (end - text < ptrdiff_t(sizeof bytes))
        return false;
    std::memcpy(&bytes, text, sizeof bytes);
    return (bytes & 0x8080808080808080) == 0;
}

// The first byte from there on that begins no valid sequence, or the end.
const char* find_invalid_utf8(const char* cursor, const char* end)
{
    while (cursor != end)
    {
        if (begins_with_eight_ascii(cursor, end))
        {
            cursor += 8;
            continue;
        }
        const char* const start = cursor;
        if (is_surrogate(next_code_point(&cursor, end)))
            return start;
    }
    return end;
}

} // namespace

std::wstring convert_utf8_to_wstring(const char* text, size_t n)
{
    std::wstring wide(n, L'\0');
    wide.resize(convert_utf8_to_wstring(text, n, wide.data(), n));
    return wide;
}

size_t convert_utf8_to_wstring(const char* text, size_t n, wchar_t* out, size_t capacity)
{
    const auto* source = reinterpret_cast<const UTF8*>(text);
    wchar_t* written = out;
    if (ConvertUTF8toUTF32(&source, source + n, &written, out + capacity, strictConversion) == conversionOK)
        return size_t(written - out);
    if (capacity > 0)
        out[0] = L'\0';
    return 0;
}

std::string convert_wstring_to_utf8(const wchar_t* text, size_t n)
{
    std::string bytes;
    bytes.reserve(n);
    if (!append_as_utf8(text, n, strictConversion, &bytes))
        return {};
    return bytes;
}

const_substring convert_wstring_to_utf8(const wchar_t* text, size_t n, string_buffer* out)
{
    out->clear();
    if (!append_as_utf8(text, n, strictConversion, out))
        out->clear();
    return out->view();
}

std::string convert_wstring_to_utf8_replacing(const wchar_t* text, size_t n)
{
    std::string bytes;
    bytes.reserve(n);
    append_as_utf8(text, n, lenientConversion, &bytes);
    return bytes;
}

void append_wstring_to_utf8_replacing(const wchar_t* text, size_t n, string_buffer* out)
{
    append_as_utf8(text, n, lenientConversion, out);
}

std::string replace_invalid_utf8(const_substring text)
{
    std::string valid;
    for (const char* cursor = text.begin();;)
    {
        const char* const invalid = find_invalid_utf8(cursor, text.end());
        valid.append(cursor, invalid);
        if (invalid == text.end())
            return valid;
        valid += "\uFFFD";
        cursor = invalid + 1;
    }
}

bool is_valid_utf8(const_substring text)
{
    return find_invalid_utf8(text.begin(), text.end()) == text.end();
}

bool convert_codepoint_to_utf8(int code_point, char* out)
{
    const UTF32 unit = code_point;
    const UTF32* source = &unit;
    auto* target = reinterpret_cast<UTF8*>(out);
    const auto result =
        ConvertUTF32toUTF8(&source, source + 1, &target, target + max_sequence_length, strictConversion);
    *target = '\0';
    return result == conversionOK;
}

char32_t next_multibyte_code_point(const char** cursor, const char* end)
{
    const auto lead = UTF8(*(*cursor)++);
    utf8_state state = utf8d[accepted][lead];
    char32_t c = lead & (0x7F >> std::countl_one(lead));
    for (const char* next = *cursor; state != rejected && next != end;)
    {
        const auto byte = UTF8(*next++);
        state = utf8d[state][byte];
        c = c << 6 | (byte & 0x3F);
        if (state == accepted)
        {
            *cursor = next;
            return c;
        }
    }
    return invalid_byte_base + lead;
}
