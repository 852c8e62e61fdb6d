#pragma once

#include "ui/model/observable.h"
#include "zuradev/ui/control/history_text_control.h"

// Holds the history of a find_field. As its first base class, it outlasts the one that listens to the history.
struct history_share
{
    const std::shared_ptr<history_list> shared_history;
};

// A field of a find panel. It shows a text that others may change too, and changes that when it is edited.
class find_field final : private history_share, public history_text_control
{
public:
    // The text is borrowed, and not touched once the field has left its window.
    find_field(observable<std::wstring>* text, std::shared_ptr<history_list> history, settings_loader* loader);
    ~find_field() override;

    // Gives the field the focus, and selects all of its text.
    void start_editing();

private:
    void show_text();

    observable<std::wstring>* const text;
    observer text_observer;
    bool showing_text = false;
};
