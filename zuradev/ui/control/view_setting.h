#pragma once

#include "ui/settings/setting_or.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

// As setting_or, also for a view that has not been given its settings yet.
template <class T>
T view_setting(const SP<TextBufferView>& view, const std::string& key, T fallback = T())
{
    return view->options() ? setting_or(*view->options(), key, fallback) : fallback;
}
