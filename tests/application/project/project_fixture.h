// An editor window, and what its side bar shows.
#pragma once

#include "application/window/side_bar.h"
#include "application/window/window_folders.h"
#include "application/window/window_project.h"
#include "tests/application/overlay/overlay_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/label_control.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"

class project_fixture : public overlay_fixture
{
public:
    using overlay_fixture::overlay_fixture;

    // Until scans and reads have ended, and the window shows them.
    void settle()
    {
        drain_main_queue();
        finish_reading(*editor);
        editor->update_layout();
    }

    // In `files`.
    void add_folder(const std::string& name)
    {
        editor->folders().add_folder(files.make_dir(name), true);
        settle();
    }

    tree_control& tree() const { return editor->get_side_bar().tree(); }

    // The rows that are not folded away, with the selected ones in []. Empty while the side bar is hidden.
    std::string side_bar_rows() const
    {
        std::string text;
        for (int row = 0; editor->get_side_bar().get_control()->parent() && row < tree().get_num_rows(); row++)
            text += (row ? " " : "") + (tree().is_selected(row) ? '[' + label(row) + ']' : label(row));
        return text;
    }

    std::string label(int row) const
    {
        return find_control<label_control>(tree().source().create_control(row).get())->get_text();
    }

    static std::string status() { return toUtf8(NotificationManager::instance()->statusMessage()); }
};
