#pragma once

#include "tests/support/control_window.h"
#include "tests/ui/control/probe.h"

// A focused window with an empty root, and an empty journal.
class window_fixture : public desktop_test
{
protected:
    void SetUp() override
    {
        desktop_test::SetUp();
        shown = std::make_unique<control_window>(root, point{ 200, 100 });
        probe::journal();
    }

    const SP<probe> root = make_sp<probe>("r");
    std::unique_ptr<control_window> shown;
};
