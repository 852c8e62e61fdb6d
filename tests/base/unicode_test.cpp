#include "base/convert_utf.h"
#include "base/unicode.h"
#include "tests/support/random_input.h"

#include <gtest/gtest.h>
#include <iconv.h>
#include <optional>

namespace
{

template <class Target>
struct conversion
{
    ConversionResult result;
    size_t consumed;
    std::basic_string<Target> text;
};

// The vectors are exactly as long as their contents, so the sanitizer sees every step outside.
template <class Source, class Target, class Text>
conversion<Target> run(ConversionResult (*convert)(const Source**, const Source*, Target**, Target*, ConversionFlags),
                       const Text& text, size_t room, ConversionFlags flags = strictConversion)
{
    const std::vector<Source> from(text.begin(), text.end());
    std::vector<Target> to(room);
    const Source* source = from.data();
    Target* target = to.data();
    const ConversionResult result = convert(&source, source + from.size(), &target, target + room, flags);
    return { result, size_t(source - from.data()), { to.begin(), to.begin() + (target - to.data()) } };
}

std::optional<std::wstring> decode_with_iconv(std::string bytes)
{
    static const iconv_t decoder = iconv_open("UTF-32LE", "UTF-8");
    std::wstring text(bytes.size(), L'\0');
    char* in = bytes.data();
    char* out = reinterpret_cast<char*>(text.data());
    size_t in_left = bytes.size(), out_left = text.size() * sizeof(wchar_t);
    if (iconv(decoder, &in, &in_left, &out, &out_left) == size_t(-1))
        return {};
    return text.substr(0, text.size() - out_left / sizeof(wchar_t));
}

} // namespace

TEST(Unicode, DecodingStopsAtWhatIsWrong)
{
    const struct
    {
        std::string bytes;
        size_t room;
        ConversionResult result;
        size_t consumed;
        std::wstring text;
    } cases[] = {
        { "a\xC3\xA9\xF0\x9F\x98\x80", 3, conversionOK, 7, L"aé😀" },
        { "a\xC3\xA9", 1, targetExhausted, 1, L"a" },
        { "a\xC3", 9, sourceExhausted, 1, L"a" },
        { "a\xE2\x82", 9, sourceExhausted, 1, L"a" },
        { "a\xE2(", 9, sourceIllegal, 1, L"a" },
        { "a\x80", 9, sourceIllegal, 1, L"a" },
        { "\xC0\x80", 9, sourceIllegal, 0, L"" },         // overlong
        { "\xED\xA0\x80", 9, sourceIllegal, 0, L"" },     // a surrogate
        { "\xF4\x90\x80\x80", 9, sourceIllegal, 0, L"" }, // above U+10FFFF
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(testing::PrintToString(c.bytes));
        const auto got = run(ConvertUTF8toUTF32, c.bytes, c.room);
        EXPECT_EQ(got.result, c.result);
        EXPECT_EQ(got.consumed, c.consumed);
        EXPECT_EQ(got.text, c.text);
    }
}

TEST(Unicode, HalfAPairIsRefusedOrReplaced)
{
    EXPECT_EQ(run(ConvertUTF32toUTF16, std::wstring(L"😀"), 2).text, u"\xD83D\xDE00");
    EXPECT_EQ(run(ConvertUTF32toUTF16, std::wstring(L"😀"), 1).result, targetExhausted);
    EXPECT_EQ(run(ConvertUTF16toUTF32, std::u16string(u"a\xD83D"), 9).result, sourceExhausted);

    for (std::u16string text : { u"a\xD83Dz", u"a\xDE00z" })
    {
        const auto strict = run(ConvertUTF16toUTF32, text, 9);
        EXPECT_EQ(strict.result, sourceIllegal);
        EXPECT_EQ(strict.consumed, 1u);
        EXPECT_EQ(run(ConvertUTF16toUTF32, text, 9, lenientConversion).text, L"a\xFFFDz");
    }
}

TEST(Unicode, OneBadCodePointCostsAKeyButNotADocument)
{
    for (wchar_t bad : { 0xD800, 0x110000, -1 })
    {
        const std::wstring text = std::wstring(5000, L'a') + bad + std::wstring(5000, L'z');
        string_buffer buffer("old");
        EXPECT_EQ(convert_wstring_to_utf8(text.data(), text.size()), "");
        EXPECT_EQ(convert_wstring_to_utf8(text.data(), text.size(), &buffer), "");
        EXPECT_EQ(convert_wstring_to_utf8_replacing(text.data(), text.size()),
                  std::string(5000, 'a') + "\uFFFD" + std::string(5000, 'z'));
    }

    wchar_t small[2] = { L'x', L'x' };
    EXPECT_EQ(convert_utf8_to_wstring("abc", 3, small, 2), 0u);
    EXPECT_EQ(small[0], L'\0');
}

TEST(Unicode, BadBytesAreReplacedOneByOne)
{
    EXPECT_EQ(replace_invalid_utf8("\377grüß \xE2\x82 \xED\xA0\x80😀\xC3"),
              "\uFFFDgrüß \uFFFD\uFFFD \uFFFD\uFFFD\uFFFD😀\uFFFD");
}

TEST(Unicode, EncodesOneCodePoint)
{
    const std::tuple<int, const char*, bool> cases[] = {
        { 0x20AC, "€", true }, { 0x1F600, "😀", true }, { 0xD800, "", false }, { 0x110000, "\uFFFD", false }
    };
    for (auto [code_point, expected, valid] : cases)
    {
        char bytes[5] = "xxxx";
        EXPECT_EQ(convert_codepoint_to_utf8(code_point, bytes), valid);
        EXPECT_STREQ(bytes, expected);
    }
}

TEST(Unicode, RandomTextsAgreeWithIconv)
{
    const std::string pieces[] = { "a",         "a run of plain letters",
                                   "\x7F",      "\u0080",
                                   "\u07FF",    "\u0800",
                                   "\uD7FF",    "\uE000",
                                   "\uFFFF",    "\U00010000",
                                   "\U0010FFFF" };
    for (random_input random; random.has_time();)
    {
        std::string bytes;
        for (size_t n = random.below(60); n > 0; --n)
            bytes += pieces[random.below(std::size(pieces) - (random.one_in(8) ? 0 : 2))]; // long ones are rare
        if (random.one_in(2))
            bytes = random.damage(bytes);
        SCOPED_TRACE(testing::PrintToString(bytes));

        const auto expected = decode_with_iconv(bytes);
        const std::wstring wide = convert_utf8_to_wstring(bytes.data(), bytes.size());
        ASSERT_EQ(wide, expected.value_or(L""));

        std::wstring stepped;
        for (const char *p = bytes.data(), *end = p + bytes.size(); p != end;)
            stepped += wchar_t(next_code_point(&p, end));
        ASSERT_EQ(std::ranges::none_of(stepped, is_surrogate), expected.has_value());

        const auto cramped = run(ConvertUTF8toUTF32, bytes, random.below(bytes.size() + 1));
        ASSERT_EQ(cramped.text, decode_with_iconv(bytes.substr(0, cramped.consumed)));
        if (!expected)
            continue;

        ASSERT_EQ(stepped, wide);
        ASSERT_EQ(convert_wstring_to_utf8(wide.data(), wide.size()), bytes);
        const std::u16string halves = run(ConvertUTF8toUTF16, bytes, bytes.size()).text;
        ASSERT_EQ(run(ConvertUTF32toUTF16, wide, halves.size()).text, halves);
        ASSERT_EQ(run(ConvertUTF16toUTF32, halves, wide.size()).text, wide);
        const auto again = run(ConvertUTF16toUTF8, halves, bytes.size()).text;
        ASSERT_EQ(std::string(again.begin(), again.end()), bytes);
    }
}
