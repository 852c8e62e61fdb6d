#pragma once

#include "ui/control/control.h"

// Holds the labels of a row where they have been put. It keeps asking for the size that it was given, however wide the
// list makes it.
class entry_container final : public control
{
public:
    entry_container(point size, std::initializer_list<control*> labels) : size(size)
    {
        set_bounds({ 0, 0, size.x, size.y });
        for (control* label : labels)
            add_child(label);
    }

    control_size calculate_size() override { return { .preferred = size }; }

private:
    const point size;
};
