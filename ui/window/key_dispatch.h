#pragma once

#include "ui/control/control.h"
#include "ui/input/input_automata.h"

// Takes a window's keys, characters and commands along its input focus, through the key bindings.
//
// Characters that the bindings hold back, since they may begin a sequence, are predicted: the focused control shows
// them at once, and takes them back if the sequence is completed.
class key_dispatch
{
public:
    explicit key_dispatch(window& owner);

    // Takes a key or a character. Like handle_command, it answers whether somebody has used that.
    bool handle_key(const px_event_t& event);
    bool handle_command(const std::string& text);

    void clear_input_state();

    input_automata automata;

private:
    bool match_and_deliver(const input_event& event);
    bool deliver_plain(const input_event& event);
    bool deliver_command(const match_result& result);

    void predict_buffered_characters();
    // Takes from the results what the prediction has typed already.
    void resolve_prediction(std::vector<match_result>* results);
    void end_prediction(ui_message verdict);

    window& owner;
    int64_t last_key_time = 0;
    SP<control> prediction_control;
    size_t predicted = 0; // how many of the buffered characters it shows
};
