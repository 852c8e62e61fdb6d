// Makes properties from getters and setters, for the source file that defines a class's meta class:
//
//     property_map create_meta_class()
//     {
//         property_map map = create_property_map();
//         add_property<lamp>(&map, "color", &lamp::get_color, &lamp::set_color);
//         create_sub_properties<lamp>(&map, "font", &lamp::get_font, &lamp::mutable_font);
//         return map;
//     }
//
//     const meta_class* lamp::class_get_class()
//     {
//         static const meta_class meta("lamp", create_meta_class(), control::class_get_class());
//         return &meta;
//     }
//
// Getters and setters are whatever std::invoke calls with a reference to the object: members, or lambdas.
#pragma once

#include "ui/control/meta_class.h"
#include "ui/settings/value_conversion.h"

#include <functional>

// The property of one field, whose type has to_value, from_value and ==.
template <class Class, class Getter, class Setter>
class property_impl final : public property
{
    using field_type = std::remove_cvref_t<std::invoke_result_t<Getter, const Class&>>;

public:
    property_impl(const char* name, Getter getter, Setter setter) : name(name), getter(getter), setter(setter) {}

    const char* get_name() const override { return name; }
    value get(const property_owner* object) const override { return to_value(field(object)); }

    bool set(property_owner* object, const value& v) const override
    {
        field_type wanted{};
        if (!from_value(v, &wanted))
            return false;
        std::invoke(setter, static_cast<Class&>(*object), wanted);
        return true;
    }

    bool holds(const property_owner* object, const value& v) const override
    {
        field_type wanted{};
        return from_value(v, &wanted) && wanted == field(object);
    }

private:
    decltype(auto) field(const property_owner* object) const
    {
        return std::invoke(getter, static_cast<const Class&>(*object));
    }

    const char* name;
    Getter getter;
    Setter setter;
};

// A property of a part of the object, such as "font.size". The part is asked for as mutable only when it is to change,
// so that getter is the place to drop what was derived from the part.
template <class Class, class Getter, class MutableGetter>
class compound_property_impl final : public property
{
public:
    compound_property_impl(std::string name, Getter getter, MutableGetter mutable_getter, const property* member)
        : name(std::move(name)), getter(getter), mutable_getter(mutable_getter), member(member)
    {}

    const char* get_name() const override { return name.c_str(); }
    value get(const property_owner* object) const override { return member->get(part(object)); }

    bool set(property_owner* object, const value& v) const override
    {
        return holds(object, v) || member->set(&std::invoke(mutable_getter, static_cast<Class&>(*object)), v);
    }

    bool holds(const property_owner* object, const value& v) const override { return member->holds(part(object), v); }

private:
    const property_owner* part(const property_owner* object) const
    {
        return &std::invoke(getter, static_cast<const Class&>(*object));
    }

    std::string name;
    Getter getter;
    MutableGetter mutable_getter;
    const property* member;
};

// The name is borrowed.
template <class Class, class Getter, class Setter>
void add_property(property_map* map, const char* name, Getter getter, Setter setter)
{
    add_property(map, std::make_unique<property_impl<Class, Getter, Setter>>(name, getter, setter));
}

// Adds "prefix.name" for each of the part's own properties. Both getters answer a reference to the part.
template <class Class, class Getter, class MutableGetter>
void create_sub_properties(property_map* map, const std::string& prefix, Getter getter, MutableGetter mutable_getter)
{
    using part_type = std::remove_cvref_t<std::invoke_result_t<Getter, const Class&>>;
    for (const auto& [name, member] : part_type::class_get_class()->properties)
        add_property(map, std::make_unique<compound_property_impl<Class, Getter, MutableGetter>>(
                              prefix + '.' + member->get_name(), getter, mutable_getter, member.get()));
}
