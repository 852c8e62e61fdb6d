// The gutter's icons and the fold marker: images of the default theme, loaded once and kept. Main thread only.
#pragma once

#include <functional>
#include <string>

inline constexpr const char* foldMarkerImage = "fold";

// Their size in points.
inline constexpr double themeImageSize = 16;

// The texture of the image with that name, or 0 while it is being read. In that case the function, if there is one, is
// called as soon as it is there.
unsigned themeImage(const std::string& name, std::function<void()> whenLoaded = {});
