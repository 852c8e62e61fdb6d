#pragma once

#include "px/color.h"
#include "ui/control/control.h"
#include "ui/model/observable.h"

#include <deque>

class table_data_source;
class themed_control;

// Every control in every state, laid out like the editor's window, for people to look at and for tests of the theme.
class gallery : public control
{
public:
    static constexpr point size = { 1240, 680 };

    gallery();
    ~gallery() override;

    // What the editor does with the background of its colour scheme.
    void set_background(color page);
    // Puts on the states that otherwise need the pointer. Rows and tabs are there once it is laid out in a window.
    void show_states();

    // The first control of that theme class. Throws when there is none.
    control* find(std::string_view theme_class, uint64_t states = 0);

private:
    template <class Source, class... Args>
    Source* make_source(Args&&... args);

    SP<control> make_side_bar();
    SP<control> make_tabs();
    SP<control> make_text_area();
    SP<control> make_overlay();
    SP<control> make_command_list();
    SP<control> make_completions();
    SP<control> make_find_panel();
    SP<control> make_field(const char* text);

    SP<control> editor; // all but what has a window of its own
    std::vector<std::unique_ptr<table_data_source>> sources;
    std::deque<observable<bool>> options;
    std::vector<themed_control*> fields;
};
