#include "application/overlay/show_filter_window.h"

#include "application/overlay/filter_window_state.h"
#include "ui/input/input_automata.h"
#include "ui/input/pointer_automata.h"
#include "ui/theme/themed_container_control.h"
#include "ui/window/window.h"

namespace
{

constexpr point first_size = { 600, 400 };

// A remembered size comes from a file.
constexpr double min_extent = 100;
constexpr double max_extent = 8192;

point initial_size(const filter_window_state* state)
{
    const auto is_usable = [](double extent) { return extent >= min_extent && extent <= max_extent; };
    return state && is_usable(state->width) && is_usable(state->height) ? point{ state->width, state->height }
                                                                        : first_size;
}

// The root of the dialog, which notes every size that the user gives it.
class chooser_frame final : public themed_container_control
{
public:
    chooser_frame(SP<control> content, filter_window_state* state)
        : themed_container_control("popup_control", std::move(content)), state(state)
    {}

    void on_layout() override
    {
        themed_container_control::on_layout();
        if (!state)
            return;
        state->width = bounds().width();
        state->height = bounds().height();
    }

    filter_window_state* state;
};

// A new window stands in the middle of the main screen, which need not be the one where the user is at work.
void place_over(px_window_t* parent, px_window_t* dialog)
{
    const point room = px_window_size(parent) - px_window_size(dialog);
    const point offset = { std::max(0.0, std::floor(room.x / 2)), std::max(0.0, std::floor(room.y / 2)) };
    px_set_window_position(dialog, px_window_position(parent) + offset, false);
}

} // namespace

int show_filter_window(window* parent, settings_loader* loader, filter_window::handler* listener,
                       filter_window_state* state, int selected, const char* caption,
                       std::vector<filter_entry>* entries, std::unique_ptr<memory_arena> arena)
{
    auto source = std::make_unique<filter_source>(*entries, std::move(arena), quick_panel_class);
    const auto chooser = make_sp<filter_window>(std::move(source), listener, state, loader, tall_row_class, selected);
    chooser->use_dark_field();
    const auto frame = make_sp<chooser_frame>(chooser, state);

    const point size = initial_size(state);
    window* const dialog = window::create(parent, size.x, size.y, caption, px_window_secondary | px_window_modal, frame,
                                          parent ? parent->get_theme() : nullptr);
    if (!dialog)
        return -1;
    if (parent)
    {
        place_over(parent->px_window(), dialog->px_window());
        dialog->get_input_automata()->set_binding_map(parent->get_input_automata()->get_binding_map());
        dialog->get_pointer_automata()->set_binding_map(parent->get_pointer_automata()->get_binding_map());
    }

    int chosen = -1;
    chooser->on_done = [&](int index) {
        chosen = index;
        px_stop_modal_window(chooser->get_px_window(), index);
    };
    chooser->focus_field();
    px_run_modal_window(dialog->px_window());

    // The dialog's controls may outlast this call.
    chooser->end();
    frame->state = nullptr;
    return chosen;
}
