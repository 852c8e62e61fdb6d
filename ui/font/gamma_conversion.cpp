#include "ui/font/gamma_conversion.h"

#include "base/log.h"
#include "ui/font/system_fonts.h"
#include "ui/font/texture_font.h"

#include <limits>

gamma_table convert_to_linear_gamma;
gamma_table convert_from_linear_gamma;

namespace
{

constexpr int exponents_tried = 15;
constexpr double exponent_step = 0.1;
constexpr const char* test_letter = "J";
constexpr color black = { 0, 0, 0, 255 };

constexpr uint32_t alpha_mask = 0xFF000000;
constexpr uint32_t no_coverage = alpha_mask;

void fill_gamma_tables(double exponent)
{
    convert_to_linear_gamma = make_gamma_table(exponent);
    convert_from_linear_gamma = make_gamma_table(1 / exponent);
}

// A small picture on which one way of drawing text is tried.
class test_card
{
public:
    static constexpr int size = 32;

    test_card() = default;
    test_card(const test_card&) = delete;

    ~test_card()
    {
        px_destroy_render_context(context);
        px_release_texture(texture);
    }

    px_render_context* blank()
    {
        context->draw_rect({ 0, 0, size, size }, opaque_white);
        return context;
    }

    int64_t squared_difference(const test_card& other) const
    {
        px_pixel_buffer a, b;
        context->get_buffer(&a);
        other.context->get_buffer(&b);

        int64_t sum = 0;
        for (int y = 0; y < size; y++)
            for (int x = 0; x < size; x++)
                for (const int shift : { 0, 8, 16 })
                {
                    const int difference =
                        uint8_t(a.pixels[y * a.stride + x] >> shift) - uint8_t(b.pixels[y * b.stride + x] >> shift);
                    sum += difference * difference;
                }
        return sum;
    }

private:
    const unsigned texture = px_create_texture(size, size, false);
    px_render_context* const context = px_render_to_texture(texture, 1);
};

template <int Shift>
uint32_t blend_channel(uint32_t below, uint32_t coverage, int ink, gamma_ramp gamma)
{
    const int linear = gamma.to_linear[uint8_t(below >> Shift)];
    // Multiplying by 257 and shifting by 16 divides by 255.
    const int change = (uint8_t(coverage >> Shift) * (ink - linear) * 257 + 257) >> 16;
    return uint32_t(gamma.from_linear[linear + change]) << Shift;
}

} // namespace

gamma_table make_gamma_table(double exponent)
{
    gamma_table table;
    for (size_t v = 0; v < table.size(); v++)
        table[v] = uint8_t(std::min(255.0, std::pow(double(float(v) / 255), exponent) * 255 + 0.5));
    return table;
}

gamma_ramp init_gamma_tables()
{
    // Set first: the calibration makes texture fonts, which come here again.
    static bool done = false;
    if (!std::exchange(done, true))
        calc_gamma();
    return { convert_to_linear_gamma.data(), convert_from_linear_gamma.data() };
}

void calc_gamma()
{
    px_font_t* font = get_system_font(0);
    test_card reference, trial;
    reference.blank()->draw_text(font, { 0, 0 }, black, test_letter);

    double best_exponent = 1;
    int64_t best_error = std::numeric_limits<int64_t>::max();
    for (int i = 0; i < exponents_tried; i++)
    {
        const double exponent = 1 + exponent_step * i;
        fill_gamma_tables(exponent);
        texture_font(font).draw_string(trial.blank(), 0, 0, black, test_letter, false);
        if (const int64_t error = trial.squared_difference(reference); error < best_error)
        {
            best_error = error;
            best_exponent = exponent;
        }
    }
    px_destroy_font(font);

    log_helper() << "using gamma: " << best_exponent << " (err: " << std::sqrt(double(best_error)) << ")";
    fill_gamma_tables(best_exponent);
}

void alpha3_bitblit(uint32_t* target, int target_stride, int target_x, int target_y, const uint32_t* source,
                    int source_stride, int source_x, int source_y, int width, int height, color ink, gamma_ramp gamma)
{
    for (ptrdiff_t row = 0; row < height; row++)
    {
        uint32_t* to = target + (target_y + row) * target_stride + target_x;
        const uint32_t* from = source + (source_y + row) * source_stride + source_x;
        for (int x = 0; x < width; x++)
        {
            const uint32_t coverage = from[x];
            if (coverage == no_coverage)
                continue;
            const uint32_t below = to[x];
            to[x] = (below & alpha_mask) | blend_channel<16>(below, coverage, ink.r, gamma) |
                    blend_channel<8>(below, coverage, ink.g, gamma) | blend_channel<0>(below, coverage, ink.b, gamma);
        }
    }
}
