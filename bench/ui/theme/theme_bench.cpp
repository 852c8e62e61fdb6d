// What the default theme costs: applying its rules, and painting its layers.
#include "tests/support/loaded_theme.h"
#include "ui/control/draw_controls.h"
#include "ui/theme/offscreen_image.h"
#include "ui/theme/themed_container_control.h"
#include "ui/widgets/button_control.h"
#include "ui/widgets/label_control.h"

#include <benchmark/benchmark.h>

namespace
{

template <class Control>
SP<Control> of_class(const char* theme_class, Control* c)
{
    c->set_theme_class_name(theme_class);
    return c;
}

// Rows with a triangle and a name, and option buttons with an icon and a name, a few levels below the root.
std::vector<SP<control>> make_window_contents(size_t count)
{
    std::vector<SP<control>> all{ of_class("edit_window", new control) };
    const auto add = [&](control* parent, SP<control> child) {
        parent->add_child(child);
        return all.emplace_back(child).get();
    };
    control* side_bar = add(all[0].get(), of_class("sidebar_container", new themed_control));
    control* rows = add(add(add(side_bar, new control), new control), new control);
    control* options = add(all[0].get(), new control);
    while (all.size() < count)
    {
        const bool is_option = all.size() % 10 == 0;
        control* item = add(is_option ? options : rows,
                            of_class(is_option ? "icon_button_control" : "tree_row", new themed_control));
        add(item, of_class(is_option ? "icon_case" : "disclosure_button_control", new button_control));
        add(item, new fading_label_control("file_writer.cpp"));
    }
    return all;
}

// From dark to light and back, so that every application changes something.
void apply_to_500_controls(benchmark::State& state)
{
    const package_fixture packages({ "Theme - Default" });
    const auto look = load_theme(packages);
    const std::vector<SP<control>> controls = make_window_contents(500);
    for (auto _ : state)
    {
        controls[0]->set_state_flags(controls[0]->state_flags() ^ state_file_light, false);
        for (const SP<control>& c : controls)
            look->apply(c.get(), false);
    }
    state.SetItemsProcessed(state.iterations() * std::ssize(controls));
}
BENCHMARK(apply_to_500_controls)->Unit(benchmark::kMillisecond);

void load(benchmark::State& state)
{
    const package_fixture packages({ "Theme - Default" });
    for (auto _ : state)
        benchmark::DoNotOptimize(load_theme(packages));
}
BENCHMARK(load)->Unit(benchmark::kMillisecond)->UseRealTime();

void draw(benchmark::State& state, const char* theme_class, uint64_t states, vector2i size)
{
    const package_fixture packages({ "Theme - Default" });
    const auto look = load_theme(packages);
    const SP<button_control> c = of_class(theme_class, new button_control);
    c->set_state_flags(states, false);
    c->set_bounds({ 0, 0, double(size.x), double(size.y) });
    look->apply(c.get(), false);
    const int scale = int(state.range());
    const offscreen_image image({ size.x * scale, size.y * scale }, scale);
    for (auto _ : state)
        draw_controls(image.context(), c.get(), c->bounds());
}

// In turn, since a font remembers the text that it shaped last.
void draw_label(benchmark::State& state)
{
    start_main_loop();
    const SP<label_control> labels[] = { new label_control("file_writer.cpp"), new label_control("history_list.h") };
    const int scale = int(state.range());
    const offscreen_image image({ 100 * scale, 20 * scale }, scale);
    size_t turn = 0;
    for (auto _ : state)
        labels[turn++ % 2]->draw(image.context(), { 0, 0, 100, 20 });
}

void at_both_scales(benchmark::internal::Benchmark* b)
{
    b->ArgName("scale")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
}
BENCHMARK(draw_label)->Apply(at_both_scales);
BENCHMARK_CAPTURE(draw, button, "button_control", 0, vector2i{ 92, 30 })->Apply(at_both_scales);
BENCHMARK_CAPTURE(draw, option, "icon_button_control", state_selected, vector2i{ 32, 30 })->Apply(at_both_scales);
BENCHMARK_CAPTURE(draw, row, "quick_panel_row", state_selected, vector2i{ 532, 48 })->Apply(at_both_scales);
BENCHMARK_CAPTURE(draw, overlay, "overlay_control", 0, vector2i{ 600, 446 })->Apply(at_both_scales);

} // namespace
