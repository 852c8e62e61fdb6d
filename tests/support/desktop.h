// The desktop of tools/with-desktop, as a user meets it: by keyboard and mouse, and by what is on the screen.
#pragma once

#include "px/color.h"
#include "px/geometry.h"
#include "tests/support/main_loop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

// Starts the platform layer, with the pointer out of the way in a corner, and closes all windows at the end.
class desktop_test : public testing::Test
{
protected:
    static constexpr char app_name[] = "Desktop Test";

    void SetUp() override;
    void TearDown() override;
};

// Runs a shell command while the main loop goes on, and answers its output without the last line feed. Throws when the
// command fails.
std::string run_command(const std::string& command);

// Makes real input from another process, such as "key ctrl+a" or "mousemove 10 20 click 1", and settles.
std::string xdotool(const std::string& arguments);

// Handles all that the X server has sent so far, and the window manager's first answer to it. A longer exchange, and
// GTK's next frame, take more: wait for those with run_until.
void settle();

// A piece of the screen, as the X server has it. Coordinates are device pixels.
class screen_picture
{
public:
    explicit screen_picture(recti area);

    int width() const { return size.x; }
    int height() const { return size.y; }
    color at(int x, int y) const;
    // The smallest rectangle around all pixels of another colour.
    recti ink_bounds(color background) const;
    bool operator==(const screen_picture&) const = default;

    // For people to look at: writes <name>.png into the folder that CORVANE_SCREENSHOTS names, if it names one.
    void save(const std::string& name) const;

private:
    vector2i size;
    std::vector<uint32_t> pixels;
};

// Gives the desktop another scale factor until the end of the scope.
class scoped_scale
{
public:
    explicit scoped_scale(int scale);
    ~scoped_scale();
};
