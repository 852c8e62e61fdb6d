#include "px/detail/load_image.h"

#include "tests/px/png_sample.h"
#include "tests/support/log_capture.h"
#include "tests/support/random_input.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <zlib.h>

namespace
{
bool decode(const std::string& file, image_buffer* out)
{
    return decode_image(file.data(), file.size(), out);
}

// Mends the checksums of the chunks, so that damage gets past them.
std::string with_valid_checksums(std::string file)
{
    constexpr size_t signature_size = 8, frame_size = 12;
    auto* bytes = reinterpret_cast<png_byte*>(file.data());
    for (size_t at = signature_size; at + frame_size <= file.size();)
    {
        const size_t size = png_get_uint_32(bytes + at);
        if (at + frame_size + size > file.size())
            break;
        png_save_uint_32(bytes + at + 8 + size, uint32_t(crc32_z(0, bytes + at + 4, size + 4)));
        at += frame_size + size;
    }
    return file;
}
} // namespace

TEST(DecodeImage, ConvertsPixels)
{
    const struct
    {
        png_sample png;
        bool has_alpha;
        std::vector<uint32_t> pixels;
    } cases[] = {
        { { PNG_COLOR_TYPE_RGBA, { 200, 100, 2, 128, 1, 2, 3, 255 }, 2, 1 }, true, { 0x80643201, 0xFF010203 } },
        { { PNG_COLOR_TYPE_RGB, { 1, 2, 3, 4, 5, 6, 7, 8, 9 }, 3, 1 }, false, { 0x010203, 0x040506, 0x070809 } },
        { { PNG_COLOR_TYPE_GRAY_ALPHA, { 200, 128, 1, 2 }, 2, 1 }, false, { 0x80C8C8C8, 0x02010101 } },
        { { PNG_COLOR_TYPE_RGBA, { 1, 99, 2, 99, 3, 99, 255, 99 }, 1, 2, 16 }, true, { 0xFF010203, 0xFF010203 } },
        { { PNG_COLOR_TYPE_RGB, { 0, 0, 1, 0, 0, 2, 0, 0, 3 }, 5, 2, 8, PNG_INTERLACE_ADAM7 },
          false,
          { 1, 2, 3, 1, 2, 3, 1, 2, 3, 1 } },
    };
    for (auto& c : cases)
    {
        image_buffer image;
        ASSERT_TRUE(decode(c.png.encode(), &image));
        EXPECT_EQ(image.width, c.png.width);
        EXPECT_EQ(image.stride, c.png.width <= 4 ? 16u : 32u);
        EXPECT_EQ(image.has_alpha, c.has_alpha);

        std::vector<uint32_t> pixels;
        for (uint32_t y = 0; y < image.height; ++y)
            pixels.insert(pixels.end(), image.row(y), image.row(y) + image.width);
        EXPECT_EQ(pixels, c.pixels);
    }
}

TEST(DecodeImage, RefusesWhatItCannotUse)
{
    const std::string good = png_sample{}.encode();
    const struct
    {
        std::string file;
        const char* logged;
    } cases[] = {
        { "", "" },
        { "no image at all", "invalid file\n" },
        { good.substr(0, good.size() - 1), "invalid file\n" },
        { png_sample{ PNG_COLOR_TYPE_PALETTE }.encode(), "unsupported color type\n" },
        { png_sample{ .color_type = PNG_COLOR_TYPE_GRAY, .bit_depth = 1 }.encode(), "unsupported color type\n" },
        { png_sample{ .width = max_image_side + 1 }.encode(), "invalid file\n" },
        { png_sample{ PNG_COLOR_TYPE_GRAY_ALPHA, {}, 2049, 2048 }.encode(), "invalid file\n" },
    };
    for (auto& c : cases)
    {
        const log_capture log;
        image_buffer image = image_buffer::blank(1, 1, true);
        EXPECT_FALSE(decode(c.file, &image));
        EXPECT_TRUE(image.pixels.empty());
        EXPECT_EQ(log.text(), c.logged);
    }
}

TEST(DecodeImage, TakesNoMemoryForALengthThatAChunkOnlyClaims)
{
    const auto peak_kilobytes = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss;
    };
    constexpr size_t up_to_the_header = 33;
    const long before = peak_kilobytes();

    image_buffer image;
    EXPECT_FALSE(decode(png_sample{}.encode().substr(0, up_to_the_header) + "\x7F\xFF\xFF\xFFtEXt", &image));
    EXPECT_LT(peak_kilobytes() - before, 100'000);
}

TEST(DecodeImage, SurvivesDamage)
{
    const std::string originals[] = {
        png_sample{ PNG_COLOR_TYPE_RGBA, { 1, 2, 3 }, 5, 4, 16 }.encode(),
        png_sample{ PNG_COLOR_TYPE_RGB, { 1, 2 }, 9, 9, 8, PNG_INTERLACE_ADAM7 }.encode(),
    };
    for (random_input random(1); random.has_time();)
    {
        image_buffer image;
        const bool decoded = decode(with_valid_checksums(random.damage(random.pick(originals))), &image);
        ASSERT_EQ(decoded, !image.pixels.empty());
        ASSERT_EQ(image.pixels.size() * 4, size_t(image.stride) * image.height);
    }
}
