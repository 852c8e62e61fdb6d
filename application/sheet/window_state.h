#pragma once

#include "ui/settings/settings.h"

class filter_state;

// What a window hands down to each of its sheets.
struct window_state
{
    filter_state* auto_complete_state = nullptr;
    SP<settings> project_settings;
    SP<settings> mode_settings;
};
