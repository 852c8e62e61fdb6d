#pragma once

#include "px/input_client.h"
#include "ui/control/control.h"
#include "ui/widgets/scroll_target.h"
#include "zuradev/ui/control/results.h"
#include "zuradev/ui/control/scroll_anchor.h"
#include "zuradev/ui/control/text_control_init_data.h"

class auto_complete_handler;
class primary_selection;
class settings;
class TextBuffer;
class TextBufferView;
class zuradev_minimap_control;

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

    void create_commands(command_list* commands) override;
    bool query_context(const context_match* condition) override;
    bool handle_event(const px_event_t* event) override;
    void toggle_overwrite();

    bool begin_prediction() override;
    bool commit_prediction() override;
    bool rollback_prediction() override;

    px_input_client* get_input_client() override { return this; }
    bool has_marked_range() override;
    px_range_t marked_range() override;
    void insert_marked_text(const char* text, px_range_t selected, px_range_t replacement) override;
    void clear_marked_text() override;
    px_range_t selected_range() override;
    std::string get_substring(px_range_t range) override;
    void insert_text(const char* text, px_range_t replaced) override;
    int64_t character_index_for_point(point position) override;
    rect bounds_for_range(px_range_t range) override;

    // Size and scrolling: text_control_geometry.cpp

    // Between the window's coordinates and the text. A position's point is the top left corner of its character.
    point text_origin() const;
    int64_t window_to_position(point in_window) const;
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

    // Auto complete

    void set_auto_complete_state(filter_state* state) { auto_complete_state = state; }
    void hide_auto_complete_window() { auto_complete.reset(); }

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
    void buffer_modified();
    void selection_modified();
    void folds_changed();
    void settings_changed();

    bool type_character(uint32_t code_point);

    void on_scroll(point target, bool animate);
    void check_for_changed_background_color();

    std::unique_ptr<handler> handler_;
    scroller* scroller_ = nullptr;
    color last_background = opaque_white; // as the scroller knows it
    scroll_anchor anchor;
    const SP<primary_selection> primary;
};
