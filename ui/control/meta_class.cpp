#include "ui/control/meta_class.h"

#include <cassert>

void add_property(property_map* map, std::unique_ptr<property> added)
{
    const std::string_view name = added->get_name();
    assert(!map->contains(name));
    map->emplace(name, std::move(added));
}

const property* meta_class::find_property(const_substring property_name) const
{
    if (const auto own = properties.find(property_name.view()); own != properties.end())
        return own->second.get();
    return parent ? parent->find_property(property_name) : nullptr;
}

bool meta_class::set_property(property_owner* object, const_substring property_name, const value& v) const
{
    const property* found = find_property(property_name);
    return found && found->set(object, v);
}

value meta_class::get_property(const property_owner* object, const_substring property_name) const
{
    const property* found = find_property(property_name);
    return found ? found->get(object) : value();
}
