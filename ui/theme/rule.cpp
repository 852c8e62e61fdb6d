#include "ui/theme/rule.h"

#include "base/clock.h"
#include "base/log.h"
#include "ui/control/control.h"

#include <ranges>

namespace
{

// What the matching rules make of one control, property by property.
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
                writes_to(field).set_at_once(p.value);
            else
                log_helper() << "no such prop " << p.name;
        }
        for (const animated_property_value& p : r.animated_properties)
            if (const property* field = meta->find_property(p.name); field && animate)
                writes_to(field).motion = &p;
            else if (field)
                writes_to(field).set_at_once(p.value);
    }

    void carry_out() const
    {
        for (const field_writes& w : fields)
        {
            target->keep_unthemed(w.field);
            if (!w.at_once.empty())
                set_last_accepted(w);
            if (w.motion)
                start_animation(w.field, *w.motion);
        }
    }

private:
    struct field_writes
    {
        void set_at_once(const value& v)
        {
            at_once.push_back(&v);
            motion = nullptr;
        }

        const property* field;
        std::vector<const value*> at_once;               // the last counts
        const animated_property_value* motion = nullptr; // and then this
    };

    field_writes& writes_to(const property* field)
    {
        const auto known = std::ranges::find(fields, field, &field_writes::field);
        return known != fields.end() ? *known : fields.emplace_back(field_writes{ field });
    }

    // A value of the wrong form leaves the property to the rules before it.
    void set_last_accepted(const field_writes& w) const
    {
        target->clear_animation(w.field->get_name());
        for (const value* wanted : w.at_once | std::views::reverse)
            if (w.field->set(target, *wanted))
                return;
    }

    void start_animation(const property* field, const animated_property_value& p) const
    {
        // Most rules repeat what is so already, and an animation would wake the window for that.
        if (field->holds(target, p.value))
            target->clear_animation(field->get_name());
        else
            target->add_animation(
                std::make_unique<property_animation>(time_now_seconds(), p.desc, target, field, p.value));
    }

    control* const target;
    const bool animate;
    std::vector<field_writes> fields;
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
