#include "application/overlay/quick_panel_overlay.h"

#include "application/overlay/quick_panel_source.h"
#include "ui/table/filter_label_control.h"

namespace
{

// For the padding of a row and a scroll bar.
constexpr double room_beside_text = 48;

// Of the entry with the most bytes: measuring all would take too long in a list of thousands.
double width_of_longest(const std::vector<filter_entry>& entries, bool monospace)
{
    if (entries.empty())
        return 0;
    const SP<filter_label_control> label = make_quick_panel_label(monospace);
    label->text = std::ranges::max(entries, {}, [](const filter_entry& entry) { return entry.text.size(); }).text;
    return label->calculate_size().preferred.x;
}

} // namespace

void quick_panel_overlay::init(filter_window::handler* listener, std::unique_ptr<filter_source> source,
                               filter_window_state* state, settings_loader* loader, int selected, bool single_line,
                               bool monospace, std::function<void(int)> done)
{
    call_on_done(-1);
    on_done = std::move(done);
    text_width = width_of_longest(source->get_entries(), monospace);

    set_filter_window(make_sp<filter_window>(std::move(source), listener, state, loader,
                                             single_line ? compact_row_class : tall_row_class, selected));
    get_filter_window()->on_done = [this](int index) {
        chosen = index;
        hide();
    };
}

void quick_panel_overlay::show(const value&)
{
    if (get_filter_window())
        get_filter_window()->focus_field();
    else
        hide();
}

double quick_panel_overlay::wanted_width()
{
    return std::max(usual_width, text_width + room_beside_text + margin_size().x);
}

void quick_panel_overlay::call_on_done(int index)
{
    if (const std::function<void(int)> done = std::exchange(on_done, nullptr))
        done(index);
}
