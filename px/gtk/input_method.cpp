#include "px/gtk/input_method.h"

#include "base/log.h"
#include "base/unicode.h"
#include "px/gtk/run_loop.h"
#include "px/gtk/window_signals.h"

namespace
{

constexpr int64_t surrounding_length = 100; // characters on either side of the caret

bool is_control_character(char32_t c)
{
    return c < 0x20 || c == 0x7F;
}

// What typing would replace. To the input method the text around it is all there is.
px_range_t insertion_range(px_input_client* client)
{
    return client->has_marked_range() ? client->marked_range() : client->selected_range();
}

} // namespace

input_method::input_method(px_window_t* window) : window(window), context(gtk_im_multicontext_new())
{
    GtkIMContext* im = context.get();
    connect_signal(window, window->view, "realize",
                   [=] { gtk_im_context_set_client_window(im, gtk_widget_get_window(window->view)); });

    // An input method in another process speaks whenever the loop runs.
    connect_signal(window, im, "preedit-changed",
                   [this] { run_unless_held(this->window, [this] { on_preedit_changed(); }); });
    connect_signal(window, im, "preedit-end", [this] { run_unless_held(this->window, [this] { on_preedit_end(); }); });
    connect_signal(window, im, "commit", [this](const char* text) {
        run_unless_held(this->window, [this, kept = std::string(text)] { on_commit(kept); });
    });
    connect_signal(window, im, "retrieve-surrounding",
                   [this] { return !work_hold::active() && on_retrieve_surrounding(); });
    connect_signal(window, im, "delete-surrounding", [this](int offset, int count) {
        return !work_hold::active() && on_delete_surrounding(offset, count);
    });
}

void input_method::disconnect()
{
    if (window->focused)
        gtk_im_context_focus_out(context.get());
    gtk_im_context_set_client_window(context.get(), nullptr);
}

void input_method::focus_changed()
{
    if (window->focused)
        return gtk_im_context_focus_in(context.get());
    gtk_im_context_focus_out(context.get());
    discard_composition();
}

bool input_method::filter_key(GdkEventKey* event)
{
    if (event->type == GDK_KEY_PRESS)
        place_candidates();
    return gtk_im_context_filter_keypress(context.get(), event);
}

void input_method::discard_composition()
{
    if (composing)
        gtk_im_context_reset(context.get());
    on_preedit_end();
}

void input_method::discard_unseen_composition()
{
    if (composing && composes_unseen())
        discard_composition();
}

void input_method::follow_client()
{
    if (composing && !window->closed && client() != composing_in)
        discard_composition();
}

px_input_client* input_method::client() const
{
    return window->closed ? nullptr : window->handler->get_input_client();
}

// GTK's own dead keys and Compose sequences are over in a moment; as marked text they would only leave undo steps.
bool input_method::composes_unseen() const
{
    const char* id = gtk_im_multicontext_get_context_id(GTK_IM_MULTICONTEXT(context.get()));
    return g_strcmp0(id, "gtk-im-context-simple") == 0 || g_strcmp0(id, "cedilla") == 0;
}

void input_method::place_candidates()
{
    px_input_client* text = client();
    const px_range_t range = text ? insertion_range(text) : px_range_t{};
    if (range.begin < 0)
        return;
    // Kept near the view, since the caret may be scrolled any distance away.
    const point size = px_window_size(window);
    const rect bounds = text->bounds_for_range(range);
    const int x = int(std::clamp(bounds.x1, 0.0, size.x)), y = int(std::clamp(bounds.y1, 0.0, size.y));
    const GdkRectangle place{ x, y, 0, int(std::clamp(bounds.height(), 0.0, size.y)) };
    gtk_im_context_set_cursor_location(context.get(), &place);
}

void input_method::on_preedit_changed()
{
    char* preedit = nullptr;
    int caret = 0;
    gtk_im_context_get_preedit_string(context.get(), &preedit, nullptr, &caret);
    const c_ptr<char, g_free> owned(preedit);
    composing = *preedit != 0;
    composing_in = client();
    if (composes_unseen())
        return;

    px_input_client* text = client();
    if (!text && composing)
        log_helper() << "no input client";
    // With nothing marked, an empty text would take the place of the user's selection.
    if (!text || (!composing && !text->has_marked_range()))
        return;
    text->insert_marked_text(preedit, { caret, caret }, {});
    place_candidates();
    request_pre_sleep();
}

void input_method::on_preedit_end()
{
    composing = false;
    if (px_input_client* text = client())
        text->clear_marked_text();
    request_pre_sleep();
}

void input_method::on_commit(const std::string& committed)
{
    if (px_input_client* text = client())
        text->clear_marked_text();
    for (const char *cursor = committed.data(), *end = cursor + committed.size(); cursor < end;)
        if (const char32_t c = next_code_point(&cursor, end); !is_control_character(c))
            deliver_event(window, { .type = px_event_type::character, .character = { c } });
}

bool input_method::on_retrieve_surrounding()
{
    px_input_client* text = client();
    const px_range_t range = text ? insertion_range(text) : px_range_t{};
    if (range.begin < 0)
        return false;
    const std::string before =
        text->get_substring({ std::max<int64_t>(0, range.begin - surrounding_length), range.begin });
    const std::string around = before + text->get_substring({ range.end, range.end + surrounding_length });
    gtk_im_context_set_surrounding(context.get(), around.data(), int(around.size()), int(before.size()));
    return true;
}

bool input_method::on_delete_surrounding(int offset, int count)
{
    px_input_client* text = client();
    const px_range_t range = text ? insertion_range(text) : px_range_t{};
    const int64_t first = offset, last = first + count;
    if (range.begin < 0 || count < 0 || range.begin + first < 0)
        return false;
    // The part behind the range goes first, which leaves the positions before it as they are.
    if (last > 0)
        text->insert_text("", { range.end + std::max<int64_t>(first, 0), range.end + last });
    if (first < 0)
        text->insert_text("", { range.begin + first, range.begin + std::min<int64_t>(last, 0) });
    request_pre_sleep();
    return true;
}
