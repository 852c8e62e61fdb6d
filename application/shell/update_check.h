// Asks the build's update host, on a thread, whether there is a newer version, and offers its download page.
#pragma once

#include <string>

// The setting "update_check".
extern bool g_update_check;

// Does nothing in a build without a host.
void check_for_update(bool periodic);
// Called whenever a window gains the focus. Checks once a day, counted from the first call.
void maybe_check_for_update();

// The web address at which the host's reply offers a newer version, or nothing. An unusable reply is logged.
std::string offered_update_url(const std::string& reply);
