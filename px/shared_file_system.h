#pragma once

class px_file_system;

// For readers that nobody hands a file system, such as the images of a text view. Start-up sets it.
inline px_file_system* g_fs = nullptr;
