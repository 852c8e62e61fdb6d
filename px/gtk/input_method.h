#pragma once

#include "px/gtk/native_window.h"
#include "px/input_client.h"

// Joins the desktop's input method to a window's input client. All typed text comes through here, composed or not.
class input_method
{
public:
    explicit input_method(px_window_t* window);
    // Call this before the window's widgets are destroyed.
    void disconnect();

    void focus_changed();

    bool is_composing() const { return composing; }
    // True when the input method has used the key.
    bool filter_key(GdkEventKey* event);
    void discard_composition();
    // Discards a dead key or a Compose sequence that waits for its next key, of which the user sees nothing.
    void discard_unseen_composition();
    // Discards a composition that was begun in another client than the one that has the focus now.
    void follow_client();

private:
    px_input_client* client() const;
    bool composes_unseen() const;
    void place_candidates();

    void on_preedit_changed();
    void on_preedit_end();
    void on_commit(const std::string& text);
    bool on_retrieve_surrounding();
    bool on_delete_surrounding(int offset, int count);

    px_window_t* const window;
    const c_ptr<GtkIMContext, g_object_unref> context;
    bool composing = false;
    const px_input_client* composing_in = nullptr; // only ever compared: it may have gone
};
