// What long lists cost, in the shipped theme and with the painting of their view. Needs a display, such as that of
// tools/with-desktop.

#include "bench/support/sample_text.h"
#include "px/application.h"
#include "px/render_context.h"
#include "tests/support/loaded_theme.h"
#include "ui/control/draw_controls.h"
#include "ui/table/filter_source.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/label_control.h"
#include "ui/widgets/scroll_area_control.h"
#include "ui/window/window.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <numeric>

namespace
{

constexpr point panel_size = { 600, 500 }, side_bar_size = { 250, 1000 };
constexpr int rows_per_step = 3;

const theme* look = nullptr;

void start_platform(const benchmark::State&)
{
    if (look)
        return;
    if (!px_init("Benchmark", "", 0, nullptr, nullptr))
        throw std::runtime_error("there is no display");
    look = load_theme(package_fixture({ "Theme - Default" })).release();
}

// A list in a window that stays hidden. It is painted into a texture, so that the screen's own cost stays out.
class shown_list
{
public:
    shown_list(SP<table_control> list, point size) : table(list), area(new scroll_area_control(list, list.get()))
    {
        shown = window::create(size.x, size.y, "", 0, area, look);
        area->set_bounds({ 0, 0, size.x, size.y });
        texture = px_create_texture(int(size.x), int(size.y), false);
        context = px_render_to_texture(texture, 1);
        paint();
    }

    ~shown_list()
    {
        px_destroy_render_context(context);
        px_release_texture(texture);
        px_destroy_window(shown->px_window());
    }

    void paint()
    {
        area->update_layout();
        draw_controls(context, area.get(), area->local_bounds());
    }

    // Through the second half of the rows, again and again.
    void scroll(benchmark::State& state)
    {
        const int half = table->get_num_rows() / 2;
        for (int row = 0; auto _ : state)
        {
            row = (row + rows_per_step) % (half - half / 4);
            area->scroll_to({ 0, (half + row) * table->get_row_height() }, false, true);
            paint();
        }
    }

    const SP<table_control> table;

private:
    const SP<scroll_area_control> area;
    window* shown;
    unsigned texture;
    px_render_context* context;
};

struct path_list
{
    explicit path_list(size_t count)
    {
        auto arena = std::make_unique<memory_arena>(1 << 20);
        std::vector<filter_entry> entries;
        for (const std::string& path : sample_paths(count))
            entries.push_back(make_filter_entry(path, arena.get(), true));
        source.emplace(entries, std::move(arena), "quick_panel");
        const auto table = make_sp<table_control>(&*source, "quick_panel", "quick_panel_row");
        table->fit_rows_to_width = true;
        shown.emplace(table, panel_size);
    }

    std::optional<filter_source> source;
    std::optional<shown_list> shown;
};

// A root with folders of one file each: closed, every one is a run of its own among the visible rows.
class folder_source : public table_data_source
{
public:
    explicit folder_source(int folders) : folders(folders) {}

    int get_num_rows() override { return 1 + 2 * folders; }
    int get_row_indentation_level(int row) override { return row == 0 ? 0 : 2 - row % 2; }
    int get_row_num_children(int row) override { return row == 0 ? 2 * folders : row % 2; }
    int get_row_parent(int row) override { return row % 2 ? 0 : row - 1; }
    SP<control> create_control(int row) override
    {
        auto label = make_sp<label_control>("folder number " + std::to_string(row));
        label->set_theme_class_name("sidebar_label");
        return label;
    }

private:
    const int folders;
};

void set_up(benchmark::internal::Benchmark* b)
{
    b->Setup(start_platform)->Unit(benchmark::kMillisecond);
}

void scroll_filtered_list(benchmark::State& state)
{
    path_list(size_t(state.range())).shown->scroll(state);
}
BENCHMARK(scroll_filtered_list)->Arg(1000)->Arg(100'000)->Apply(set_up);

void scroll_tree(benchmark::State& state)
{
    folder_source source(int(state.range()));
    const auto tree = make_sp<tree_control>(&source, "sidebar_tree");
    tree->expand_row(0, false);
    shown_list(tree, side_bar_size).scroll(state);
}
BENCHMARK(scroll_tree)->Arg(1000)->Arg(100'000)->Apply(set_up);

void open_or_close_folder(benchmark::State& state)
{
    folder_source source(int(state.range()));
    const auto tree = make_sp<tree_control>(&source, "sidebar_tree");
    shown_list shown(tree, side_bar_size);
    tree->set_indent_top_level(true);
    for (auto _ : state)
    {
        tree->toggle_expanded_for_row(0, false);
        shown.paint();
    }
}
BENCHMARK(open_or_close_folder)->Arg(1000)->Arg(100'000)->Apply(set_up);

// An iteration types the text and erases it again. The counters tell the mean and the dearest of these keys.
void key_in_filter(benchmark::State& state, const_substring typed)
{
    path_list list(100'000);
    std::vector<double> ms(2 * typed.size());
    for (auto _ : state)
        for (size_t key = 1; key <= ms.size(); ++key)
        {
            const std::clock_t start = std::clock();
            list.source->update_filter(typed.substr(0, std::min(key, ms.size() - key)));
            list.shown->table->select_row(0, select_flags_go_to);
            list.shown->paint();
            ms[key - 1] += 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC / double(state.max_iterations);
        }
    state.counters["mean_key_ms"] = std::reduce(ms.begin(), ms.end()) / double(ms.size());
    state.counters["worst_key_ms"] = std::ranges::max(ms);
}
BENCHMARK_CAPTURE(key_in_filter, rare_letters, "makefile")->Apply(set_up);
BENCHMARK_CAPTURE(key_in_filter, folder_and_name, "src/int.cpp")->Apply(set_up);
BENCHMARK_CAPTURE(key_in_filter, common_letters, "testere")->Apply(set_up);

} // namespace
