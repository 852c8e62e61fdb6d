// What the toolkit adds to a key, a mouse motion and a small repaint in a crowded window, and whether that window
// sleeps. Needs a display, such as that of tools/with-desktop.

#include "base/clock.h"
#include "bench/support/idle_usage.h"
#include "px/application.h"
#include "px/render_context.h"
#include "ui/control/function_command.h"
#include "ui/control/scroll_animation.h"
#include "ui/input/input_automata.h"
#include "ui/input/key_map_file.h"
#include "ui/window/window.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr int rows = 50, columns = 10, cell_width = 190, cell_height = 20;

struct cell : control
{
    void draw(px_render_context* context, rect area) override { context->draw_rect(area, opaque_white); }
    void create_commands(command_list* commands) override
    {
        add_command(commands, "nothing", [](const value&) {});
    }
};

SP<control> make_crowd()
{
    const SP<control> root = make_sp<cell>();
    for (double y = 0; y < rows * cell_height; y += cell_height)
    {
        const SP<control> row = make_sp<control>();
        row->set_bounds({ 0, y, columns * cell_width, y + cell_height });
        root->add_child(row);
        for (double x = 0; x < columns * cell_width; x += cell_width)
        {
            row->add_child(make_sp<cell>());
            row->children().back()->set_bounds({ x, 0, x + cell_width, cell_height });
        }
    }
    root->first_child()->first_child()->acquire_input_focus();
    return root;
}

// One for all benchmarks. Null without a display.
window* crowded_window()
{
    static window* const shared =
        px_init("Benchmark", "", 0, nullptr, nullptr)
            ? window::create(columns * cell_width, rows * cell_height, "", 0, make_crowd(), nullptr)
            : nullptr;
    return shared;
}

// The first entry is the one for F5, which is therefore tried last.
value key_map(int size)
{
    value_array entries{ value_map{ { "keys", value_array{ "f5" } }, { "command", "nothing" } } };
    for (int i = 1; i < size; i++)
        entries.push_back(value_map{ { "keys", value_array{ std::string("ctrl+") + char('a' + i % 26) } },
                                     { "command", "nothing" },
                                     { "context", value_array{ value_map{ { "key", std::to_string(i) } } } } });
    return entries;
}

void load_1000_bindings(benchmark::State& state)
{
    const value entries = key_map(1000);
    for (auto _ : state)
    {
        binding_map map;
        load_binding_map_from_value(entries, &map);
    }
}

void event_among_1000_bindings(benchmark::State& state, px_event_t event)
{
    window* w = crowded_window();
    if (!w)
        return state.SkipWithError("no display");
    binding_map map;
    load_binding_map_from_value(key_map(1000), &map);
    w->get_input_automata()->set_binding_map(&map);
    for (auto _ : state)
        w->handle_event(&event);
    w->get_input_automata()->set_binding_map(nullptr);
}

void draw_among_500_controls(benchmark::State& state, rect area)
{
    window* w = crowded_window();
    if (!w)
        return state.SkipWithError("no display");
    const unsigned texture = px_create_texture(columns * cell_width, rows * cell_height, false);
    px_render_context* context = px_render_to_texture(texture, 1);
    for (auto _ : state)
        w->paint(context, area, &area, 1);
    px_destroy_render_context(context);
    px_release_texture(texture);
}

void idle_after_an_animation(benchmark::State& state)
{
    window* w = crowded_window();
    if (!w)
        return state.SkipWithError("no display");
    px_show_window(w->px_window());
    w->get_root_control()->add_animation(
        std::make_unique<scroll_animation>("scroll", time_now_seconds(), 100, 50, 0, [w](double) { w->mark_dirty(); }));
    measure_ten_idle_seconds(state);
}

BENCHMARK(load_1000_bindings)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(event_among_1000_bindings, key, px_event_t{ .key = { true, px_key_f1 + 4 } })
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(event_among_1000_bindings, motion,
                  px_event_t{ .type = px_event_type::mouse_motion, .mouse_motion = { 900, 500 } })
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(draw_among_500_controls, one, rect{ 0, 0, cell_width, cell_height })->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(draw_among_500_controls, all, rect{ 0, 0, columns* cell_width, rows* cell_height })
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(idle_after_an_animation)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
