// Brings the lines of the log, from whichever thread, to listeners on the main thread. They come in their order, and
// always on a later turn of the main loop.
#pragma once

#include "base/log.h"

// To be called at the very start of the program. The lines are kept until the first listener comes.
void start_recording_log_history();

// The listener is borrowed. The first one gets the recorded lines at once.
void add_funnel_listener(log_listener* listener);
void remove_funnel_listener(log_listener* listener);
