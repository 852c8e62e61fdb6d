// An editor window, and what its find panels show.
#pragma once

#include "application/find/find_field.h"
#include "application/window/panel_host.h"
#include "application/window/window_find.h"
#include "tests/support/editor_fixture.h"
#include "tests/support/main_loop.h"
#include "ui/widgets/button_control.h"
#include "ui/widgets/label_control.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"

class find_fixture : public editor_fixture
{
public:
    explicit find_fixture(const std::vector<std::string>& shipped = {}) : editor_fixture(shipped, { 1100, 500 }) {}

    find_state& state() const { return editor->finder().state; }
    bool has_panel() const { return editor->panels().current_panel() != nullptr; }
    std::string status() const { return toUtf8(NotificationManager::instance()->statusMessage()); }

    // Opens a file whose text is marked as in view_fixture.h.
    SP<text_sheet> open_marked(const std::string& name, const std::string& marked)
    {
        const marked_text parsed = marked_text::parse(marked);
        const SP<text_sheet> tab = open(name, toUtf8(parsed.text));
        tab->get_view()->mutableSelectionSet() = parsed.selection;
        return tab;
    }

    // Names of keys, with blanks between them.
    void keys(const std::string& names)
    {
        std::istringstream list(names);
        for (std::string name; list >> name;)
            shown.key(name);
    }

    // With the mouse, in the panel that is shown.
    void click_button(const std::string& caption)
    {
        shown.paint();
        const rect area = find_label(editor->panels().current_panel(), caption)->clipped_window_space_bounds();
        shown.click({ (area.x1 + area.x2) / 2, (area.y1 + area.y2) / 2 });
    }

    void save_picture(const std::string& name)
    {
        if (getenv("CORVANE_SCREENSHOTS"))
            shown.picture().save(name);
    }

private:
    static control* find_label(control* root, const std::string& text)
    {
        if (auto* label = dynamic_cast<label_control*>(root); label && label->get_text() == text)
            return label;
        for (const SP<control>& child : root->children())
            if (control* found = find_label(child.get(), text))
                return found;
        return nullptr;
    }
};
