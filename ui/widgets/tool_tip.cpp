#include "ui/widgets/tool_tip.h"

#include "ui/theme/themed_container_control.h"
#include "ui/widgets/label_control.h"

control* make_tool_tip(const std::string& text)
{
    if (text.empty())
        return nullptr;
    const auto label = make_sp<label_control>(text);
    label->set_theme_class_name("tool_tip_label_control");
    return new themed_container_control("tool_tip_control", label);
}
