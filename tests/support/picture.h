#pragma once

#include "px/pixel_target.h"
#include "tests/support/main_loop.h"

#include <map>
#include <vector>

// Pixels to draw on without a window. Its size is in points; all answers are in device pixels, as 0xRRGGBB.
class picture
{
public:
    picture(int width, int height, double scale = 1, color background = { 0, 0, 0, 255 });
    picture(const picture&) = delete;
    ~picture();

    uint32_t at(int x, int y) const { return buffer.pixels[y * buffer.stride + x] & 0xFFFFFF; }

    // The smallest rectangle around all that is not background, or that differs from another picture of this size.
    // It is (0,0 0,0) when there is nothing.
    recti ink() const;
    recti difference(const picture& other) const;

    // A row a string: "." for the background, and the letter of the legend or "?" for all else.
    std::vector<std::string> rows(const std::map<uint32_t, char>& legend = { { 0xFFFFFF, '#' } }) const;

    // Writes NAME.png into the folder that CORVANE_TEST_PICTURES names, if it does.
    void keep(const std::string& name) const;

    px_render_context* context;

private:
    template <class Predicate>
    recti bounds_of(Predicate counts) const;

    unsigned texture;
    uint32_t background;
    px_pixel_buffer buffer;
};
