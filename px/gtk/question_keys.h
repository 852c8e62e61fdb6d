// A question or a message may open while somebody types. What they go on typing is no answer: it belongs to the text
// that had the keys, and reaches it when the question has closed. Nothing is guessed from pauses, only from the keys:
//
// - Escape, Alt with the letter of a button, and the mouse always answer.
// - Enter, Tab and, where there is a choice, left and right do so until something has been typed. A question's default
//   button destroys nothing, so an Enter that was typed on does no harm either.
// - A shortcut that edits the text or moves its caret is typing too. Any other does nothing, and if it may have led
//   elsewhere, what follows is dropped.
#pragma once

#include "px/gtk/event_gate.h"
#include "px/gtk/native_window.h"

#include <vector>

class px_input_client;

// Chooses the keys for one question, for as long as that is open.
class question_keys
{
public:
    enum class side_arrows
    {
        are_typed,
        choose_a_button,
    };

    question_keys(GtkWindow* question, side_arrows arrows);
    question_keys(const question_keys&) = delete;
    question_keys& operator=(const question_keys&) = delete;
    ~question_keys();

    // For every press of a key that is no modifier. False when the question is to get it, or none is open.
    static bool keep_from_question(GdkEvent* key);
    // A click into the question shows that it has been seen.
    static void take_click(const GdkEventButton& click);
    // For a quit, which does not wait for an answer.
    static void type_at_once();

private:
    bool is_answer(const GdkEventKey& key) const;
    bool keep(GdkEvent* key);
    void hand_over_typing();

    GtkWindow* const question;
    const side_arrows arrows;
    question_keys* const outer; // of one that has been answered already

    const std::weak_ptr<px_window_t> window;
    const std::weak_ptr<px_input_client> text;
    std::vector<event_ptr> typed;
};
