#pragma once

#include "px/input_client.h"
#include "ui/control/control.h"
#include "ui/widgets/scroll_target.h"
#include "zuradev/ui/control/caret_list.h"
#include "zuradev/ui/control/fold_button_list.h"
#include "zuradev/ui/control/results.h"
#include "zuradev/ui/control/scroll_anchor.h"
#include "zuradev/ui/control/text_control_init_data.h"
#include "zuradev/ui/control/text_painter.h"

class auto_complete_handler;
class primary_selection;
class settings;
class TextBuffer;
class TextBufferView;
class zuradev_minimap_control;
struct taken_completion;

// The control in which one view of one document is edited. It does not scroll by itself: it is the content of a scroll
// area. Its owner gives the view its settings.
class zuradev_text_control : public control, public scroll_target, public px_input_client
{
public:
    class handler; // text_control_handler.h

    zuradev_text_control(SP<TextBuffer> buffer, text_control_init_data init);
    ~zuradev_text_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The document and its settings: text_control.cpp

    const SP<TextBuffer>& buffer() const;
    std::wstring str() const;

    // False in a field of one line.
    virtual bool allow_newlines() { return true; }

    // Puts the layer on the preferences and on the settings file of that grammar, and on nothing else. It announces
    // no change: the caller does.
    virtual void assign_syntax(SP<settings> layer, const_substring syntax);
    bool has_syntax(const SP<settings>& layer, const_substring syntax) const;

    // Deletes the one before. Both may be null.
    void assign_handler(std::unique_ptr<handler> replacement);
    handler* get_handler() const { return handler_.get(); }

    // Keys and input methods: text_control_input.cpp

    bool want_input_focus() override { return true; }
    void input_focus_gained() override;
    void input_focus_lost() override;

    void create_commands(command_list* commands) override; // commands/zuradev_text_commands.cpp
    bool query_context(const context_match* condition) override;
    bool handle_event(const px_event_t* event) override;
    void toggle_overwrite();

    bool begin_prediction() override;
    bool commit_prediction() override;
    bool rollback_prediction() override;

    px_input_client* get_input_client() override { return this; }
    bool takes_keys() override;
    bool has_marked_range() override;
    px_range_t marked_range() override;
    void insert_marked_text(const char* text, px_range_t selected, px_range_t replacement) override;
    void clear_marked_text() override;
    px_range_t selected_range() override;
    std::string get_substring(px_range_t range) override;
    void insert_text(const char* text, px_range_t replaced) override;
    int64_t character_index_for_point(point position) override;
    rect bounds_for_range(px_range_t range) override;

    // Painting: text_control_drawing.cpp

    void before_paint() override { painter.before_paint(); }
    void draw(px_render_context* context, rect area) override;
    // To be called after anything that may have changed the picture. Unlike mark_dirty it repaints only the rows that
    // differ, here and in the minimap, and costs nothing more when it is called again.
    void mark_changes_dirty();
    // Updates the carets, and the fold buttons with them.
    void update_carets();

    // The mouse: text_control_mouse.cpp. Its buttons run the commands of mouse_commands.h.

    // Whether the point is on the line numbers or what stands before them. The rest of the room beside the text counts
    // as text, since people who aim at the first letter meet it.
    bool is_over_gutter(point in_window) const;
    // The I-beam that shows on the background.
    px_cursor_t text_cursor();
    bool calculate_cursor(point position, px_cursor_t* cursor) override;
    bool mouse_exit() override;

    bool sys_drag_query(px_shared_data* data, unsigned operations) override;
    unsigned sys_drag_enter(point position, px_shared_data* data, unsigned operations) override;
    unsigned sys_drag_motion(point position, px_shared_data* data, unsigned operations) override;
    void sys_drag_exit(px_shared_data* data) override;
    bool sys_drag_accept(point position, px_shared_data* data, unsigned operations) override;
    // Where something is being dragged over the text.
    std::optional<point> drop_point() const { return carets.get_drop_point(); }

    // Size and scrolling: text_control_geometry.cpp

    // Between the window's coordinates and the text. A position's point is the top left corner of its character.
    point text_origin() const;
    virtual int64_t window_to_position(point in_window) const;
    point position_to_window(int64_t position) const;

    control_size calculate_size() override;

    void setup_scrolling(scroller* area) override { scroller_ = area; }
    void on_viewport_changed(rect visible, rect destination) override;
    void track_position(point position) override { anchor.set(view, position); }
    point get_tracked_position() override { return anchor.position(view); }
    point get_step_size() override;
    bool allow_horizontal_scrolling() override;
    bool is_content_light() override;
    bool get_background_color(color* out) override;

    // Auto complete: completion/text_control_completion.cpp. The flags are those of completion_flags.h.

    void set_auto_complete_state(filter_state* state) { auto_complete_state = state; }

    // Inserts a clear winner at once, and otherwise opens the popup.
    void show_auto_complete_window(unsigned flags);
    // The same for a pause in typing, unless the document has been edited since that count.
    void trigger_auto_complete(uint32_t change_count);
    // Opens at once a popup that typing has called for, and that only waits for a pause. Whoever presses a key for the
    // popup counts on it, also before it shows.
    void open_due_popup();
    void hide_auto_complete_window();

    void prev_completion();
    void next_completion();
    bool is_auto_complete_first_row_selected() const;
    bool is_auto_complete_last_row_selected() const;

    // Inserts the popup's selected row.
    void commit_completion();
    // The same. Without a popup it inserts the candidate of that index, or for -1 the best; when there is none, it
    // types the default.
    void insert_best_completion(const_substring default_text, int index, unsigned flags);

    // Called at every edit, and at every painting. The popup follows the text, and closes when it is of no more use.
    void maybe_cancel_auto_complete();
    void update_auto_complete_window_position();

    // Results, such as a build's errors

    // Selects the next or the previous line with a result, and hands that to result_callback.
    bool find_next_result(bool forward) { return ::find_next_result(view, forward, result_callback); }
    void find_all_results(std::vector<result_desc>* out) const { ::find_all_results(view, out); }

    const SP<TextBufferView> view;
    settings_loader* const loader;
    filter_state* auto_complete_state; // borrowed; may be null
    // Null unless a completion is under way. Shared, so that it can outlast the click that ends it.
    std::shared_ptr<auto_complete_handler> auto_complete;

    // For the owner to set.
    zuradev_minimap_control* minimap = nullptr; // borrowed
    result_function result_callback;
    std::wstring hint_text; // is shown while the document is empty

private:
    void file_loaded();
    void buffer_modified();
    void selection_modified();
    void folds_changed();
    void settings_changed();
    void restart_carets();

    bool type_character(uint32_t code_point);
    // The text and the caret that typing has called for a popup at.
    struct due_popup
    {
        uint32_t change_count;
        int64_t caret;
        bool operator==(const due_popup&) const = default;
    };

    std::optional<taken_completion> take_completion();
    // Answers what the character takes from the popup, for the caller to insert first.
    std::optional<taken_completion> end_completion_for(wchar_t typed);
    void schedule_completion_for(wchar_t typed);

    void on_scroll(point target, bool animate);
    void check_for_changed_background_color();

    std::unique_ptr<handler> handler_;
    scroller* scroller_ = nullptr;
    color last_background = opaque_white; // as the scroller knows it
    scroll_anchor anchor;
    const SP<primary_selection> primary;
    text_painter painter{ *this };
    caret_list carets{ *this };
    std::optional<due_popup> popup_due;
    fold_button_list fold_buttons{ *this };
};
