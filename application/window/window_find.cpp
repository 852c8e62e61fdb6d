#include "application/window/window_find.h"

#include "application/find/find_panel.h"
#include "application/window/edit_window.h"
#include "application/window/find_in_files_panel.h"
#include "application/window/panel_host.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"

namespace
{

constexpr std::pair<const char*, find_panel_mode> find_panels[] = {
    { "find", find_panel_mode::find },
    { "incremental_find", find_panel_mode::incremental_find },
    { "replace", find_panel_mode::replace },
};

void open_result_location(const std::string& path, int line, int column, const SP<edit_window::reference>& target)
{
    // A number that is negative would count as part of the name.
    const std::string place =
        path + ':' + std::to_string(std::max(line, 0)) + ':' + std::to_string(std::max(column, 0));
    if (const SP<edit_window> w = target->window)
        w->open_file(place, FileEncoding::Undefined, -1, ENCODED_POSITION);
}

} // namespace

window_find::window_find(edit_window& owner) : owner(owner) {}

window_find::~window_find() = default;

void window_find::add_panels()
{
    settings_loader* const loader = owner.services().loader;
    for (const auto& [name, mode] : find_panels)
        owner.panels().add(name, make_sp<find_panel>(mode, &state, loader));
    owner.panels().add("find_in_files", make_sp<find_in_files_panel>(&owner, &state, loader));
}

bool window_find::is_find_panel_open() const
{
    return dynamic_cast<find_panel*>(owner.panels().current_panel()) != nullptr;
}

void window_find::find_helper(const std::function<void()>& operation, bool close_panel)
{
    const SP<sheet> shown = owner.get_selected_sheet(true);
    if (!shown)
        return;
    state.set_current_view(shown->get_view(), is_find_panel_open());
    operation();
    if (close_panel && is_find_panel_open())
        owner.hide_panel();
}

void window_find::set_find_pattern(const std::string& pattern)
{
    state.find_string.set(fromUtf8(pattern));
}

void window_find::maybe_set_as_result_buffer(zuradev_text_control* text)
{
    if (view_setting<std::string>(text->view, "result_file_regex").empty())
        return;
    text->result_callback = [target = owner.get_reference()](const std::string& path, int line, int column) {
        open_result_location(path, line, column, target);
    };
    result_buffer = text;
}

void window_find::step_through_results(bool forward)
{
    if (const SP<zuradev_text_control> results = result_buffer)
        results->find_next_result(forward);
}

void window_find::forget(const sheet& closing)
{
    if (state.current_view() == closing.get_view())
        state.set_current_view(nullptr, is_find_panel_open());
    if (result_buffer.get() == closing.get_view_control())
        result_buffer.reset();
}
