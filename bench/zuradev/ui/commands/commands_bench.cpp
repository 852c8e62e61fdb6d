// Commands as a key runs them: through a text control in a window, with its listeners and without the painting.
// It needs a display.
#include "bench/support/sample_text.h"
#include "px/application.h"
#include "tests/support/loaded_theme.h"
#include "tests/support/main_loop.h"
#include "tests/support/value_literal.h"
#include "tests/support/view_fixture.h"
#include "ui/model/command.h"
#include "ui/settings/settings.h"
#include "ui/widgets/scroll_area_control.h"
#include "ui/window/window.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/scope/completion_loader.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

#include <benchmark/benchmark.h>

namespace
{

// They stay until the program ends.
struct services
{
    static const services& get()
    {
        static const services* const running = px_init("Benchmark", "", 0, nullptr, nullptr) ? new services : nullptr;
        if (!running)
            throw std::runtime_error("there is no display");
        return *running;
    }

    services()
    {
        SnippetManager::startup();
        g_completion_loader = new completion_loader(engine.packages(), engine.file_system());
    }

    engine_fixture engine{ { "C++", "Default", "Theme - Default", "Color Scheme - Default" } };
    std::unique_ptr<theme> look = load_theme(engine);
};

// A C++ document in a window that stays hidden.
class editor
{
public:
    explicit editor(const std::string& marked)
    {
        const services& running = services::get();
        const marked_text contents = marked_text::parse(marked);
        text = make_sp<zuradev_text_control>(make_sp<TextBuffer>(contents.text),
                                             text_control_init_data{ running.engine.loader() });
        const auto layer = make_sp<settings>();
        text->assign_syntax(layer, "Packages/C++/C++.tmLanguage");
        text->view->options(layer);
        text->view->mutableSelectionSet() = contents.selection;

        const auto area = make_sp<scroll_area_control>(text, text.get());
        shown = window::create(1200, 800, "", 0, area, running.look.get());
        drain_main_queue();
        area->set_bounds({ 0, 0, 1200, 800 });
        area->update_layout();
        // Has all of the text lexed and laid out, as in a document that has been open for a while.
        text->buffer()->syntaxName(text->buffer()->size());
        text->view->viewExtents();
    }

    ~editor()
    {
        text->hide_auto_complete_window();
        px_destroy_window(shown->px_window());
        drain_main_queue();
    }

    void run(const char* name, const value& args = {})
    {
        text->find_command(name)->run(args);
        shown->get_root_control()->update_layout();
    }

    SP<zuradev_text_control> text;

private:
    window* shown;
};

std::string repeated(int64_t count, const std::string& line)
{
    std::string text;
    while (count-- > 0)
        text += line;
    return text;
}

void key_at_carets(benchmark::State& state)
{
    editor e(repeated(state.range(0), "    total += value|;\n"));
    const value key = parsed("{'characters': 'x'}");
    for (auto _ : state)
        e.run("insert", key);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(key_at_carets)->Arg(10'000)->Arg(100'000)->Iterations(10)->Unit(benchmark::kMillisecond);

void million_matches(benchmark::State& state, bool times_undo)
{
    editor e(repeated(500'000, "    value = next(value) + 1;\n"));
    const auto replace = [&] { replaceAll(e.text->view, {}, L"value", L"amount", FIND_CASE_SENSITIVE); };
    if (times_undo)
        replace();
    for (auto _ : state)
        times_undo ? e.run("undo") : replace();
    state.SetItemsProcessed(1'000'000);
}
BENCHMARK_CAPTURE(million_matches, replace, false)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(million_matches, undo, true)->Iterations(1)->Unit(benchmark::kMillisecond);

void completion_popup_in_1_mb(benchmark::State& state)
{
    std::string source = sample_cpp(1'000'000);
    std::erase(source, '|');
    editor e(source + "\ns|");
    const value unasked = parsed("{'disable_auto_insert': true}");
    for (auto _ : state)
    {
        e.run("auto_complete", unasked);
        state.PauseTiming();
        if (!e.text->auto_complete)
            throw std::runtime_error("the popup did not open");
        e.text->hide_auto_complete_window();
        drain_main_queue();
        state.ResumeTiming();
    }
}
BENCHMARK(completion_popup_in_1_mb)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace
