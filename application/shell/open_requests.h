// What the editor does when it is asked from outside to open something, and which window gets it.
#pragma once

#include <functional>
#include <string>
#include <vector>

class window_list;
struct command_line;

// False, after a line in the log, for bytes that are no command line.
[[nodiscard]] bool read_command_line_blob(size_t size, const char* data, command_line* out);

// Opens the files in the last window, unless the request calls for a new one and that window is in use; then runs the
// commands there. The function is called once for each entry of the file list: when its document closes, or at once
// when it became none. It is null when nobody waits.
void open_command_line(window_list& windows, const command_line& cl, const std::function<void()>& on_file_closed);

// For the desktop's own requests. Each project file gets a window, and the last of these the other paths. A window that
// has all of them open already is only brought to the front.
void open_documents(window_list& windows, std::vector<std::string> paths);
