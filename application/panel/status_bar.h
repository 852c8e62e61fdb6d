#pragma once

#include "application/sheet/sheet.h"
#include "px/timer.h"
#include "ui/theme/themed_container_control.h"

class catalogue;
class label_control;

// The line at the bottom of a window: the latest message, or else where the caret is; the indentation; the grammar.
class status_bar final : public themed_container_control
{
public:
    status_bar();
    ~status_bar() override;

    // Shows the state of that sheet; null for none.
    void sheet_changed(sheet* next);
    // The message stays for a few seconds.
    void show_message(const std::string& text);
    // Also paints it before returning, for work that keeps the main loop waiting.
    void show_at_once(const std::string& text);

    // The three texts, from the left, as they are drawn next.
    std::vector<std::string> get_texts();

    void on_layout() override;
    void on_child_size_dirty(control* child) override;

private:
    void leave_view();
    void show_menu(const char* file_name, point position);

    SP<TextBufferView> view;
    const catalogue* packages = nullptr;
    std::string message;
    px_timer message_timer;
    const SP<label_control> status_label;
    const SP<label_control> indentation_label;
    const SP<label_control> syntax_label;
};

// Passes every status message to all bars.
class status_bar_notifier
{
public:
    static void add(status_bar* bar);
    static void remove(status_bar* bar);
};
