#pragma once

// When overlay scroll bars are seen: from a scroll on, while a gesture lasts or the pointer is on one of them, and for
// a moment afterwards. Times are those of time_now_seconds.
class overlay_fade
{
public:
    // Shows the bars, since something has scrolled.
    void flash(double now);
    // Keeps bars that are shown from fading, and shows no others.
    void prolong(double now);
    void set_gesture(bool in_progress, double now);
    void count_pointer(bool entered, double now);

    // Moves on to that time, and answers the opacity of the pucks.
    float advance(double now);
    // Whether time alone will change the opacity.
    bool is_running() const { return bar_visibility != visibility::hidden && !is_held(); }
    // Whether the pointer has been on a bar since they were shown; that one then has its track too.
    bool shows_track() const { return bar_visibility == visibility::with_track; }

private:
    enum class visibility
    {
        hidden,
        pucks,
        with_track,
    };

    bool is_held() const { return in_gesture || bars_under_mouse > 0; }

    visibility bar_visibility = visibility::hidden;
    bool in_gesture = false;  // of a touchpad
    int bars_under_mouse = 0; // a puck counts beside its bar
    double fade_start = 0;
};
