#include "ui/theme/rule.h"

#include "base/clock.h"
#include "base/log.h"
#include "ui/control/control.h"

#include <ranges>

namespace
{

// What the matching rules make of one control's properties, in their order.
class property_writes
{
public:
    property_writes(control* target, bool animate) : target(target), animate(animate) {}

    void add(const rule& r)
    {
        const meta_class* meta = target->get_class();
        for (const property_value& p : r.properties)
        {
            if (const property* field = meta->find_property(p.name))
                writes.push_back({ field, &p.value, nullptr });
            else
                log_helper() << "no such prop " << p.name;
        }
        for (const animated_property_value& p : r.animated_properties)
            if (const property* field = meta->find_property(p.name))
                writes.push_back({ field, &p.value, animate ? &p.desc : nullptr });
    }

    void carry_out()
    {
        for (auto w = writes.begin(); w != writes.end(); ++w)
        {
            // An animation starts from what is set before it, so it overwrites only other animations.
            const auto overwrites = [w](const write& later) {
                return later.field == w->field && (!later.motion || w->motion);
            };
            if (std::any_of(w + 1, writes.end(), overwrites))
                continue;
            if (w->motion)
                start_animation(*w);
            else
                set_last_accepted(w);
        }
    }

private:
    struct write
    {
        const property* field;
        const value* wanted;
        const animation_desc* motion; // null for at once
    };

    void start_animation(const write& w)
    {
        // Most rules repeat what is so already, and an animation would wake the window for that.
        if (w.field->holds(target, *w.wanted))
            target->clear_animation(w.field->get_name());
        else
            target->add_animation(
                std::make_unique<property_animation>(time_now_seconds(), *w.motion, target, w.field, *w.wanted));
    }

    // A value of the wrong form leaves the property to the rules before it.
    void set_last_accepted(std::vector<write>::iterator last)
    {
        target->clear_animation(last->field->get_name());
        for (const write& w : std::span(writes.begin(), last + 1) | std::views::reverse)
            if (w.field == last->field && w.field->set(target, *w.wanted))
                return;
    }

    control* const target;
    const bool animate;
    std::vector<write> writes;
};

template <class T>
void print_list(std::ostream& out, const char* caption, const std::vector<T>& list)
{
    out << caption << '[';
    for (const T& element : list)
        out << (&element == list.data() ? "" : ", ") << element;
    out << ']';
}

} // namespace

bool selector::matches(const control* c) const
{
    return (c->state_flags() & attributes) == attributes &&
           (class_name.empty() || class_name == c->get_theme_class_name());
}

bool rule::matches(const control* c) const
{
    if (!selector.matches(c))
        return false;
    for (const ::selector& ancestor : parents | std::views::reverse)
    {
        do
            c = c->parent();
        while (c && !ancestor.matches(c));
        if (!c)
            return false;
    }
    return true;
}

void apply_rules(std::span<const rule* const> rules, control* c, bool animate)
{
    property_writes writes(c, animate);
    for (const rule* r : rules)
        if (r->matches(c))
            writes.add(*r);
    writes.carry_out();
}

void apply_rule(const rule& r, control* c, bool animate)
{
    apply_rules(std::array{ &r }, c, animate);
}

std::ostream& operator<<(std::ostream& out, const selector& s)
{
    return out << "class_name: " << s.class_name << ", attributes: " << s.attributes;
}

std::ostream& operator<<(std::ostream& out, const property_value& p)
{
    return out << "name: " << p.name << ", value: " << p.value;
}

std::ostream& operator<<(std::ostream& out, const animated_property_value& p)
{
    return out << property_value{ p.name, p.value };
}

std::ostream& operator<<(std::ostream& out, const rule& r)
{
    out << "selector: " << r.selector;
    print_list(out, ", parents: ", r.parents);
    print_list(out, ", properties: ", r.properties);
    print_list(out, ", animated properties: ", r.animated_properties);
    return out;
}
