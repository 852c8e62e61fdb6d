// Decoding and encoding 100 MB, beside iconv doing the same. Both go through buffers of the size that files are read
// in.
#include "bench/support/sample_text.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/encoding/decoder.h"
#include "zuradev/ui/text/encoding/encoder.h"

#include <benchmark/benchmark.h>
#include <cerrno>
#include <iconv.h>

namespace
{

constexpr size_t fileSize = 100'000'000;
constexpr size_t sampleSize = 4'000'000;
constexpr size_t pieceSize = DecodeBuffer::capacity;

struct Format
{
    FileEncoding encoding;
    const char* charset;
    std::string (*sample)(size_t);
};

// Latin letters turned into Cyrillic ones, so that most bytes lie in the upper half of the code page.
std::string sampleCyrillic(size_t bytes)
{
    std::wstring text = fromUtf8(sample_english(bytes));
    for (wchar_t& c : text)
        c = c >= 'a' && c <= 'z' ? c - 'a' + L'а' : c < 0x80 ? c : ' ';
    return toUtf8(text);
}

constexpr Format utf8English = { FileEncoding::Utf8, "UTF-8", sample_english };
constexpr Format utf8Mixed = { FileEncoding::Utf8, "UTF-8", sample_mixed_scripts };
constexpr Format utf16English = { FileEncoding::Utf16LE, "UTF-16LE", sample_english };
constexpr Format utf16Mixed = { FileEncoding::Utf16BE, "UTF-16BE", sample_mixed_scripts };
constexpr Format windows1251 = { FileEncoding::Windows1251, "CP1251", sampleCyrillic };

// The same document as bytes and as text.
struct Input
{
    explicit Input(const Format& format)
    {
        std::wstring sample = fromUtf8(format.sample(sampleSize));
        EncodeBuffer buffer(format.encoding, [&](auto bytes) { file.append(bytes.begin(), bytes.end()); });
        for (; file.size() < fileSize; text += sample)
            buffer.write(sample);
        (void)buffer.finish();
    }

    std::string_view textBytes() const { return { reinterpret_cast<const char*>(text.data()), 4 * text.size() }; }

    std::string file;
    std::wstring text;
};

// Each conversion answers how many bytes it made.
size_t decodeOurs(const Format& format, const Input& input)
{
    DecodeBuffer buffer(format.encoding, FileEncoding::Undefined);
    size_t made = 0;
    for (std::string_view rest = input.file; !rest.empty(); made += buffer.output().size_bytes())
    {
        size_t count = rest.copy(reinterpret_cast<char*>(buffer.space().data()), buffer.space().size());
        rest.remove_prefix(count);
        (void)buffer.decode(count, rest.empty());
    }
    return made;
}

size_t encodeOurs(const Format& format, const Input& input)
{
    size_t made = 0;
    EncodeBuffer buffer(format.encoding, [&](auto bytes) { made += bytes.size(); });
    buffer.write(input.text);
    return buffer.finish() ? made : 0;
}

size_t runIconv(const char* from, const char* to, std::string_view source, size_t outputSize)
{
    iconv_t converter = iconv_open(to, from);
    std::string output(outputSize, 0);
    char* in = const_cast<char*>(source.data());
    size_t unread = source.size();
    size_t made = 0;
    for (bool more = true; more;)
    {
        char* out = output.data();
        size_t room = output.size();
        more = iconv(converter, &in, &unread, &out, &room) == size_t(-1) && errno == E2BIG;
        made += output.size() - room;
    }
    iconv_close(converter);
    return made;
}

// WCHAR_T is the form that iconv itself works in, and so its fastest.
size_t decodeIconv(const Format& format, const Input& input)
{
    return runIconv(format.charset, "WCHAR_T", input.file, pieceSize * sizeof(wchar_t));
}

size_t encodeIconv(const Format& format, const Input& input)
{
    return runIconv("WCHAR_T", format.charset, input.textBytes(), pieceSize);
}

// The four conversions take turns, so that a busy machine slows them alike. Rates are of the file's bytes.
void convert(benchmark::State& state, const Format& format)
{
    Input input(format);
    struct
    {
        const char* name;
        size_t (*run)(const Format&, const Input&);
        size_t expected;
        clock_t time = 0;
    } conversions[] = {
        { "decode", decodeOurs, input.textBytes().size() },
        { "decode_iconv", decodeIconv, input.textBytes().size() },
        { "encode", encodeOurs, input.file.size() },
        { "encode_iconv", encodeIconv, input.file.size() },
    };

    for (auto _ : state)
    {
        for (auto& conversion : conversions)
        {
            clock_t start = clock();
            if (conversion.run(format, input) != conversion.expected)
                state.SkipWithError("a conversion made the wrong number of bytes");
            conversion.time += clock() - start;
        }
    }

    double megabytes = double(input.file.size()) * double(state.iterations()) / 1e6;
    for (auto& conversion : conversions)
        state.counters[conversion.name + std::string("_MB/s")] = megabytes * CLOCKS_PER_SEC / double(conversion.time);
}

void threeRounds(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Iterations(3)->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK_CAPTURE(convert, utf8_english, utf8English)->Apply(threeRounds);
BENCHMARK_CAPTURE(convert, utf8_mixed, utf8Mixed)->Apply(threeRounds);
BENCHMARK_CAPTURE(convert, utf16le_english, utf16English)->Apply(threeRounds);
BENCHMARK_CAPTURE(convert, utf16be_mixed, utf16Mixed)->Apply(threeRounds);
BENCHMARK_CAPTURE(convert, windows_1251, windows1251)->Apply(threeRounds);
