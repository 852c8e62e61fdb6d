// Work for the main thread. Any thread may post, at any time; the items run once the loop does.
#pragma once

#include <functional>

class work_queue;

// Runs the function once on the main thread, after the delay. With 0 it runs on a later turn of the loop, behind all
// that is due already. Items go on running while a dialog is open; an exception that leaves one is logged.
void px_set_timeout(std::function<void()> function, int ms);
void px_set_timeout(void (*function)(void*), void* argument, int ms);

work_queue* px_get_work_queue();
