#pragma once

#include "px/geometry.h"

#include <X11/Xlib.h>
#include <X11/extensions/XShm.h>

#include <cstdint>
#include <memory>

// The pixels of a picture, in memory that the X server reads by itself. So they get to a window in a single copy.
class shared_pixels
{
public:
    static constexpr int depth = 24; // of the windows and pixmaps that pixels can be sent to

    // Null when the server cannot do that, as when it runs on another machine.
    static std::unique_ptr<shared_pixels> allocate(size_t count);
    shared_pixels(const shared_pixels&) = delete;
    ~shared_pixels();

    size_t size() const { return count; }
    // To be written to. Waits until the server has read all that it was sent.
    uint32_t* prepare();
    // Of a picture with rows of that length, sends a part to a place in a window or pixmap.
    void send(int stride, recti part, Drawable target, vector2i place);
    // Gives the memory back to the system until it is next written to. The pixels are lost.
    void discard();

private:
    shared_pixels(size_t count, XShmSegmentInfo segment) : count(count), segment(segment) {}

    const size_t count;
    XShmSegmentInfo segment;
    unsigned long last_sent = 0; // the serial number of the request
};
