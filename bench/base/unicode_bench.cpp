// Every figure counts bytes of UTF-8, and every conversion writes into memory that is already there.

#include "base/convert_utf.h"
#include "base/unicode.h"
#include "bench/support/iconv_converter.h"
#include "bench/support/sample_text.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr size_t text_size = 8'000'000;

struct both_forms
{
    std::string narrow;
    std::wstring wide = convert_utf8_to_wstring(narrow.data(), narrow.size());
};

bool decode(both_forms& text)
{
    return convert_utf8_to_wstring(text.narrow.data(), text.narrow.size(), text.wide.data(), text.wide.size()) != 0;
}

bool encode(both_forms& text)
{
    const UTF32* source = text.wide.data();
    auto* target = reinterpret_cast<UTF8*>(text.narrow.data());
    return ConvertUTF32toUTF8(&source, source + text.wide.size(), &target, target + text.narrow.size(),
                              strictConversion) == conversionOK;
}

bool decode_with_iconv(both_forms& text)
{
    return iconv_converter("WCHAR_T", "UTF-8").convert(text.narrow, text.wide);
}

bool encode_with_iconv(both_forms& text)
{
    return iconv_converter("UTF-8", "WCHAR_T").convert(text.wide, text.narrow);
}

template <auto Convert, auto Sample>
void utf8(benchmark::State& state)
{
    both_forms text{ Sample(text_size) };
    for (auto _ : state)
        if (!Convert(text))
            state.SkipWithError("the conversion failed");
    state.SetBytesProcessed(state.iterations() * int64_t(text.narrow.size()));
}

} // namespace

BENCHMARK(utf8<decode, sample_english>);
BENCHMARK(utf8<decode_with_iconv, sample_english>);
BENCHMARK(utf8<encode, sample_english>);
BENCHMARK(utf8<encode_with_iconv, sample_english>);
BENCHMARK(utf8<decode, sample_mixed_scripts>);
BENCHMARK(utf8<decode_with_iconv, sample_mixed_scripts>);
BENCHMARK(utf8<encode, sample_mixed_scripts>);
BENCHMARK(utf8<encode_with_iconv, sample_mixed_scripts>);
