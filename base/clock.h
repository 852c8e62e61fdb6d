#pragma once

#include <cstdint>

// Time since 2000-01-01 00:00 UTC. The date is read once and monotonic time is added from then on, so setting the
// system's clock disturbs no timer.
double time_now_seconds();
int64_t time_now_milliseconds();

// The start of a day on that clock. A date that does not exist throws std::out_of_range.
double time_at_date_in_seconds(int year, int month, int day);

// A monotonic counter for short intervals.
uint64_t timestamp_now();
double timestamp_to_seconds(int64_t delta);
