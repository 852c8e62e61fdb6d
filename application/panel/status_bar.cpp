#include "application/panel/status_bar.h"

#include "application/sheet/text_sheet.h"
#include "base/unicode.h"
#include "px/event.h"
#include "px/paint_at_once.h"
#include "ui/control/size_change.h"
#include "ui/settings/setting_or.h"
#include "ui/widgets/grid_container.h"
#include "ui/widgets/label_control.h"
#include "ui/window/menu_file.h"
#include "ui/window/menu_loader.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr int message_duration_ms = 4000;
constexpr double gap_between_texts = 24;
constexpr size_t most_visible_bytes = 4000; // of a text that may be megabytes long, and would take seconds to measure

// A long text fades out, and does not push its neighbours out.
class yielding_label final : public fading_label_control
{
public:
    control_size calculate_size() override
    {
        const point size = text_size();
        return { { 0, size.y }, { control_size::unbounded, size.y }, { 0, size.y } };
    }
};

class clickable_label final : public label_control
{
public:
    explicit clickable_label(std::function<void(point)> on_press) : label_control({}), on_press(std::move(on_press)) {}

    bool handle_event(const px_event_t* event) override
    {
        const px_mouse_button_event_t& press = event->mouse_button;
        if (event->type != px_event_type::mouse_button || press.action == px_button_action_t::released)
            return false;
        on_press({ press.x, press.y });
        return true;
    }

private:
    const std::function<void(point)> on_press;
};

std::string status_text(const TextBufferView& view)
{
    std::wstring text = view.selectionDescription();
    for (const auto& [key, entry] : view.statusEntries)
        if (!entry.empty())
            text += (text.empty() ? L"" : L", ") + entry;
    return convert_wstring_to_utf8_replacing(text.data(), text.size());
}

std::string indentation_text(const TextBufferView& view)
{
    const BufferOptions& options = view.buffer()->options;
    return (options.translateTabsToSpaces ? "Spaces: " : "Tab Size: ") + std::to_string(options.tabSize);
}

std::string syntax_text(const TextBufferView& view)
{
    return toUtf8(SyntaxManager::instance()->nameForSyntaxFile(setting_or<std::wstring>(*view.options(), "syntax")));
}

tagged_list<status_bar*>& all_bars()
{
    static auto& bars = *new tagged_list<status_bar*>;
    return bars;
}

} // namespace

status_bar::status_bar()
    : status_label(new yielding_label),
      indentation_label(new clickable_label([this](point p) { show_menu("Indentation.corvane-menu", p); })),
      syntax_label(new clickable_label([this](point p) { show_menu("Syntax.corvane-menu", p); }))
{
    set_theme_class_name("status_bar");
    const auto grid = make_sp<grid_container>(1, 3);
    grid->horizontal_margin = grid->vertical_margin = 0;
    grid->spacing = gap_between_texts;
    grid->column_weights[0] = 1;
    grid->add_managed_child(status_label, 0, 0, align_left);
    grid->add_managed_child(indentation_label, 0, 1);
    grid->add_managed_child(syntax_label, 0, 2);
    add_child(grid);
    status_bar_notifier::add(this);
}

status_bar::~status_bar()
{
    status_bar_notifier::remove(this);
    leave_view();
}

void status_bar::sheet_changed(sheet* next)
{
    leave_view();
    mark_layout_dirty();
    if (!next)
        return;

    view = next->get_view();
    packages = as_text_sheet(next)->get_catalogue();
    // The texts are made once a frame, however many changes come, and not at all while the bar is hidden.
    const auto outdated = [this] { mark_layout_dirty(); };
    view->buffer()->addModifiedCallback(this, outdated);
    view->buffer()->addSelectionModifiedCallback(this, outdated);
    view->buffer()->addFileLoadedCallback(this, outdated, false);
    view->addStatusCallback(this, outdated);
    view->addSettingsChangedCallback(this, outdated);
}

void status_bar::leave_view()
{
    if (const SP<TextBufferView> left = std::exchange(view, nullptr))
    {
        left->buffer()->clearCallbacksByTag(this);
        left->clearCallbacksByTag(this);
    }
}

void status_bar::show_message(const std::string& text)
{
    message = text;
    mark_layout_dirty();
    const auto expire = [this] {
        message.clear();
        mark_layout_dirty();
    };
    message_timer.start(expire, message_duration_ms);
}

void status_bar::show_at_once(const std::string& text)
{
    show_message(text);
    update_layout();
    const rect area = clipped_window_space_bounds();
    if (px_window_t* const shown_in = get_px_window())
        px_paint_rect_at_once(shown_in, int(area.x1), int(area.y1), int(std::ceil(area.x2)), int(std::ceil(area.y2)));
}

std::vector<std::string> status_bar::get_texts()
{
    update_layout();
    return { status_label->get_text(), indentation_label->get_text(), syntax_label->get_text() };
}

void status_bar::on_layout()
{
    std::string status = message.empty() && view ? status_text(*view) : message;
    if (status.size() > most_visible_bytes)
        status = replace_invalid_utf8(status.substr(0, most_visible_bytes));
    std::ranges::replace(status, '\n', ' ');
    status_label->set_text(status);
    indentation_label->set_text(view ? indentation_text(*view) : "");
    syntax_label->set_text(view ? syntax_text(*view) : "");
    themed_container_control::on_layout();
}

// The text changes with every key, and that must not lay out the whole window.
void status_bar::on_child_size_dirty(control*)
{
    if (calculate_size().preferred.y != bounds().height())
        report_size_change(this);
}

void status_bar::show_menu(const char* file_name, point position)
{
    value items;
    if (!view || !g_menu_loader || !load_value_for_menu(file_name, packages, &items))
        return;

    menu_item_t written, complete;
    load_menu_from_value(items, &written);
    g_menu_loader->build_menu(written, &complete);
    // Its commands go along the focus, and are meant for the document, not for the field of a panel.
    if (view->control)
        view->control->acquire_input_focus();
    px_show_popup_menu(get_px_window(), position, std::move(complete));
}

void status_bar_notifier::add(status_bar* bar)
{
    all_bars().add(bar, bar);
    NotificationManager::instance()->setOnStatusMessage(
        [](const std::string& text) { all_bars().for_each([&](status_bar* each) { each->show_message(text); }); });
}

void status_bar_notifier::remove(status_bar* bar)
{
    all_bars().remove(bar);
}
