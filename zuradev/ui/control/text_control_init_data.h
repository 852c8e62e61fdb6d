#pragma once

class filter_state;
class settings_loader;

// What every text control borrows from the application.
struct text_control_init_data
{
    settings_loader* loader = nullptr;
    filter_state* auto_complete_state = nullptr; // the completions that the user has chosen; null for panel fields
};
