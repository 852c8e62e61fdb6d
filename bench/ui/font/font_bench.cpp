// Glyphs a second from the texture fonts, beside the platform's own text.

#include "tests/support/picture.h"
#include "ui/font/font_descriptor.h"
#include "ui/font/mini_texture_font.h"
#include "ui/font/texture_font.h"

#include <benchmark/benchmark.h>

namespace
{

// Two lines in turn, since the platform remembers how it shaped the last one. A space would cost nothing.
const std::string lines[] = { "const_std::filesystem::path_next=read_symlink(path,no_link);",
                              "return_fstat(file.get(),&status)==0&&S_ISREG(status.st_mode);" };

struct stage : font_descriptor
{
    explicit stage(benchmark::State& state) : target(600, 20, double(state.range(0)))
    {
        set_face("Monospace");
        set_size(13);
    }

    template <class Draw>
    static void run(benchmark::State& state, Draw draw)
    {
        for (auto _ : state)
            for (const std::string& line : lines)
                draw(line);
        state.SetItemsProcessed(state.iterations() * int64_t(lines[0].size() + lines[1].size()));
    }

    const picture target;
};

void texture_glyphs(benchmark::State& state)
{
    stage s(state);
    texture_font font(s.px_font());
    s.run(state, [&](const std::string& line) { font.draw_string(s.target.context, 0, 0, opaque_white, line, false); });
}
BENCHMARK(texture_glyphs)->ArgName("scale")->Arg(1)->Arg(2);

void mini_glyphs(benchmark::State& state)
{
    stage s(state);
    mini_texture_font font(s.px_font());
    s.run(state, [&](const std::string& line) { font.draw_string(s.target.context, 0, 0, opaque_white, line); });
}
BENCHMARK(mini_glyphs)->ArgName("scale")->Arg(1)->Arg(2);

void platform_glyphs(benchmark::State& state)
{
    stage s(state);
    s.run(state,
          [&](const std::string& line) { s.target.context->draw_text(s.px_font(), {}, opaque_white, line.c_str()); });
}
BENCHMARK(platform_glyphs)->ArgName("scale")->Arg(1)->Arg(2);

// What the first frame pays, for each glyph that it has not seen.
void first_use(benchmark::State& state)
{
    stage s(state);
    for (auto _ : state)
    {
        texture_font font(s.px_font());
        for (char32_t c = '!'; c <= '~'; c++)
            font.draw_glyph(s.target.context, 0, 0, opaque_white, c);
    }
    state.SetItemsProcessed(state.iterations() * ('~' - '!' + 1));
}
BENCHMARK(first_use)->ArgName("scale")->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace
