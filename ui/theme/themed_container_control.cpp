#include "ui/theme/themed_container_control.h"

#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"

themed_container_control::themed_container_control(const char* theme_class, SP<control> child)
{
    set_theme_class_name(theme_class);
    add_child(std::move(child));
}

const meta_class* themed_container_control::class_get_class()
{
    static const meta_class meta("themed_container_control", {}, themed_control::class_get_class());
    return &meta;
}

control_size themed_container_control::calculate_size()
{
    if (!first_child())
        return control::calculate_size();
    const control_size inner = first_child()->calculate_size();
    return { inner.min + margin_size(), inner.max + margin_size(), inner.preferred + margin_size() };
}

void themed_container_control::on_layout()
{
    themed_control::on_layout();
    if (first_child())
        first_child()->set_bounds(content_bounds());
}

void themed_container_control::on_child_size_dirty(control*)
{
    report_size_change(this);
}
