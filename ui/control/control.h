#pragma once

#include "base/ref_counted.h"
#include "ui/control/animation.h"
#include "ui/control/drag_handler.h"
#include "ui/control/message_handler.h"
#include "ui/control/property_owner.h"

#include <limits>

class command_index;
class property;
class px_render_context;
class theme;
class window;
struct px_mouse_button_event_t;
struct px_window_t;

using command_list = std::vector<std::unique_ptr<command>>;

struct control_size
{
    static constexpr double unbounded = std::numeric_limits<double>::infinity();

    bool operator==(const control_size&) const = default;

    point min;
    point max = { unbounded, unbounded };
    point preferred;
};

std::ostream& operator<<(std::ostream& out, const control_size& size);

// An area, such as a splitter's, that has a cursor of its own and where a press of the left button starts a drag.
struct tracking_rect
{
    rect area; // in the coordinates of the control that adds it
    px_cursor_t cursor = px_cursor_arrow;
    control* owner = nullptr; // is asked for the drag
    int id = 0;
};

// A rectangular piece of a window's interface, and a node in the window's tree of them. It is made with new and owned
// by its parent or window and by any SP. Whoever sends it a message holds it meanwhile, so a control may remove itself,
// or any other, from within a message, a command, a layout or an animation. Main thread only.
class control : public message_handler, public property_owner
{
public:
    control();
    control(const control&) = delete;
    control& operator=(const control&) = delete;
    ~control() override;

    // The tree.

    // The child has no parent yet. It goes behind those whose z-order is not greater.
    void add_child(SP<control> child);
    // Does nothing for a control that is no child of this one.
    void remove_child(control* child);
    // Among siblings the smallest is in front.
    void set_z_order(int z);
    int z_order() const { return z_order_; }

    control* parent() const { return parent_; }
    // From front to back. Walk over a copy when children may come or go meanwhile.
    const std::vector<SP<control>>& children() const { return children_; }
    control* first_child() const { return children_.empty() ? nullptr : children_.front().get(); }
    // The next one behind this, or null.
    control* get_sibling() const;

    // Windows and parents call this to move the control, and all below it, into a window or out of it.
    void set_window(window* to);
    // All three may be null.
    window* get_window() const { return window_; }
    px_window_t* get_px_window() const;
    const theme* get_theme() const;

    virtual void on_window_changed() {}
    virtual void on_children_changed() {}

    // Place, layout and painting.

    // In the parent's coordinates. The control's own coordinates start at its top left corner.
    const rect& bounds() const { return bounds_; }
    rect local_bounds() const { return { 0, 0, bounds_.width(), bounds_.height() }; }
    rect window_space_bounds() const;
    // The part of those bounds that the ancestors leave visible.
    rect clipped_window_space_bounds() const;
    // Converts window coordinates, as events have them, to the control's own.
    point to_local(point in_window) const;

    // Asks for a layout when the size changes.
    void set_bounds(rect area);
    void set_position(point origin);

    void mark_layout_dirty();
    bool is_layout_dirty() const { return layout_dirty; }
    // Lays out whatever has asked for it here and below, parents first.
    void update_layout();

    // Asks for a repaint: of the whole control, or of an area in its own coordinates.
    void mark_dirty();
    void mark_dirty(rect area);

    virtual control_size calculate_size() { return {}; }
    // The point that a tree, when this is the content of a row, puts at the row's indentation.
    virtual point get_alignment_point() { return { 0, bounds_.height() }; }
    virtual void on_child_size_dirty(control* /*child*/) {}
    // Places the children. A request for this control's layout that comes meanwhile counts as met.
    virtual void on_layout() {}
    // Called once after window::call_before_paint: the last chance to mark what is to be painted.
    virtual void before_paint() {}
    // Paints what lies under the children. The area, in the control's own coordinates, is what is needed: one frame may
    // ask for several, and pixels must come out the same however it is cut up.
    virtual void draw(px_render_context*, rect /*area*/) {}

    // The mouse.

    // Whether the pointer hits the control at this point, which lies within its bounds. False hides its children too.
    virtual bool hit_test(point /*local*/) { return true; }
    // Whether the control floats over its siblings: where it is hit, they get nothing of the mouse.
    virtual bool covers_siblings() { return false; }
    bool calculate_cursor(point position, px_cursor_t* cursor) override;
    virtual void create_tracking_rects(std::vector<tracking_rect>*) {}
    virtual SP<drag_handler> drag_tracking_rect(int /*id*/, const px_mouse_button_event_t* /*press*/) { return {}; }

    // The input focus. Each control remembers which child has it, also while it does not have it itself.

    // With a null stop the control gets the focus of its window, and the window that of the desktop. Otherwise it only
    // becomes the one that has the focus whenever the ancestor `stop` does.
    void acquire_input_focus(control* stop = nullptr);
    // Tells this control and the focused ones below it that they have lost the focus, and changes no link.
    void release_input_focus();
    // True for all controls from the root to the innermost focused one, while their window has the focus.
    bool has_input_focus() const;
    control* focused_child() const { return focused_child_; }

    virtual bool want_input_focus() { return false; }
    virtual void input_focus_gained() {}
    virtual void input_focus_lost() {}
    // Appends those who get keys and commands: this control, then what its focused child appends.
    virtual void add_to_focus_chain(std::vector<SP<control>>* chain);

    // Commands and key bindings.

    // Appends the commands. Called once, when the first is looked for. Of two with one name the later is found.
    virtual void create_commands(command_list*) {}
    command* find_command(const_substring name) override;
    void cache_commands();
    // Has the next look-up create the commands anew. None of them may be running.
    void clear_cached_commands();
    // Answers the key "control" with the theme class name.
    bool query_context(const context_match* condition) override;

    // The theme.

    static const meta_class* class_get_class();
    virtual const meta_class* get_class() const { return class_get_class(); }

    // The name that rules select in place of that of the meta class. It is borrowed.
    void set_theme_class_name(const char* name);
    const char* get_theme_class_name() const;

    // The bits that rules call attributes. A change applies the rules again, here and below.
    uint64_t state_flags() const { return state_flags_; }
    void set_state_flags(uint64_t flags, bool animate);
    void add_state(uint64_t bits, bool animate) { set_state_flags(state_flags_ | bits, animate); }
    void remove_state(uint64_t bits, bool animate) { set_state_flags(state_flags_ & ~bits, animate); }

    void apply_rules(bool animate);
    // Children before their parents.
    void recurse_apply_rules(bool animate);
    // Applies the rules of a new theme. What they do not write is again as it was before any rule wrote it.
    void theme_changed();
    void recurse_theme_changed();
    // Rules call this before they write a property, so that theme_changed can restore it.
    void keep_unthemed(const property* field);

    // Animations. They run while the control is in a window.

    // Replaces the one with the same name, if there is one.
    void add_animation(std::unique_ptr<control_animation> animation);
    control_animation* find_animation(const_substring name) const { return animations.find(name); }
    void clear_animation(const_substring name);
    // Advances all animations. False when none is left.
    bool tick_animations(double now);

    friend void inc_ref(control* c) { ++c->ref_count; }
    friend void dec_ref(control* c)
    {
        if (--c->ref_count == 0)
            c->delete_control();
    }

protected:
    // Keeps the control alive for a call. Null while nobody owns it yet, as in its constructor.
    SP<control> hold() { return ref_count ? this : nullptr; }

private:
    // The children go first, while all that they may have borrowed from this control is still there.
    void delete_control();
    void drop_children();
    void insert_child(SP<control> child);
    bool needs_layout() const { return layout_dirty || child_layout_dirty; }
    void mark_child_layout_dirty();
    void run_layout_pass();

    std::atomic<uint32_t> ref_count = 0;
    int z_order_ = 0;
    window* window_ = nullptr;
    control* parent_ = nullptr;
    std::vector<SP<control>> children_;
    control* focused_child_ = nullptr;
    rect bounds_;
    bool layout_dirty = false;
    bool child_layout_dirty = false; // some control below has asked for a layout
    const char* theme_class_name = nullptr;
    uint64_t state_flags_ = 0;
    struct unthemed_value;
    std::vector<unthemed_value> unthemed; // of the properties that the present rules have written
    animation_list animations;
    std::unique_ptr<command_index> commands;
};
