#pragma once

#include "ui/settings/settings.h"
#include "ui/settings/value_conversion.h"

// The value that a layer or its parents give a key; the fallback when there is none, or one of another form.
template <class T>
T setting_or(const settings& layer, const std::string& key, T fallback = T())
{
    T found = T();
    const value* v = layer.find(key);
    return v && from_value(*v, &found) ? found : fallback;
}
