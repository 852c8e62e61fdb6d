#pragma once

#include "ui/theme/themed_control.h"

// A themed frame around its first child, which fills what the content margin leaves.
class themed_container_control : public themed_control
{
public:
    themed_container_control() = default;
    // The class name is borrowed.
    themed_container_control(const char* theme_class, SP<control> child);

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    control_size calculate_size() override;
    void on_layout() override;
    void on_children_changed() override { mark_layout_dirty(); }
    void on_child_size_dirty(control* child) override;
};
