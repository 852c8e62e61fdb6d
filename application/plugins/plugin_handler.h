#pragma once

#include "zuradev/ui/control/text_control_handler.h"

class plugin_loader;

// Brings a text control's events and questions to the plugins. They may close the control, and so delete its handler,
// during any of these calls.
class plugin_handler final : public zuradev_text_control::handler
{
public:
    // Both are borrowed.
    plugin_handler(plugin_loader* loader, zuradev_text_control* text_control);
    ~plugin_handler() override;

    void create_commands(command_list* commands) override;

    void on_new() override;
    void on_clone() override;
    void on_close() override;
    void on_modified() override;
    void on_selection_modified() override;
    void on_load() override;
    void on_pre_save() override;
    void on_post_save() override;
    void on_activated() override;
    void on_deactivated() override;

    bool on_query_context(const context_match* condition) override;
    void on_query_completions(const std::string& prefix, const std::vector<int64_t>& locations,
                              std::vector<completion_record>* completions, unsigned* flags) override;

private:
    SP<TextBufferView> get_view() const;
    SP<TextBuffer> get_text_buffer() const;

    plugin_loader* const loader;
    zuradev_text_control* const text_control;
};
