#include "application/panel/input_panel.h"

#include "application/panel/panel_parts.h"
#include "px/main_queue.h"
#include "ui/widgets/grid_container.h"
#include "ui/widgets/label_control.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_entry.h"
#include "zuradev/ui/control/widget_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

input_panel::input_panel(settings_loader* loader)
    : caption_label(new label_control({})), field(new zuradev_widget_control({ loader }, true))
{
    const auto grid = make_sp<grid_container>(1, 2);
    grid->row_weights[0] = grid->column_weights[1] = 1;
    grid->add_managed_child(caption_label, 0, 0);
    grid->add_managed_child(wrap_with_text_entry(field), 0, 1);
    add_child(make_panel_frame(grid));

    field->buffer()->addModifiedCallback(this, [this] {
        // A copy, since it may ask the next question.
        if (const text_callback on_change = asked.on_change)
            on_change(field->str());
    });
}

input_panel::~input_panel()
{
    field->buffer()->clearCallbacksByTag(this);
}

SP<TextBufferView> input_panel::setup(const std::wstring& caption, const std::wstring& text, text_callback on_done,
                                      text_callback on_change, std::function<void()> on_cancel)
{
    const SP<TextBuffer>& buffer = field->buffer();
    if (buffer->actionDepth() > 0)
        return nullptr;

    asked = { std::move(on_done), std::move(on_change), std::move(on_cancel) };
    buffer->setReadOnly(false);
    buffer->clear(false);
    field->reset_settings();
    caption_label->set_text(toUtf8(caption));
    if (!text.empty())
        field->set_text(toUtf8(text));
    field->mark_dirty();
    return field->view;
}

void input_panel::show(sheet*, const value&)
{
    field->acquire_input_focus();
}

void input_panel::hide()
{
    if (const question cancelled = std::exchange(asked, {}); cancelled.on_cancel)
        px_set_timeout(cancelled.on_cancel, 0);
}

bool input_panel::pre_handle_event(const px_event_t* event)
{
    if (!is_plain_enter(event))
        return dialog_panel_control::pre_handle_event(event);

    if (const question answered = std::exchange(asked, {}); answered.on_done)
        px_set_timeout([on_done = answered.on_done, text = field->str()] { on_done(text); }, 0);
    if (handler)
        handler->hide_panel();
    return true;
}
