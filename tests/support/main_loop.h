// Runs the main loop from a test or a benchmark. It needs no display, and with one it serves the windows too.
#pragma once

#include "px/file_system.h"

#include <chrono>
#include <functional>

// Starts the main queue, the file system and the textures, unless they run already. The functions below do so too.
px_file_system* start_main_loop();

// Runs the loop until the condition holds, which another thread or process may bring about. False when time is up.
[[nodiscard]] bool run_until(const std::function<bool()>& condition,
                             std::chrono::milliseconds timeout = std::chrono::seconds(30));

// Runs the loop until nothing is due and the file system has delivered all that it was asked for, including what those
// deliveries have started. Delayed items stay. Throws when that never comes about.
void drain_main_queue();

// Runs the loop for that long: to give something that should not happen its chance, never to wait for what should.
void run_for(std::chrono::milliseconds time);
