#pragma once

#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "ui/theme/theme.h"

// The fixture's "Default.corvane-theme" with all its textures, under these settings.
inline std::unique_ptr<theme> load_theme(const package_fixture& packages, value_map conditions = {})
{
    auto look = std::make_unique<theme>();
    bool loaded = false;
    const auto done = [](void* flag, theme*) { *static_cast<bool*>(flag) = true; };
    look->load("Default.corvane-theme", packages.packages(), packages.file_system(),
               make_sp<settings>(std::move(conditions)), done, &loaded);
    if (!run_until([&] { return loaded; }))
        throw std::runtime_error("the theme did not load");
    return look;
}
