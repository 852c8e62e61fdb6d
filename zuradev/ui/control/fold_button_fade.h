#pragma once

// How much is seen of the fold buttons, which come when the pointer rests over the gutter and fade when it leaves.
// Times are those of time_now_seconds.
class fold_button_fade
{
public:
    // The speed is in points a second. A fast pointer may be only passing, so the buttons wait a moment.
    void pointer_over_gutter(double speed, double now);
    void pointer_elsewhere(double now);

    // Answers the opacity at that time.
    float advance(double now);

    bool is_hidden() const { return state == phase::hidden; }
    bool is_changing() const { return state == phase::waiting || state == phase::fading; }

private:
    enum class phase
    {
        shown,
        waiting,
        fading,
        hidden,
    };

    phase state = phase::hidden;
    double since = 0;
};
