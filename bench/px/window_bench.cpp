// What a window costs: to open, to repaint and to leave alone. Needs a display, such as that of tools/with-desktop.

#include "base/clock.h"
#include "base/file.h"
#include "bench/support/idle_usage.h"
#include "bench/support/sample_text.h"
#include "px/application.h"
#include "px/font.h"
#include "px/gtk/native_window.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"
#include "px/render_context.h"

#include <benchmark/benchmark.h>
#include <sys/wait.h>

#include <sstream>

namespace
{

constexpr int width = 1920, height = 1080, line_height = 16;

const std::string& page_text()
{
    static const std::string text = sample_cpp(20000);
    return text;
}

double seconds_since(uint64_t start)
{
    return timestamp_to_seconds(int64_t(timestamp_now() - start));
}

bool open_display()
{
    static const bool opened = px_init("Benchmark", "", 0, nullptr, nullptr);
    return opened;
}

void sleep_in_loop(int ms)
{
    nested_loop loop;
    px_set_timeout([&] { loop.stop(); }, ms);
    loop.run();
}

// A screenful of source code in two columns.
void paint_page(px_render_context* context)
{
    px_font_t* font = px_create_font("Menlo", 13, 0);
    context->draw_rect({ 0, 0, width, height }, color{ 39, 44, 52, 255 });
    std::istringstream lines(page_text());
    std::string line;
    for (double x : { 10, width / 2 })
        for (double y = 0; y < height && std::getline(lines, line); y += line_height)
            context->draw_text(font, { x, y }, opaque_white, line.c_str());
    px_destroy_font(font);
}

class handler final : public px_window_event_handler
{
public:
    explicit handler(std::function<void(px_render_context*)> painter) : painter(std::move(painter)) {}

    void paint(px_render_context* context, rect, const rect*, int) override { painter(context); }

    bool handle_event(px_event_t*) override { return false; }
    void pre_paint() override {}
    void pre_sleep() override {}
    bool can_close() override { return false; }
    px_cursor_t calculate_cursor(point) override { return px_cursor_arrow; }
    px_input_client* get_input_client() override { return nullptr; }
    unsigned drag_enter(point, px_shared_data*, unsigned) override { return 0; }
    unsigned drag_motion(point, px_shared_data*, unsigned) override { return 0; }
    void drag_exit(px_shared_data*) override {}
    bool drag_accept(point, px_shared_data*, unsigned) override { return false; }

private:
    std::function<void(px_render_context*)> painter;
};

// A shown window that times its frames, up to the moment when the X server has drawn them.
class timed_window
{
public:
    timed_window(uint32_t flags, const std::function<void(px_render_context*)>& painter)
    {
        const auto paint = [=, this](px_render_context* context) {
            painter(context);
            painted = true;
        };
        window = px_create_window(new handler(paint), nullptr, width, height, "", flags);
        px_show_window(window);
        GdkFrameClock* clock = gtk_widget_get_frame_clock(window->view);
        g_signal_connect_swapped(clock, "before-paint", G_CALLBACK(on_frame_start), this);
        g_signal_connect_swapped(clock, "after-paint", G_CALLBACK(on_frame_end), this);
        wait_for_frame();
    }
    ~timed_window() { px_destroy_window(window); }

    // Answers how long the frame took.
    double repaint(const std::vector<recti>& areas)
    {
        for (const recti& area : areas)
            px_mark_rect_dirty(window, area.x1, area.y1, area.x2, area.y2);
        wait_for_frame();
        return frame_seconds;
    }

private:
    static void on_frame_start(timed_window* self) { self->frame_start = timestamp_now(); }
    static void on_frame_end(timed_window* self)
    {
        gdk_display_sync(gdk_display_get_default());
        self->frame_seconds = seconds_since(self->frame_start);
    }

    void wait_for_frame()
    {
        for (painted = false; !painted;)
            g_main_context_iteration(nullptr, true);
    }

    px_window_t* window;
    bool painted = false;
    uint64_t frame_start = 0;
    double frame_seconds = 0;
};

// In a process of its own each time, which is why this comes before all that open the display in this one.
void init_to_first_frame(benchmark::State& state, uint32_t flags)
{
    page_text(); // is made outside the measured time
    for (auto _ : state)
    {
        int ends[2];
        if (gdk_display_get_default() || pipe(ends) != 0)
            return state.SkipWithError("must run first");
        if (fork() == 0)
        {
            const uint64_t start = timestamp_now();
            if (!open_display())
                _exit(1);
            const timed_window window(flags, paint_page);
            const double seconds = seconds_since(start);
            _exit(!write_fully(ends[1], &seconds, sizeof seconds));
        }
        close(ends[1]);
        double seconds = 0;
        const bool answered = read_fully(unique_fd(ends[0]).get(), &seconds, sizeof seconds) == sizeof seconds;
        wait(nullptr);
        if (!answered)
            return state.SkipWithError("no display");
        state.SetIterationTime(seconds);
    }
}

// The page is copied from a texture, so that this measures the way to the screen and not the shaping of text. GTK's
// frame clock allows 60 frames a second at most; frame_ms is what one of them costs.
void repaint(benchmark::State& state, uint32_t flags, const std::vector<recti>& areas)
{
    if (!open_display())
        return state.SkipWithError("no display");
    const unsigned page = px_create_texture(width, height, false);
    paint_page(c_ptr<px_render_context, px_destroy_render_context>(px_render_to_texture(page, 1)).get());
    timed_window window(flags, [&](px_render_context* context) {
        context->draw_rect({ 0, 0, width, height }, { page, fill_mode::repeat_type::stretch });
    });
    sleep_in_loop(500); // the window manager and the theme have their say

    double seconds = 0;
    for (auto _ : state)
        seconds += window.repaint(areas);
    state.counters["frames"] = { double(state.iterations()), benchmark::Counter::kIsRate };
    state.counters["frame_ms"] = { seconds * 1000, benchmark::Counter::kAvgIterations };
    px_release_texture(page);
}

void idle_for_ten_seconds(benchmark::State& state, uint32_t flags)
{
    if (!open_display())
        return state.SkipWithError("no display");
    const timed_window window(flags, paint_page);
    measure_ten_idle_seconds(state);
}

void in_processor_time(benchmark::internal::Benchmark* run)
{
    run->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
}

const std::vector<recti> whole{ { 0, 0, width, height } }, one_line{ { 0, 480, width, 480 + line_height } };
// What a typed character changes: its line, the minimap and the status bar.
const std::vector<recti> typing{ { 0, 480, width - 120, 480 + line_height },
                                 { width - 120, 0, width, height - 24 },
                                 { 0, height - 24, width, height } };

BENCHMARK_CAPTURE(init_to_first_frame, cairo, 0)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(init_to_first_frame, opengl, px_window_opengl)
    ->UseManualTime()
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(repaint, whole_cairo, 0, whole)->Apply(in_processor_time)->Iterations(120);
BENCHMARK_CAPTURE(repaint, whole_opengl, px_window_opengl, whole)->Apply(in_processor_time)->Iterations(120);
BENCHMARK_CAPTURE(repaint, one_line_cairo, 0, one_line)->Apply(in_processor_time)->Iterations(120);
BENCHMARK_CAPTURE(repaint, one_line_opengl, px_window_opengl, one_line)->Apply(in_processor_time)->Iterations(120);
BENCHMARK_CAPTURE(repaint, typing_cairo, 0, typing)->Apply(in_processor_time)->Iterations(120);
BENCHMARK_CAPTURE(repaint, typing_opengl, px_window_opengl, typing)->Apply(in_processor_time)->Iterations(120);
BENCHMARK_CAPTURE(idle_for_ten_seconds, cairo, 0)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(idle_for_ten_seconds, opengl, px_window_opengl)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
