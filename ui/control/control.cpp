#include "ui/control/control.h"

#include "ui/control/command_index.h"
#include "ui/control/context_match.h"
#include "ui/control/coordinates.h"
#include "ui/control/meta_class.h"
#include "ui/theme/theme.h"
#include "ui/window/window.h"

#include <ostream>
#include <ranges>

struct control::unthemed_value
{
    const property* field;
    value original;
};

namespace
{

// A child's layout may change what its parent wants. Two that keep undoing each other must not hold up the window.
constexpr int max_layout_passes = 4;

// The visit may add and remove children.
template <class Visitor>
void for_each_child(const control* parent, Visitor visit)
{
    for (const SP<control>& child : std::vector(parent->children()))
        if (child->parent() == parent)
            visit(*child);
}

// From the focused child to the innermost control.
std::vector<SP<control>> focused_below(const control* top)
{
    std::vector<SP<control>> path;
    for (control* c = top->focused_child(); c; c = c->focused_child())
        path.push_back(c);
    return path;
}

// An area in the control's own coordinates, in those of the window, and cut to what is visible of it.
rect visible_in_window(const control* owner, rect area)
{
    for (const control* c = owner; c; c = c->parent())
        area = intersect(to_parent_space(area, origin_of(c->bounds())), c->bounds());
    return area;
}

} // namespace

std::ostream& operator<<(std::ostream& out, const control_size& size)
{
    return out << "(min: " << size.min << " max: " << size.max << " preferred: " << size.preferred << ')';
}

control::control() = default;

control::~control()
{
    drop_children();
}

void control::delete_control()
{
    // References that are taken from here on must not delete it a second time.
    ref_count = 1;
    set_window(nullptr);
    drop_children();
    delete this;
}

void control::drop_children()
{
    focused_child_ = nullptr;
    for (const SP<control>& child : children_)
        child->parent_ = nullptr;
    std::exchange(children_, {});
}

// The tree.

void control::add_child(SP<control> child)
{
    assert(!child->parent_);
    const SP<control> keep = hold();
    insert_child(child);
    if (child->needs_layout())
        mark_child_layout_dirty();

    // Another theme is applied on the way into the window.
    const bool same_theme = child->get_theme() == get_theme();
    child->set_window(window_);
    if (same_theme)
        child->recurse_apply_rules(false);
    child->mark_dirty();
    on_children_changed();
}

void control::insert_child(SP<control> child)
{
    child->parent_ = this;
    const auto place = std::ranges::upper_bound(children_, child->z_order_, {}, &control::z_order_);
    children_.insert(place, std::move(child));
}

void control::remove_child(control* child)
{
    if (!child || child->parent_ != this)
        return;
    const SP<control> keep = hold();
    SP<control> removed = child;
    child->mark_dirty();
    const bool was_focused = child->has_input_focus();

    std::erase(children_, removed);
    child->parent_ = nullptr;
    if (focused_child_ == child)
        focused_child_ = nullptr;
    if (was_focused)
    {
        window_->clear_input_state();
        child->release_input_focus();
    }
    if (!child->parent_)
        child->set_window(nullptr);
    removed.reset();
    on_children_changed();
}

void control::set_z_order(int z)
{
    if (std::exchange(z_order_, z) == z || !parent_)
        return;
    const SP<control> self = this;
    std::erase(parent_->children_, self);
    parent_->insert_child(self);
    mark_dirty();
    parent_->on_children_changed();
}

control* control::get_sibling() const
{
    if (!parent_ || parent_->children_.back() == this)
        return nullptr;
    return std::next(std::ranges::find(parent_->children_, this, &SP<control>::get))->get();
}

void control::set_window(window* to)
{
    if (window_ == to)
        return;
    const SP<control> keep = hold();
    const theme* old_theme = get_theme();
    if (window_ && !animations.empty())
        window_->remove_animating_control(this);
    window_ = to;
    if (window_ && !animations.empty())
        window_->add_animating_control(this);

    for_each_child(this, [this](control& child) { child.set_window(window_); });
    if (get_theme() != old_theme)
        theme_changed();
    on_window_changed();
}

px_window_t* control::get_px_window() const
{
    return window_ ? window_->px_window() : nullptr;
}

const theme* control::get_theme() const
{
    return window_ ? window_->get_theme() : nullptr;
}

// Place, layout and painting.

rect control::window_space_bounds() const
{
    rect area = bounds_;
    for (const control* above = parent_; above; above = above->parent_)
        area = to_parent_space(area, origin_of(above->bounds_));
    return area;
}

rect control::clipped_window_space_bounds() const
{
    return visible_in_window(parent_, bounds_);
}

point control::to_local(point in_window) const
{
    return in_window - origin_of(window_space_bounds());
}

void control::set_bounds(rect area)
{
    if (area == bounds_)
        return;
    mark_dirty();
    if (area.width() != bounds_.width() || area.height() != bounds_.height())
        mark_layout_dirty();
    bounds_ = area;
    mark_dirty();
}

void control::set_position(point origin)
{
    if (origin == origin_of(bounds_))
        return;
    mark_dirty();
    bounds_ = to_parent_space(local_bounds(), origin);
    mark_dirty();
}

void control::mark_layout_dirty()
{
    if (!std::exchange(layout_dirty, true) && parent_)
        parent_->mark_child_layout_dirty();
}

void control::mark_child_layout_dirty()
{
    for (control* c = this; c && !c->child_layout_dirty; c = c->parent_)
        c->child_layout_dirty = true;
}

void control::update_layout()
{
    const SP<control> keep = hold();
    for (int pass = 0; pass < max_layout_passes && needs_layout(); pass++)
        run_layout_pass();
}

void control::run_layout_pass()
{
    if (layout_dirty)
    {
        on_layout();
        layout_dirty = false;
    }
    if (!child_layout_dirty)
        return;
    for_each_child(this, [](control& child) { child.run_layout_pass(); });
    // One that had its turn already may have asked again.
    child_layout_dirty = std::ranges::any_of(children_, &control::needs_layout);
}

void control::mark_dirty()
{
    if (window_)
        window_->mark_dirty(clipped_window_space_bounds());
}

void control::mark_dirty(rect area)
{
    if (window_)
        window_->mark_dirty(visible_in_window(this, area));
}

bool control::calculate_cursor(point, px_cursor_t* cursor)
{
    *cursor = px_cursor_arrow;
    return true;
}

// The input focus.

void control::acquire_input_focus(control* stop)
{
    const SP<control> keep = hold();
    SP<control> loser;
    control* highest_changed = nullptr;
    for (control* c = this; c != stop && c->parent_; c = c->parent_)
    {
        control* above = c->parent_;
        if (above->focused_child_ == c)
            continue;
        if (above->has_input_focus())
            loser = above->focused_child_;
        above->focused_child_ = c;
        highest_changed = above;
    }

    const SP<control> keep_highest = highest_changed ? highest_changed->hold() : nullptr;
    if (loser && !stop)
        window_->clear_input_state();
    if (loser)
        loser->release_input_focus();
    if (highest_changed && (!stop || highest_changed->has_input_focus()))
    {
        const std::vector<SP<control>> winners = focused_below(highest_changed);
        highest_changed->input_focus_gained();
        // One of them may pass the focus on, and has then told those who really have it.
        for (const SP<control>& winner : winners)
        {
            if (!winner->parent_ || winner->parent_->focused_child_ != winner.get())
                break;
            winner->input_focus_gained();
        }
    }
    if (!stop && !px_has_input_focus(get_px_window()))
        px_acquire_input_focus(get_px_window());
}

void control::release_input_focus()
{
    const SP<control> keep = hold();
    const std::vector<SP<control>> losers = focused_below(this);
    for (const SP<control>& loser : losers | std::views::reverse)
        loser->input_focus_lost();
    input_focus_lost();
}

bool control::has_input_focus() const
{
    if (parent_)
        return parent_->focused_child_ == this && parent_->has_input_focus();
    return window_ && window_->get_root_control() == this && px_has_input_focus(window_->px_window());
}

void control::add_to_focus_chain(std::vector<SP<control>>* chain)
{
    chain->push_back(this);
    if (focused_child_)
        focused_child_->add_to_focus_chain(chain);
}

// Commands and key bindings.

command* control::find_command(const_substring name)
{
    if (!commands)
        cache_commands();
    return commands->find(name);
}

void control::cache_commands()
{
    command_list created;
    create_commands(&created);
    commands = std::make_unique<command_index>(std::move(created));
}

void control::clear_cached_commands()
{
    commands.reset();
}

bool control::query_context(const context_match* condition)
{
    return condition->key == "control" && condition->holds_for(get_theme_class_name());
}

// The theme.

const meta_class* control::class_get_class()
{
    static const meta_class meta("control", create_property_map(), nullptr);
    return &meta;
}

void control::set_theme_class_name(const char* name)
{
    if (std::exchange(theme_class_name, name) != name)
        theme_changed();
}

const char* control::get_theme_class_name() const
{
    return theme_class_name ? theme_class_name : get_class()->name;
}

void control::set_state_flags(uint64_t flags, bool animate)
{
    if (std::exchange(state_flags_, flags) != flags)
        recurse_apply_rules(animate);
}

void control::apply_rules(bool animate)
{
    const SP<control> keep = hold();
    if (const theme* look = get_theme())
        look->apply(this, animate);
}

void control::theme_changed()
{
    if (!get_theme())
        return;
    const SP<control> keep = hold();
    const std::vector<unthemed_value> before = std::exchange(unthemed, {});
    apply_rules(false);
    for (const auto& [field, original] : before)
    {
        const auto written_again = std::ranges::find(unthemed, field, &unthemed_value::field);
        if (written_again != unthemed.end())
            written_again->original = original;
        else
        {
            clear_animation(field->get_name());
            field->set(this, original);
        }
    }
}

void control::recurse_theme_changed()
{
    const SP<control> keep = hold();
    for_each_child(this, [](control& child) { child.recurse_theme_changed(); });
    theme_changed();
}

void control::keep_unthemed(const property* field)
{
    if (std::ranges::find(unthemed, field, &unthemed_value::field) == unthemed.end())
        unthemed.push_back({ field, field->get(this) });
}

void control::recurse_apply_rules(bool animate)
{
    if (!get_theme())
        return;
    const SP<control> keep = hold();
    for_each_child(this, [animate](control& child) { child.recurse_apply_rules(animate); });
    apply_rules(animate);
}

// Animations.

void control::add_animation(std::unique_ptr<control_animation> animation)
{
    if (window_ && animations.empty())
        window_->add_animating_control(this);
    animations.add(std::move(animation));
}

void control::clear_animation(const_substring name)
{
    if (animations.empty())
        return;
    animations.clear(name);
    if (window_ && animations.empty())
        window_->remove_animating_control(this);
}

bool control::tick_animations(double now)
{
    const SP<control> keep = hold();
    animations.tick(now);
    if (window_ && animations.empty())
        window_->remove_animating_control(this);
    return !animations.empty();
}
