// A question or a message may open while somebody types. What they go on typing is no answer, and has its effect when
// the question has closed. Nothing is guessed from pauses, only from the keys:
//
// - Escape, Alt with the letter of a button, and the mouse always answer.
// - Enter, Tab and, where there is a choice, left and right do so until something has been typed. A question's default
//   button destroys nothing, so an Enter that was typed on does no harm either.
// - All other keys wait, shortcuts too. When there is no letter among them, nobody has typed on, and they do nothing.
// - They are for the text that would have had them, with all that follows a shortcut which leads elsewhere, and are
//   dropped if the answer closes it. A shortcut that saves it is left out, since it would mostly lead to the next
//   question.
// - Whoever had already turned to something else, with a click or to another window, before the question could open,
//   goes on there. Whoever does so later finds the question there, and goes on typing for the text in that window.
#pragma once

#include "px/gtk/kept_typing.h"
#include "px/gtk/native_window.h"

// Chooses the keys for the question that is open, until it is answered.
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

    // For every press of a key that is no modifier. False when GTK is to deliver it.
    static bool keep_from_question(GdkEvent* key);
    // For a window that has got the focus, where the question comes along.
    static void follow_focus(const GdkEventFocus& change);
    // A click into the question shows that it has been seen.
    static void take_click(const GdkEventButton& click);
    // For a quit. When something has been typed at the question, that ends, and answers true.
    static bool give_way_to_typing();

    // Where somebody has gone before the question could open. Null when they have stayed.
    px_window_t* window_turned_to() const;

private:
    bool has_typed_on() const;
    bool may_answer(const GdkEventKey& key) const;
    bool keep(GdkEvent* key);
    void follow_text();
    void put_typing_aside();
    void put_aside(std::vector<event_ptr> keys);
    void hand_over_typing();

    GtkWindow* const question;
    const side_arrows arrows;

    std::weak_ptr<px_window_t> behind;   // it: the one where somebody types on
    std::weak_ptr<px_input_client> text; // there, for what is typed
    std::vector<event_ptr> typed;        // and perhaps meant as an answer
    std::vector<event_ptr> since_turn;   // surely not for the question
};
