// What goto anything costs over a folder of 100,000 files: opening it, and each key, with the layout and the painting
// of the overlay. Needs a display, such as that of tools/with-desktop.

#include "application/overlay/goto_anything_overlay.h"
#include "application/window/goto_files.h"
#include "application/window/window_overlays.h"
#include "bench/support/display.h"
#include "bench/support/sample_text.h"
#include "px/render_context.h"
#include "px/texture.h"
#include "tests/support/editor_fixture.h"
#include "ui/control/draw_controls.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <numeric>
#include <set>

namespace
{

constexpr size_t file_count = 100'000;
constexpr point window_size = { 1440, 900 };

// An editor window whose goto anything lists a made folder. Everything else is passed on, so keys preview their files.
class large_project final : goto_anything_file_handler
{
public:
    large_project()
    {
        std::set<std::string> written;
        for (const std::string& path : sample_paths(2 * file_count))
            if (written.size() < file_count && written.insert(path).second)
                f.files.write(path, "");
        folder = new catalogue(f.services.file_system(), f.files.path(), {}, {}, {}, default_file_compare, nullptr, 0);
        if (!run_until([this] { return !folder->is_scanning(); }, std::chrono::minutes(5)))
            throw std::runtime_error("the folder is still being scanned");
        overlay = new goto_anything_overlay(this, &f.editor->sheets(), 0, &f.editor->overlays().select_file_state,
                                            f.services.loader());
    }

    ~large_project()
    {
        px_destroy_render_context(context);
        px_release_texture(texture);
    }

    void open()
    {
        f.editor->show_overlay(overlay.get(), {});
        paint();
    }

    // Into a texture, so that the screen's own cost stays out.
    void paint()
    {
        f.editor->update_layout();
        draw_controls(context, f.editor, overlay->window_space_bounds());
    }

    editor_fixture f{ {}, window_size };
    SP<catalogue> folder;
    SP<goto_anything_overlay> overlay;

private:
    void extract_files(std::vector<file_entry>* out, memory_arena* arena) override
    {
        folder_files listed;
        folder->root()->for_each_file([&](const catalogue::file* file) { listed.files.emplace_back(file, ""); });
        list_goto_files({}, listed, out, arena);
    }

    void begin_select() override { f.editor->overlays().begin_select(); }
    void end_select() override { f.editor->overlays().end_select(); }
    void select_file(sheet* tab) override { f.editor->overlays().select_file(tab); }
    void select_file(const_substring path, bool preview) override { f.editor->overlays().select_file(path, preview); }
    void set_find_pattern(const std::string& pattern) override { f.editor->overlays().set_find_pattern(pattern); }

    const unsigned texture = px_create_texture(int(window_size.x), int(window_size.y), false);
    px_render_context* const context = px_render_to_texture(texture, 1);
};

template <class Step>
double processor_ms(Step step)
{
    timespec start, end;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &start);
    step();
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
    return 1e3 * double(end.tv_sec - start.tv_sec) + 1e-6 * double(end.tv_nsec - start.tv_nsec);
}

// An iteration opens the overlay, types each text and erases it again, and cancels. The counters are the main thread's
// time for the opening, and for the mean and the dearest of the keys.
void goto_anything(benchmark::State& state)
{
    if (!has_display(state))
        return;

    large_project project;
    control_window& shown = project.f.shown;
    double open_ms = 0;
    std::vector<double> key_ms;
    for (auto _ : state)
    {
        open_ms += processor_ms([&] { project.open(); });
        size_t key = 0;
        for (const std::string text : { "makefile", "src/int.cpp", "testere", "@a" })
            for (size_t step = 0; step < 2 * text.size(); ++step, ++key)
            {
                key_ms.resize(std::max(key_ms.size(), key + 1));
                key_ms[key] += processor_ms([&] {
                    step < text.size() ? shown.type(text.substr(step, 1)) : void(shown.key("backspace"));
                    project.paint();
                });
                finish_reading(*project.f.editor);
            }
        shown.key("escape");
    }

    const auto runs = double(state.iterations());
    state.counters["files"] = project.folder->get_total_num_files();
    state.counters["open_ms"] = open_ms / runs;
    state.counters["mean_key_ms"] = std::reduce(key_ms.begin(), key_ms.end()) / double(key_ms.size()) / runs;
    state.counters["worst_key_ms"] = std::ranges::max(key_ms) / runs;
}
BENCHMARK(goto_anything)->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
