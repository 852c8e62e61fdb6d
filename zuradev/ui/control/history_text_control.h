#pragma once

#include "ui/model/history_list.h"
#include "zuradev/ui/control/widget_control.h"

// A field in which the keys Up and Down go through what has been entered before.
class history_text_control : public zuradev_widget_control, public history_list::listener
{
public:
    // The list must outlive the field.
    history_text_control(history_list* history, text_control_init_data init, bool newlines_allowed);
    ~history_text_control() override;

    // After the newest entry comes what the user typed last, until something is committed.
    void select_older_entry() { step(1); }
    void select_newer_entry() { step(-1); }

    bool pre_handle_event(const px_event_t* event) override;
    void entry_committed(bool clear_text) override;

private:
    static constexpr int own_text = -1;

    void step(int towards_older);

    history_list* const history;
    int entry_index = own_text;
    std::string saved_text; // the user's own, while an entry is shown
};
