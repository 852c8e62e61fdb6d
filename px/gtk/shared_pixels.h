#pragma once

#include "px/geometry.h"

#include <X11/Xlib.h>
#include <X11/extensions/XShm.h>

#include <cstdint>
#include <memory>

// Memory for pixels that the X server reads by itself. So they get to a window in a single copy.
class shared_pixels
{
public:
    static constexpr int depth = 24; // of the windows and pixmaps that pixels can be sent to

    // Null when the server cannot do that, as when it runs on another machine.
    static std::unique_ptr<shared_pixels> allocate(size_t capacity);
    shared_pixels(const shared_pixels&) = delete;
    ~shared_pixels();

    // Answers room for a picture, which is to be sent before more is taken. When no room is left it starts again from
    // the front, after the server has read what it was sent.
    uint32_t* take(size_t count);
    // Sends a part of a picture to a place in a window or pixmap. The picture fills such room and has the given size.
    void send(const uint32_t* picture, vector2i size, recti part, Drawable target, vector2i place);

private:
    shared_pixels(size_t capacity, XShmSegmentInfo segment) : capacity(capacity), segment(segment) {}

    const size_t capacity;
    XShmSegmentInfo segment;
    size_t taken = 0;
    unsigned long last_sent = 0; // the serial number of the request
};
