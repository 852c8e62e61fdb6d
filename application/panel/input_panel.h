#pragma once

#include "application/panel/dialog_panel_control.h"

class label_control;
class settings_loader;
class TextBufferView;
class zuradev_widget_control;

// The bottom panel with a caption and one field, in which a plugin asks for a text.
class input_panel final : public dialog_panel_control
{
public:
    using text_callback = std::function<void(const std::wstring&)>;

    explicit input_panel(settings_loader* loader);
    ~input_panel() override;

    // Answers the field's view; or null, with nothing changed, while its text is being edited. The functions may be
    // empty, and replace those of the last question. One of on_done and on_cancel runs, on a later turn.
    SP<TextBufferView> setup(const std::wstring& caption, const std::wstring& text, text_callback on_done,
                             text_callback on_change, std::function<void()> on_cancel);

    void show(sheet* shown, const value& args) override;
    void hide() override;
    void sheet_changed(sheet*) override {}

    bool pre_handle_event(const px_event_t* event) override;

private:
    // The field has one line, however long its text is.
    double natural_height() override { return calculate_size().min.y; }

    struct question
    {
        text_callback on_done;
        text_callback on_change;
        std::function<void()> on_cancel;
    };

    const SP<label_control> caption_label;
    const SP<zuradev_widget_control> field;
    question asked;
};
