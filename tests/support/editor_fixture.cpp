#include "tests/support/editor_fixture.h"

#include "px/gtk/native_window.h"
#include "tests/support/value_literal.h"
#include "ui/model/command.h"
#include "ui/settings/virtual_directory.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/key_frame_animation.h"
#include "zuradev/ui/text/buffer/reader_pool.h"

namespace
{

std::string describe_group(const edit_window& editor, int group)
{
    std::vector<sheet*> members = editor.get_sheets_in_group(group);
    sheet* const preview = editor.sheets().get_transient_sheet_in_group(group);
    if (preview)
        members.push_back(preview);

    std::string text;
    for (const sheet* member : members)
    {
        std::string name = member->get_name() + (member->is_dirty() ? "*" : "");
        if (member == preview)
            name = '(' + name + ')';
        if (member == editor.get_selected_sheet_in_group(group, true))
            name = '[' + name + ']';
        text += (text.empty() ? "" : " ") + name;
    }
    return text;
}

SP<settings> quiet_preferences(editing_services& services)
{
    g_animation_enabled = g_animate_tree_expansion = false;
    services.write("User/Preferences.corvane-settings", R"({"caret_style": "solid", "auto_complete": false})");
    return services.loader()->load_settings("Preferences.corvane-settings");
}

} // namespace

std::string describe_tabs(const edit_window& editor)
{
    std::string text = describe_group(editor, 0);
    for (int group = 1; group < editor.num_groups(); group++)
        text += " | " + describe_group(editor, group);
    return text;
}

void finish_reading(const edit_window& editor)
{
    const auto is_read = [](const sheet* member) { return !member->get_buffer().isReading(); };
    const auto all_read = [&] {
        return std::ranges::all_of(editor.get_sheets(), is_read) &&
               std::ranges::all_of(editor.sheets().get_transient_sheets(), is_read);
    };
    if (!run_until(all_read))
        throw std::runtime_error("a document is still being read");
    drain_main_queue();
}

std::string window_title(const edit_window& editor)
{
    return gtk_window_get_title(editor.get_px_window()->toplevel);
}

editor_fixture::editor_window::editor_window(editor_fixture& owner, int id, const std::string& project_file_name)
    : editor(make_sp<edit_window>(&owner, id, project_file_name, owner.services.file_system(),
                                  owner.services.packages(), owner.services.loader(), owner.plugins.get(),
                                  owner.preferences, owner.session)),
      shown(editor, owner.window_size, owner.services.look.get())
{
    owner.services.bind(&shown);
    shown.may_close = [this] { return editor->can_close(false, edit_window::open_files); };
}

editor_fixture::editor_fixture(const std::vector<std::string>& shipped, point size, const plugin_starter& start_plugins)
    : services(shipped), preferences(quiet_preferences(services)),
      plugins(start_plugins ? start_plugins(services) : nullptr), window_size(size), editor(add_window().editor.get()),
      shown(windows.front().shown)
{
    set_virtual_current_directory(files.path());
    begin_reading_files();
}

editor_fixture::~editor_fixture()
{
    // A reader must not outlive the engine's services.
    for (const editor_window& each : windows)
        finish_reading(*each.editor);
    windows.clear();
    drain_main_queue();
}

SP<text_sheet> editor_fixture::open(const std::string& name, const std::string& contents, unsigned flags)
{
    SP<text_sheet> opened = editor->open_file(files.write(name, contents), FileEncoding::Undefined, -1, flags);
    finish_reading(*editor);
    editor->update_layout();
    return opened;
}

std::string editor_fixture::marked() const
{
    const sheet* on_display = editor->get_selected_sheet(true);
    if (!on_display)
        throw std::runtime_error("no sheet is on display");
    return marked_text{ on_display->get_buffer().str(), on_display->get_view()->selectionSet() }.str();
}

void editor_fixture::prefer(const std::string& options)
{
    for (const value added = parsed(options); const auto& [key, setting] : added.as_map())
        preferences->values[key] = setting;
    preferences->notify_change();
    drain_main_queue();
}

editor_fixture::editor_window& editor_fixture::add_window(const std::string& project_file_name)
{
    return windows.emplace_back(*this, int(windows.size()) + 1, project_file_name);
}

window* editor_fixture::new_window(int, const_substring project_file_name)
{
    editor_window& made = add_window(project_file_name.str());
    made.editor->new_transient_file("");
    return made.shown.get();
}

edit_window* editor_fixture::find_window_for_project(const std::string& project_path) const
{
    for (const editor_window& each : windows)
        if (each.shown.get() && each.editor->project_file_name() == project_path)
            return each.editor.get();
    return nullptr;
}

command* editor_fixture::find_command(const_substring name)
{
    const auto found = std::ranges::find_if(application_commands, [&](const auto& c) { return name == c->name(); });
    if (found != application_commands.end())
        return found->get();
    return plugins ? plugins->find_application_command(name) : nullptr;
}
