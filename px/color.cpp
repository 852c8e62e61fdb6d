#include "px/color.h"

#include <algorithm>
#include <cmath>
#include <ostream>

namespace
{
// In sixths of the circle, for a colour that is no grey.
float hue_of(fcolor c, float spread)
{
    if (c.r > c.g && c.r > c.b)
        return (c.g - c.b) / spread + (c.b > c.g ? 6 : 0);
    if (c.g > c.b)
        return (c.b - c.r) / spread + 2;
    return (c.r - c.g) / spread + 4;
}
} // namespace

fcolor lerp(float t, fcolor a, fcolor b)
{
    const auto mix = [t](float x, float y) { return x * t + y * (1 - t); };
    return { mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), mix(a.a, b.a) };
}

fcolor rgb_to_hsv(fcolor c)
{
    const float value = std::max({ c.r, c.g, c.b });
    const float spread = value - std::min({ c.r, c.g, c.b });
    return { spread == 0 ? 0 : hue_of(c, spread) / 6, value == 0 ? 0 : spread / value, value, 1 };
}

fcolor hsv_to_rgb(fcolor c)
{
    const float hue = c.r * 6, saturation = c.g, value = c.b;
    const float fraction = hue - std::floor(hue);
    const float least = (1 - saturation) * value;
    const float falling = (1 - fraction * saturation) * value;
    const float rising = (1 - (1 - fraction) * saturation) * value;

    switch (int(std::floor(hue)) % 6)
    {
    case 0: return { value, rising, least, 1 };
    case 1: return { falling, value, least, 1 };
    case 2: return { least, value, rising, 1 };
    case 3: return { least, falling, value, 1 };
    case 4: return { rising, least, value, 1 };
    case 5: return { value, least, falling, 1 };
    default: return { 0, 0, 0, 1 };
    }
}

fcolor darken(fcolor c, float factor)
{
    fcolor hsv = rgb_to_hsv(c);
    hsv.b *= factor;
    return hsv_to_rgb(hsv);
}

std::ostream& operator<<(std::ostream& out, color c)
{
    return out << '(' << +c.r << ' ' << +c.g << ' ' << +c.b << ' ' << +c.a << ')';
}

std::ostream& operator<<(std::ostream& out, fcolor c)
{
    return out << '(' << c.r << ' ' << c.g << ' ' << c.b << ' ' << c.a << ')';
}
