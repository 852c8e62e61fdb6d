#pragma once

#include <cstdint>

// The desktop's window that has the focus now, usually the terminal, to be brought back later. Without a display or a
// window manager it does nothing.
class active_window
{
public:
    active_window();
    void activate() const;

private:
    uint32_t window = 0;
};
