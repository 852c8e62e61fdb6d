#include "application/window/edit_window.h"

#include "application/overlay/overlay_control.h"
#include "application/pane/group_area.h"
#include "application/panel/console_panel.h"
#include "application/panel/input_panel.h"
#include "application/panel/status_bar.h"
#include "application/sheet/disk_check.h"
#include "application/sheet/text_sheet.h"
#include "application/window/file_replacer.h"
#include "application/window/panel_host.h"
#include "application/window/side_bar.h"
#include "application/window/tab_menus.h"
#include "application/window/window_builds.h"
#include "application/window/window_commands.h"
#include "application/window/window_display.h"
#include "application/window/window_find.h"
#include "application/window/window_folders.h"
#include "application/window/window_overlays.h"
#include "application/window/window_project.h"
#include "base/path.h"
#include "px/appearance.h"
#include "px/event.h"
#include "px/keys.h"
#include "ui/control/meta_class.h"
#include "ui/settings/setting_or.h"
#include "ui/table/filter_state.h"
#include "ui/theme/states.h"
#include "ui/window/window.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/style/styler_manager.h"

edit_window::edit_window(window_owner* windows, int id, const std::string& project_file_name,
                         px_file_system* file_system, catalogue* packages, settings_loader* loader,
                         window_plugins* plugins, SP<settings> preferences, SP<settings> session_settings)
    : id_(id), handle(make_sp<reference>()), services_{ windows, file_system, packages,
                                                        loader,  plugins,     std::move(preferences) },
      project_settings_(make_sp<settings>()), auto_complete_state_(std::make_unique<filter_state>()),
      file_history_(std::make_unique<history_list>(history_list::drop_duplicates)),
      overlays_(new window_overlays(*this)), finder_(new window_find(*this)), groups_(new group_area(this, this)),
      side_bar_(new side_bar(&sheets())), status_bar_(make_sp<status_bar>()),
      display_(new window_display(this, groups_.get(), side_bar_.get(), status_bar_.get(), loader)),
      folders_(new window_folders(*this)), project_(new window_project(*this, project_file_name)),
      builds_(new window_builds(*this)), panels_(new panel_host(this, this, &sheets(), loader)),
      replacer_(new file_replacer(*this))
{
    handle->window = this;
    apply_color_scheme_attributes();
    services_.preferences->add_on_change(this, [this] { apply_color_scheme_attributes(); });

    add_child(groups_->get_control());
    display_->apply();
    add_panels();
    if (plugins)
        plugins->register_window_control(this);

    if (const value* inherited = session_settings->find("new_window_settings"); inherited && inherited->is_map())
        read_session(inherited->as_map());
    project_->reload_project();
    focus_group(0);
}

edit_window::~edit_window()
{
    services_.preferences->clear_on_change(this);
    if (services_.plugins)
        services_.plugins->deregister_window_control(this);
    handle->window = nullptr;
}

void edit_window::add_panels()
{
    panels_->configure_output = [this](zuradev_text_control* text) { finder_->maybe_set_as_result_buffer(text); };
    finder_->add_panels();
    panels_->add("input", make_sp<input_panel>(services_.loader));
    const auto console = make_sp<console_panel>(services_.loader);
    if (services_.plugins)
        console->run_line = [this](const auto& line, const auto& view) {
            services_.plugins->run_line(line, this, view);
        };
    panels_->add("console", console);
}

const meta_class* edit_window::class_get_class()
{
    static const meta_class meta("edit_window", create_property_map(), control::class_get_class());
    return &meta;
}

edit_window* edit_window::of(const window* top_level)
{
    control* const root = top_level ? top_level->get_root_control() : nullptr;
    return root && root->get_class() == class_get_class() ? static_cast<edit_window*>(root) : nullptr;
}

// What the collaborators do.

sheet_list& edit_window::sheets() const
{
    return groups_->sheets();
}

const std::string& edit_window::project_file_name() const
{
    return project_->file_name();
}

bool edit_window::is_empty() const
{
    return project_file_name().empty() && folders_->empty() && sheets().size() == 0;
}

sheet* edit_window::get_selected_sheet_in_group(int group, bool preview_counts) const
{
    return sheets().get_selected_sheet_in_group(group, preview_counts);
}

pane_container_control* edit_window::current_pane() const
{
    return groups_->current_pane();
}

const grid_layout& edit_window::get_layout() const
{
    return groups_->get_layout();
}

void edit_window::set_layout(const grid_layout& layout)
{
    groups_->set_layout(layout);
}

dialog_panel_control* edit_window::lookup_panel(const_substring name) const
{
    return panels_->lookup(name);
}

output_panel* edit_window::get_output_panel(const_substring name)
{
    return panels_->get_output_panel(name);
}

void edit_window::show_panel(dialog_panel_control* panel, const value& args)
{
    panels_->show(panel, args);
}

void edit_window::show_panel(const_substring name, const value& args)
{
    panels_->show(panels_->lookup(name), args);
}

void edit_window::hide_panel(bool cancel)
{
    panels_->hide(cancel);
}

overlay_control* edit_window::lookup_overlay(const_substring name) const
{
    return current_pane() ? current_pane()->lookup_overlay(name) : nullptr;
}

void edit_window::show_overlay(overlay_control* overlay, const value& args)
{
    if (overlay && current_pane())
        current_pane()->show_overlay(overlay, args);
}

SP<overlay_control> edit_window::create_overlay(const_substring name, int group)
{
    return overlays_->create_overlay(name, group);
}

void edit_window::on_tab_menu(point position, int group, int index)
{
    show_tab_menu(get_px_window(), services_.packages, position, group, index);
}

void edit_window::on_row_menu(point position, const std::vector<std::pair<int, int>>& tabs)
{
    show_open_files_menu(get_px_window(), position, tabs);
}

// What it shows of itself.

void edit_window::apply_color_scheme_attributes()
{
    const auto scheme = setting_or<std::wstring>(*services_.preferences, "color_scheme");
    update_color_attributes(this, StylerManager::instance()->load(scheme)->colourScheme().background);
    px_set_dark_appearance(!(state_flags() & state_file_light));
}

void edit_window::update_title()
{
    if (!get_px_window())
        return;
    std::string title, path;
    uint32_t flags = setting_or(*services_.preferences, "show_full_path", true) ? px_title_full_path : 0;
    if (const sheet* shown = get_selected_sheet(true))
    {
        title = shown->get_name();
        if (const std::string folder = shown->get_name_disambiguator(); !folder.empty())
            title += " — " + folder;
        path = shown->get_file_path();
        flags |= shown->is_dirty() ? px_title_edited : 0;
    }
    std::string project = base_name(project_file_name()).str();
    if (project.empty() && folders_->list())
        project = folders_->list()->description();
    px_set_window_title(get_px_window(), title.c_str(), path.c_str(), flags,
                        project.empty() ? nullptr : project.c_str());
}

void edit_window::on_sheet_changed(sheet* shown)
{
    update_title();
    if (shown)
        finder_->maybe_set_as_result_buffer(as_text_sheet(shown)->get_text_control());
    if (dialog_panel_control* panel = panels_->current_panel())
        panel->sheet_changed(shown);
    if (pane_container_control* pane = shown ? pane_container_control::around(shown->get_view_control()) : nullptr)
        pane->on_sheet_changed(shown);
    status_bar_->sheet_changed(shown);
    if (!display_->current_settings().show_open_files)
        folders_->follow_sheet(shown);
}

void edit_window::on_sheet_row_selected(sheet* selected)
{
    folders_->follow_sheet(selected);
}

void edit_window::on_window_changed()
{
    if (!get_window())
        return run_close_callbacks();
    display_->apply();
    update_title();
}

// Input.

void edit_window::input_focus_gained()
{
    // First, since the disk may take its time for the others.
    for (int group = 0; group < num_groups(); ++group)
        if (const SP<text_sheet> in_view = as_text_sheet(get_selected_sheet_in_group(group, true)))
            in_view->disk().user_came();
    for (sheet* const tab : sheets().get_sheets())
        as_text_sheet(tab)->disk().follow();
    services_.windows->window_focused();
}

// While a panel or the side bar has the keys, the groups still get commands such as "save", but the text gets none.
void edit_window::add_to_focus_chain(std::vector<SP<control>>* chain)
{
    chain->push_back(this);
    if (control* area = groups_->get_control(); focused_child() != area)
    {
        area->add_to_focus_chain(chain);
        if (dynamic_cast<zuradev_text_control*>(chain->back().get()))
            chain->pop_back();
    }
    if (focused_child())
        focused_child()->add_to_focus_chain(chain);
}

void edit_window::create_commands(command_list* commands)
{
    if (services_.plugins)
        services_.plugins->create_window_commands(this, commands);
    for (const window_command_table& table : { core_window_commands, search_window_commands, project_window_commands,
                                               build_window_commands, overlay_window_commands })
        add_commands(*this, table, commands);
}

command* edit_window::find_command(const_substring name)
{
    command* const own = control::find_command(name);
    return own ? own : services_.windows->find_command(name);
}

bool edit_window::query_context(const context_match* condition)
{
    return panels_->query_context(*condition) || control::query_context(condition);
}

// Before a panel, which somebody who has just replaced still has open, but after a list of completions.
bool edit_window::pre_handle_event(const px_event_t* event)
{
    const bool is_escape = event->type == px_event_type::key && event->key.pressed && event->key.key == px_key_escape;
    const text_sheet* const shown = as_text_sheet(get_selected_sheet(true));
    return is_escape && !(shown && shown->get_text_control()->auto_complete) && replacer_->stop();
}

bool edit_window::handle_event(const px_event_t* event)
{
    switch (event->type)
    {
    case px_event_type::file_dropped: open_file_or_folder(event->file_dropped.path, EXPAND_FOLDER); return true;
    case px_event_type::full_screen_exit: display_->set_distraction_free_mode(false); return true;
    default: return false;
    }
}
