#include "zuradev/ui/control/widget_control.h"

#include "base/unicode.h"
#include "ui/settings/settings_loader.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Later ones win. The application puts the theme's own file behind the last.
constexpr const char* settings_files[] = {
    "Base File.corvane-settings",
    "Preferences.corvane-settings",
    "Widget.corvane-settings",
    "Widget - Theme.corvane-settings",
};

constexpr double most_lines_in_sight = 5;

} // namespace

zuradev_widget_control::zuradev_widget_control(text_control_init_data init, bool newlines_allowed)
    : zuradev_text_control(make_sp<TextBuffer>(), init), newlines_allowed(newlines_allowed)
{
    reset_settings();
}

int64_t zuradev_widget_control::window_to_position(point in_window) const
{
    const point in_view = view->screenToView(in_window - text_origin());
    return view->viewToPoint({ in_view.x, std::clamp(in_view.y, 0.0, std::max(0.0, view->viewExtents().y - 1)) });
}

control_size zuradev_widget_control::calculate_size()
{
    control_size size = zuradev_text_control::calculate_size();
    if (newlines_allowed)
        size.min.y *= std::clamp(std::round(view->viewExtents().y / view->lineHeight()), 1.0, most_lines_in_sight);
    return size;
}

void zuradev_widget_control::reset_settings()
{
    const auto layer = make_sp<settings>();
    for (const char* name : settings_files)
        layer->add_parent(loader->load_settings(name));
    view->options(layer);
}

std::string zuradev_widget_control::get_text() const
{
    const std::wstring text = str();
    return convert_wstring_to_utf8_replacing(text.data(), text.size());
}

void zuradev_widget_control::set_text(const_substring text)
{
    const ScopedAction action("", buffer());
    buffer()->eraseCharacters({ 0, buffer()->size() });
    // Raw: a tab in a text to search for is a tab, whatever the preferences say of indentation.
    buffer()->insertCharacters(0, fromUtf8(text), true);

    const int64_t end = buffer()->size();
    view->mutableSelectionSet() = SelectionSet({ end, end });
    if (view->viewport.width > 0)
        translateViewToShowPoint(view, end, false);
}
