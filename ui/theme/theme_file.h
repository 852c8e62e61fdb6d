#pragma once

#include "ui/theme/rule.h"

#include <functional>

class settings;

// Answers the id of the texture at a path that a rule names.
using texture_finder = std::function<unsigned(const char* path)>;

// The rules of a theme file whose conditions the settings meet; null settings have no keys. What is wrong in the file
// is logged and left out.
std::vector<rule> read_theme_file(const value& file, const settings* conditions, const texture_finder& find_texture);
