// Keys that were typed for a text which could not take them at that time, because it was still being read or searched,
// or behind a question. They wait for that text, and are gone when it is.
#pragma once

#include "px/gtk/event_gate.h"

#include <deque>

class px_input_client;
struct px_window_t;

// The text that has the keys. Null when that is something else, or a dialog or a menu is open.
px_input_client* text_in_front();
// The same, but looks past dialogs and menus.
px_input_client* focused_text();

// False while the text is being read, or a px_awaited_work goes on in it.
bool is_ready_for_keys(px_input_client* text);
// Until then. It gets them wherever the focus is, before anything else can move its caret.
void keep_until_ready(px_input_client* text, const GdkEvent& key);
bool is_typing_waiting();
// False when there was none.
bool forget_typing(const px_input_client* text);
bool is_work_awaited();
// False when there is none.
bool stop_awaited_work(const px_input_client* text);

// What somebody has done at a question that was not for it. It waits until no dialog is open.
struct input_past_dialogs
{
    std::weak_ptr<px_window_t> window;
    std::weak_ptr<px_input_client> text;
    std::vector<event_ptr> typed;      // for that text; dropped when its window shows another one by then
    std::vector<event_ptr> since_turn; // after they had turned to something else
};
void keep_past_dialogs(input_past_dialogs input);
// For the next question: it comes before what is done at that.
std::vector<event_ptr> take_back_since_turn();
// For a quit, which answers the dialogs itself: the text gets them now.
void type_past_dialogs();

// Hands over what can be. The keys for the text in front go before the others.
void return_typing(std::deque<event_ptr>* events);
