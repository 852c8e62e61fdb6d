// Converts between the bytes of a picture and linear light, in which text is blended.
#pragma once

#include "px/color.h"

#include <array>

struct gamma_ramp
{
    const uint8_t* to_linear;
    const uint8_t* from_linear;

    color linearise(color c) const { return { to_linear[c.r], to_linear[c.g], to_linear[c.b], c.a }; }
};

using gamma_table = std::array<uint8_t, 256>;

// Entry v is (v / 255) to that power, as a byte.
gamma_table make_gamma_table(double exponent);

extern gamma_table convert_to_linear_gamma;
extern gamma_table convert_from_linear_gamma;

// The two tables above, which the first call fills through calc_gamma.
gamma_ramp init_gamma_tables();

// Fills both tables for the exponent with which a texture font looks most like the platform's own text.
void calc_gamma();

// Blends a linearised colour into the target, each channel by the coverage in that channel of the source. The target
// keeps its alpha. Strides count pixels.
void alpha3_bitblit(uint32_t* target, int target_stride, int target_x, int target_y, const uint32_t* source,
                    int source_stride, int source_x, int source_y, int width, int height, color ink, gamma_ramp gamma);
