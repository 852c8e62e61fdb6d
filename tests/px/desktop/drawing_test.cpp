#include "px/font.h"
#include "px/gtk/native_window.h"
#include "px/main_queue.h"
#include "px/paint_at_once.h"
#include "px/pixel_target.h"
#include "px/pixels.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/fresh_process.h"

#include <sys/mman.h>
#include <sys/shm.h>
#include <sys/syscall.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// In the place of the system's: memory that is shared with the X server lies between two pages that nobody may touch.
extern "C" void* shmat(int id, const void*, int flags) noexcept
{
    shmid_ds segment{};
    shmctl(id, IPC_STAT, &segment);
    const size_t page = size_t(sysconf(_SC_PAGESIZE)), size = (segment.shm_segsz + page - 1) / page * page;
    void* const reserved = mmap(nullptr, size + 2 * page, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return reinterpret_cast<void*>(syscall(SYS_shmat, id, static_cast<char*>(reserved) + page, flags | SHM_REMAP));
}

namespace
{

constexpr color paper = recording_window::paper, black{ 0, 0, 0, 255 }, red{ 220, 50, 47, 255 },
                blue{ 38, 139, 210, 255 }, slate{ 39, 44, 52, 255 };

using Drawing = desktop_test;

// With the flags of the window.
class BothCanvases : public desktop_test, public testing::WithParamInterface<uint32_t>
{};

void draw_text(px_render_context& context, const char* face, float size, uint32_t flags, point at, color ink,
               const char* text)
{
    px_font_t* font = px_create_font(face, size, flags);
    context.draw_text(font, at, ink, text);
    px_destroy_font(font);
}

// A little of everything that an editor's window has, at 521 x 300.
void paint_sampler(px_render_context& context)
{
    context.draw_rect({ 0, 0, 521, 28 }, blue);
    draw_text(context, "Lucida Grande", 13, px_font_bold, { 10, 6 }, opaque_white, "A bar with a bold label");
    context.draw_rect({ 0, 28, 260, 300 }, slate);
    context.draw_rect({ 0, 58, 260, 76 }, color{ 255, 255, 255, 40 });
    context.draw_line({ 260.5, 28 }, { 260.5, 300 }, red);

    const struct
    {
        const char* face;
        float size;
        uint32_t flags;
        double x;
        const char* text;
    } lines[] = {
        { "Menlo", 13, 0, 10, "int main() { return 0; }" },
        { "Menlo", 13, 0, 10.5, "int main() { return 0; }" },
        { "Menlo", 13, px_font_italic, 10, "// gjpqy ÅÉÎ_" },
        { "Menlo", 13, px_font_no_antialias, 10, "no anti-aliasing" },
        { "Lucida Grande", 0, 0, 10, "The usual size: Ελληνικά, русский" },
        { "Serif", 22, px_font_bold | px_font_italic, 10, "Large serif ﬁ" },
        { "No Such Face", 13, 0, 10, "A substitute, שלום, \xFF" },
    };
    for (const auto& [left, ink] : { std::pair(0, opaque_white), { 261, black } })
    {
        context.push_state();
        context.translate(left, 40);
        context.restrict_clip_rect({ 0, 0, 260, 260 });
        for (const auto& line : lines)
        {
            draw_text(context, line.face, line.size, line.flags, { line.x, 0 }, ink, line.text);
            context.translate(0, line.size > 16 ? 32 : 19);
        }
        context.pop_state();
    }
    context.draw_rect({ 511, 290, 521, 300 }, red);
}

// Tall letters that begin at every height, so that some just touch any edge.
void paint_tall_letters(px_render_context& context)
{
    constexpr int columns = 20;
    for (int y = 0; y < 1024; y++)
        draw_text(context, "Lucida Grande", 13, 0, { y % columns * 25.0, double(y) }, black, "Öj");
}

// 10 pixels a side, without the help of the context.
void write_corner(px_render_context& context, uint32_t pixel)
{
    const pixel_target target(&context);
    const recti corner = intersect({ 0, 0, 10, 10 }, target.clip);
    if (!corner.empty())
        color_fill(&target.pixel(corner.x1, corner.y1), target.buffer.stride, 0, 0, pixel, corner.width(),
                   corner.height());
}

// What the sampler is meant to look like: painted into a texture, without any window.
testing::AssertionResult is_sampler(const screen_picture& seen, int scale)
{
    const unsigned texture = px_create_texture(521 * scale, 300 * scale, false);
    px_render_context* context = px_render_to_texture(texture, scale);
    context->draw_rect({ 0, 0, 521, 300 }, paper);
    paint_sampler(*context);
    px_pixel_buffer meant;
    context->get_buffer(&meant);

    int wrong = seen.width() == meant.width && seen.height() == meant.height ? 0 : -1;
    for (int y = 0; wrong >= 0 && y < meant.height; y++)
        for (int x = 0; x < meant.width; x++)
        {
            const uint32_t pixel = meant.pixels[y * meant.stride + x];
            wrong += seen.at(x, y) != color{ uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel), 255 };
        }
    px_destroy_render_context(context);
    px_release_texture(texture);
    return wrong ? testing::AssertionFailure() << wrong << " pixels differ" : testing::AssertionSuccess();
}

bool uses_opengl(px_window_t* window)
{
    return GTK_IS_GL_AREA(gtk_bin_get_child(GTK_BIN(window->view)));
}

// Until GTK has stopped painting for reasons of its own, such as a new window's focus: a speck is then all that a
// frame holds.
void wait_until_still(recording_window& window)
{
    const auto is_speck = [](rect r) { return r.x2 < 10 && r.y2 < 10; }; // an enlargement adds to it
    do
    {
        settle();
        window.forget();
        px_mark_rect_dirty(window, 0, 0, 1, 1);
        ASSERT_TRUE(run_until([&] { return !window.frames.empty(); }));
    } while (!std::ranges::all_of(window.frames.back(), is_speck));
    window.forget();
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Drawing, BothCanvases, testing::Values(0, px_window_opengl),
                         [](const auto& info) { return info.param ? "OpenGL" : "Cairo"; });

TEST_P(BothCanvases, ShowExactlyWhatWasPaintedAtEitherScale)
{
    for (int scale : { 1, 2 })
    {
        const scoped_scale density(scale);
        EXPECT_EQ(px_screen_geometry().at(0).scale_factor, scale);
        recording_window window({ 521, 300 }, GetParam());
        EXPECT_EQ(uses_opengl(window), GetParam() != 0);
        window.on_paint = paint_sampler;
        window.show();

        ASSERT_TRUE(window.shows({ 520, 299 }, red));
        const screen_picture picture = window.picture();
        picture.save((GetParam() ? "sampler-opengl-" : "sampler-cairo-") + std::to_string(scale));
        EXPECT_TRUE(is_sampler(picture, scale)) << "at scale " << scale;
    }
}

TEST_P(BothCanvases, RepaintOnlyWhatIsDirty)
{
    for (int scale : { 1, 2, 3 })
    {
        SCOPED_TRACE(scale);
        const scoped_scale density(scale);
        recording_window window({ 201, 100 }, GetParam());
        window.show();
        wait_until_still(window);

        window.on_paint = [&](px_render_context& context) {
            EXPECT_EQ(context.dpi_scale_factor(), std::min(scale, 2));
            context.draw_rect({ 10, 20, 30, 60 }, blue);
        };
        px_mark_rect_dirty(window, 10, 20, 30, 60);
        px_mark_rect_dirty(window, 300, 0, 400, 50);
        px_mark_rect_dirty(window, 50, 50, 40, 40);
        ASSERT_TRUE(window.shows({ 20, 40 }, blue));
        const int blur = scale > 2 ? 1 : 0; // of the enlargement
        EXPECT_EQ(window.picture().ink_bounds(paper),
                  (recti{ 10 * scale - blur, 20 * scale - blur, 30 * scale + blur, 60 * scale + blur }));
        if (!blur)
        {
            EXPECT_THAT(window.frames, ElementsAre(ElementsAre(rect{ 10, 20, 30, 60 })));
        }
    }
}

TEST_P(BothCanvases, PaintAllOfANewSize)
{
    recording_window window({ 200, 100 }, GetParam());
    window.on_paint = [&](px_render_context& context) {
        const point size = px_window_size(window);
        context.draw_rect({ size.x - 10, size.y - 10, size.x, size.y }, red);
    };
    window.show();
    for (point size : { point{ 1001, 333 }, point{ 150, 80 } })
    {
        px_set_window_size(window, size.x, size.y);
        ASSERT_TRUE(run_until([&] { return window.frame().width() == size.x; }));
        ASSERT_TRUE(window.shows(size - point{ 1, 1 }, red));
        EXPECT_EQ(window.picture().ink_bounds(paper),
                  (recti{ int(size.x) - 10, int(size.y) - 10, int(size.x), int(size.y) }));
    }
}

TEST_P(BothCanvases, IgnoreTheAlphaThatDirectWritesLeaveBehind)
{
    recording_window window({ 100, 100 }, GetParam());
    window.on_paint = [](px_render_context& context) { write_corner(context, 0x00102030); };
    window.show();
    EXPECT_TRUE(window.shows({ 5, 5 }, { 0x10, 0x20, 0x30, 255 }));
}

TEST_F(Drawing, LettersAcrossTheEdgesOfABandStayWithinItsMemory)
{
    for (int scale : { 1, 2 })
    {
        // So wide that bands fill the shared memory from its first byte to its last.
        const scoped_scale density(scale);
        recording_window window({ 1024.0 / scale, 1024.0 / scale });
        window.on_paint = paint_tall_letters;
        window.show();
        wait_until_still(window);
    }
}

TEST_F(Drawing, RequestsRightAfterAFrameAreCollectedAndNotLost)
{
    recording_window window;
    window.show();
    wait_until_still(window);

    window.on_paint = [&](px_render_context&) {
        if (window.frames.size() == 1)
            px_set_timeout(
                [&] {
                    px_mark_rect_dirty(window, 10, 10, 20, 20);
                    px_mark_rect_dirty(window, 30, 30, 40, 40);
                },
                0);
    };
    px_mark_rect_dirty(window, 0, 0, 5, 5);
    ASSERT_TRUE(run_until([&] { return window.frames.size() == 2; }));
    EXPECT_THAT(window.frames[1], UnorderedElementsAre(rect{ 10, 10, 20, 20 }, rect{ 30, 30, 40, 40 }));
}

TEST_F(Drawing, WhatCannotWaitIsShownWithoutATurnOfTheLoop)
{
    recording_window window;
    window.show();
    wait_until_still(window);

    window.on_paint = [](px_render_context& context) { context.draw_rect({ 10, 20, 30, 60 }, blue); };
    px_paint_rect_at_once(window, 0, 30, 20, 90);
    EXPECT_EQ(window.picture().ink_bounds(paper), (recti{ 10, 30, 20, 60 }));
}

TEST_F(Drawing, RecordingTheScreenMakesEveryRepaintWhole)
{
    recording_window window;
    window.show();
    wait_until_still(window);

    g_record_screen = true;
    px_mark_rect_dirty(window, 0, 0, 5, 5);
    EXPECT_TRUE(run_until([&] { return !window.frames.empty(); }));
    g_record_screen = false;
    EXPECT_THAT(window.frames, ElementsAre(ElementsAre(rect{ 0, 0, 400, 300 })));
}

TEST_F(Drawing, ATransparentWindowHasAlpha)
{
    recording_window window({ 50, 50 }, px_window_popup | px_window_borderless | px_window_transparent);
    window.on_paint = [](px_render_context& context) { write_corner(context, 0x80400000); };
    window.show();
    ASSERT_TRUE(window.shows({ 20, 20 }, paper));

    // Without a compositor the alpha is only to be seen in the window itself.
    const c_ptr<GdkPixbuf, g_object_unref> pixel(
        gdk_pixbuf_get_from_window(gtk_widget_get_window(GTK_WIDGET(toplevel_of(window))), 5, 5, 1, 1));
    ASSERT_TRUE(gdk_pixbuf_get_has_alpha(pixel.get()));
    EXPECT_EQ(gdk_pixbuf_read_pixels(pixel.get())[3], 0x80);
}

TEST_F(Drawing, WithoutOpenGLAWindowIsPaintedAllTheSame)
{
    setenv("GDK_GL", "disable", true);
    in_fresh_process([] {
        recording_window window({ 100, 100 }, px_window_opengl);
        window.show();
        EXPECT_FALSE(uses_opengl(window));
        EXPECT_TRUE(window.shows({ 50, 50 }, paper));
    });
    unsetenv("GDK_GL");
}
