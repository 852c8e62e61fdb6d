#include "px/texture.h"

#include "px/detail/default_file_system.h"
#include "px/detail/texture_loader.h"
#include "px/fill_mode.h"
#include "tests/px/png_sample.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{
constexpr uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF;

std::vector<uint32_t> pixels_of(cairo_surface_t* surface)
{
    std::vector<uint32_t> pixels;
    for (int y = 0; surface && y < cairo_image_surface_get_height(surface); ++y)
    {
        const auto* row = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(surface) +
                                                            y * cairo_image_surface_get_stride(surface));
        pixels.insert(pixels.end(), row, row + cairo_image_surface_get_width(surface));
    }
    return pixels;
}

std::vector<uint32_t> pixels_of(unsigned id, int slot)
{
    return pixels_of(g_texture_loader->texture_surface(id, slot));
}

std::vector<uint32_t> tinted_pixels_of(unsigned id, int slot, color tint)
{
    return pixels_of(g_texture_loader->tinted_texture_surface(id, slot, tint));
}

// Keeps the reads, for the test to answer in the order that it likes.
struct held_reads : default_file_system
{
    held_reads() : default_file_system(nullptr, 0, 0) {}
    void read_file(const_substring, std::unique_ptr<read_file_callback> callback, uint64_t, int) override
    {
        reads.push_back(std::move(callback));
    }
    void answer(size_t index, const std::string& file)
    {
        const auto* data = reinterpret_cast<const unsigned char*>(file.data());
        reads[index]->async_file_read("", data, file.size());
        reads[index]->main_file_read("", data, file.size());
    }

    std::vector<std::unique_ptr<read_file_callback>> reads;
};

struct Texture : testing::Test
{
    // One row of these pixels.
    static std::string png_of(std::initializer_list<uint32_t> pixels)
    {
        png_sample png = { .width = unsigned(pixels.size()) };
        for (uint32_t pixel : pixels)
            for (int shift : { 16, 8, 0, 24 })
                png.samples.push_back(png_byte(pixel >> shift));
        return png.encode();
    }

    static void on_loaded(unsigned id, void* self) { static_cast<Texture*>(self)->announced.push_back(id); }
    unsigned start_loading() { return px_load_texture(path.c_str(), fs, on_loaded, this); }
    void start_reloading() { px_reload_texture(path.c_str(), fs, on_loaded, this); }
    unsigned load()
    {
        const unsigned id = start_loading();
        drain_main_queue();
        return id;
    }

    px_file_system* fs = start_main_loop();
    temp_dir dir;
    const std::string path = dir / "icon.png";
    std::vector<unsigned> announced;
};
} // namespace

TEST_F(Texture, LoadsAndDoublesItsPixels)
{
    dir.write("icon.png", png_of({ red, blue }));
    const unsigned id = start_loading();
    EXPECT_FALSE(px_texture_loaded(id));
    drain_main_queue();

    EXPECT_THAT(announced, ElementsAre(id));
    EXPECT_TRUE(px_texture_loaded(id));
    EXPECT_EQ(px_texture_path(id), path);
    EXPECT_EQ(fill_mode(id, fill_mode::repeat_type::tile).source, (rect{ 0, 0, 2, 1 }));
    EXPECT_THAT(pixels_of(id, 0), ElementsAre(red, blue));
    EXPECT_THAT(pixels_of(id, 1), ElementsAre(red, red, blue, blue, red, red, blue, blue));
}

TEST_F(Texture, PrefersTheDoubleResolutionFile)
{
    dir.write("icon.png", png_of({ red }));
    dir.write("icon@2x.png", png_of({ green, blue }));
    EXPECT_THAT(pixels_of(load(), 1), ElementsAre(green, blue));
}

TEST_F(Texture, AMissingImageBecomesStripes)
{
    const log_capture log;
    const unsigned id = load();
    EXPECT_THAT(announced, ElementsAre(id));
    EXPECT_THAT(log.lines(), ElementsAre("Unable to decode " + path));
    ASSERT_EQ(px_texture_size(id), (vector2i{ 16, 16 }));
    EXPECT_EQ(pixels_of(id, 0)[16], red);
    EXPECT_EQ(pixels_of(id, 0)[17], 0xFFAAAA00);
}

TEST_F(Texture, IsSharedUntilItsLastRelease)
{
    dir.write("icon.png", png_of({ red }));
    const unsigned id = load();
    EXPECT_EQ(start_loading(), id);
    EXPECT_THAT(announced, ElementsAre(id, id));

    px_release_texture(id);
    EXPECT_TRUE(px_texture_loaded(id));
    px_release_texture(id);
    px_release_texture(id);
    px_inc_ref_texture(id);
    EXPECT_FALSE(px_texture_loaded(id));
    EXPECT_EQ(px_texture_size(id), vector2i{});

    EXPECT_EQ(px_create_texture(2, 1, true), id);
    EXPECT_THAT(pixels_of(id, 0), ElementsAre(0, 0));
    EXPECT_NE(load(), id);
}

TEST_F(Texture, MayBeReleasedWhileItLoads)
{
    const unsigned id = start_loading();
    px_release_texture(id);
    EXPECT_NE(px_create_texture(1, 1, false), id);
    drain_main_queue();
    EXPECT_THAT(announced, ElementsAre(id));
    EXPECT_EQ(g_texture_loader->get_texture_data(id), nullptr);
}

TEST_F(Texture, TintsFollowAReload)
{
    const color tint = { 255, 128, 0, 255 };
    dir.write("icon.png", png_of({ 0xFF808080 }));
    const unsigned id = load();
    EXPECT_THAT(tinted_pixels_of(id, 0, tint), ElementsAre(0xFF804000));
    EXPECT_THAT(tinted_pixels_of(id, 0, { 0, 0, 255, 128 }), ElementsAre(0x80000080));

    dir.write("icon.png", png_of({ green }));
    start_reloading();
    EXPECT_THAT(tinted_pixels_of(id, 0, tint), ElementsAre());
    drain_main_queue();
    EXPECT_THAT(announced, ElementsAre(id, id));
    EXPECT_THAT(tinted_pixels_of(id, 0, tint), ElementsAre(0xFF008000));
}

TEST_F(Texture, AReloadWinsOverALoadThatEndsLater)
{
    held_reads held;
    fs = &held;
    const unsigned id = start_loading();
    start_reloading();

    held.answer(2, png_of({ green }));
    held.answer(3, "");
    held.answer(0, png_of({ red }));
    held.answer(1, png_of({ red }));
    EXPECT_THAT(announced, ElementsAre(id, id));
    EXPECT_THAT(pixels_of(id, 0), ElementsAre(green));
    EXPECT_THAT(pixels_of(id, 1), ElementsAre(green, green, green, green));
}

TEST_F(Texture, IsSavedAsPng)
{
    const unsigned id = px_load_texture(dir.write("first.png", png_of({ red, 0 })).c_str(), fs, nullptr, nullptr);
    drain_main_queue();
    px_save_texture(id, path.c_str());
    EXPECT_THAT(pixels_of(load(), 0), ElementsAre(red, 0));
}
