#include "tests/ui/theme/gallery.h"

#include "tests/ui/widgets/sized_control.h"
#include "ui/table/concat_table_data_source.h"
#include "ui/table/entry_container.h"
#include "ui/table/filter_source.h"
#include "ui/table/group_table_data_source.h"
#include "ui/table/table_row.h"
#include "ui/table/tabset_control.h"
#include "ui/table/tree_control.h"
#include "ui/theme/themed_container_control.h"
#include "ui/widgets/eliding_label_control.h"
#include "ui/widgets/grid_container.h"
#include "ui/widgets/icon_buttons.h"
#include "ui/widgets/label_control.h"
#include "ui/widgets/scroll_area_control.h"
#include "ui/widgets/tool_tip.h"

namespace
{

constexpr double side_bar_width = 224, tabs_height = 41, panel_top = 571, status_top = 654;

// Each blank at the start of a name is a level of a tree.
class name_source final : public table_data_source
{
public:
    name_source(std::vector<std::string> names, const char* label_class)
        : names(std::move(names)), label_class(label_class)
    {}

    int get_num_rows() override { return int(names.size()); }
    int get_row_indentation_level(int row) override { return int(names[row].find_first_not_of(' ')); }

    SP<control> create_control(int row) override
    {
        const auto label = make_sp<fading_label_control>(names[row].substr(get_row_indentation_level(row)));
        label->set_theme_class_name(label_class);
        label->calculate_bounds();
        return label;
    }

    int get_row_num_children(int row) override
    {
        int end = row + 1;
        while (end < get_num_rows() && get_row_indentation_level(end) > get_row_indentation_level(row))
            end++;
        return end - row - 1;
    }

    int get_row_parent(int row) override
    {
        int parent = row - 1;
        while (parent >= 0 && get_row_indentation_level(parent) >= get_row_indentation_level(row))
            parent--;
        return parent;
    }

private:
    const std::vector<std::string> names;
    const char* const label_class;
};

class filtered_names final : public filter_source
{
public:
    filtered_names(std::vector<const char*> names, const char* name, const char* filter)
        : filtered_names(prepare(names), name)
    {
        update_filter(filter);
    }

    // The completion list has no padding above and below, since its rows bring their own.
    SP<control> create_control(int row) override
    {
        const SP<control> content = filter_source::create_control(row);
        if (label_class != std::string_view("auto_complete_label"))
            return content;
        const SP<control> label = content->first_child();
        content->remove_child(label.get());
        label->set_position({ 4, 5 });
        return new entry_container({ label->bounds().x2, 24 }, { label.get() });
    }

private:
    struct prepared
    {
        std::unique_ptr<memory_arena> arena = std::make_unique<memory_arena>(4096);
        std::vector<filter_entry> entries;
    };

    filtered_names(prepared p, const char* name) : filter_source(p.entries, std::move(p.arena), name) {}

    static prepared prepare(const std::vector<const char*>& names)
    {
        prepared p;
        for (const char* name : names)
            p.entries.push_back(make_filter_entry(name, p.arena.get(), true));
        return p;
    }
};

// Stands for a document, which gives its scroll bars its own background.
class page_control final : public scrolled_control
{
public:
    page_control() : scrolled_control({ 1600, 2400 }) { set_theme_class_name("zuradev_text_control"); }

    bool get_background_color(color* out) override { return *out = background, true; }

    color background;
};

template <class Control>
Control* of_class(const char* theme_class, Control* c, uint64_t states = 0)
{
    c->set_theme_class_name(theme_class);
    c->add_state(states, false);
    return c;
}

void place(control* parent, SP<control> child, rect bounds)
{
    child->set_bounds(bounds);
    parent->add_child(child);
}

SP<control> make_button(const char* caption, uint64_t states = 0)
{
    const auto button = make_sp<button_control>();
    button->set_text(caption);
    button->add_state(states, false);
    return button;
}

SP<control> make_list(table_data_source* source, const char* theme_class, const char* row_class)
{
    const auto list = make_sp<table_control>(source, theme_class, row_class);
    list->fit_rows_to_width = true;
    list->select_row(0, 0);
    return new scroll_area_control(list, list.get());
}

SP<control> make_status_bar()
{
    const auto grid = make_sp<grid_container>(1, 3);
    grid->spacing = 24;
    grid->horizontal_margin = grid->vertical_margin = 0;
    grid->column_weights[0] = 1;
    int column = 0;
    for (const char* text : { "9 matches", "Spaces: 4", "C++" })
        grid->add_managed_child(new label_control(text), 0, column++, align_left);
    return new themed_container_control("status_bar", grid);
}

// Fold buttons, and the labels that no other place shows.
void add_samples(control* page)
{
    double y = 8;
    for (uint64_t states : { uint64_t(0), state_expanded, state_hover, state_expanded | state_hover })
    {
        place(page, of_class("fold_button_control", new button_control, states), { 8, y, 26, y + 20 });
        y += 20;
    }

    const char* const path = "corvane/ui/widgets/eliding_label_control.cpp";
    const auto elided = make_sp<eliding_label_control>();
    elided->set_text(path);
    place(page, elided, { 40, 11, 240, 27 });
    place(page, new fading_label_control(path), { 40, 31, 240, 47 });
}

control* find_below(control* top, std::string_view theme_class, uint64_t states)
{
    if (top->get_theme_class_name() == theme_class && (top->state_flags() & states) == states)
        return top;
    for (const SP<control>& child : top->children())
        if (control* found = find_below(child.get(), theme_class, states))
            return found;
    return nullptr;
}

} // namespace

gallery::gallery() : editor(of_class("edit_window", new control))
{
    place(this, editor, { 0, 0, size.x, size.y });
    place(editor.get(), make_side_bar(), { 0, 0, side_bar_width, panel_top });
    place(editor.get(), make_tabs(), { side_bar_width, 0, size.x, tabs_height });
    place(editor.get(), make_text_area(), { side_bar_width, tabs_height, size.x, panel_top });
    place(editor.get(), make_find_panel(), { 0, panel_top, size.x, status_top });
    place(editor.get(), make_status_bar(), { 0, status_top, size.x, size.y });

    const auto place_in_front = [](control* parent, SP<control> child, rect bounds) {
        child->set_z_order(-1);
        place(parent, child, bounds);
    };
    place_in_front(editor.get(), make_overlay(), { 600, tabs_height, 1200, 487 });
    place_in_front(editor.get(), make_command_list(), { 240, 370, 600, 530 });
    place_in_front(this, make_completions(), { 264, 160, 572, 270 });
    place_in_front(this, make_tool_tip("Case sensitive (Alt+C)"), { 264, 300, 416, 325 });
}

gallery::~gallery() = default;

void gallery::set_background(color page)
{
    update_color_attributes(editor.get(), to_fcolor(page));
    for (themed_control* field : fields)
        field->set_tint(page);
    auto* text = static_cast<page_control*>(find("zuradev_text_control"));
    text->background = page;
    text->area->on_background_color_changed();
}

void gallery::show_states()
{
    auto* tree = static_cast<tree_control*>(find("sidebar_tree"));
    for (int source_row : { 14, 18 })
        tree->expand_parents_for_source_row(source_row, false);
    tree->select_row(1, select_flag_no_animation);

    auto* tabs = static_cast<tabset_control*>(find("tabset_control"));
    tabs->select_tab(0, 0);
    update_layout();
    const uint64_t tab_states[] = {
        0, 0, state_dirty, state_hover, state_selected | state_dirty, state_hover | state_dirty,
    };
    for (int i = 0; i < std::ssize(tab_states); i++)
        tabs->get_tab(i)->add_state(tab_states[i], false);
    tabs->get_tab(5)->get_close_button()->add_state(state_hover, false);

    for (const char* list : { "sidebar_tree", "quick_panel", "auto_complete" })
        static_cast<table_control*>(find(list))->get_row_control(2)->add_state(state_hover, false);
    find("disclosure_button_control", state_expanded)->add_state(state_hover, false);
    find("icon_button_control", state_right)->add_state(state_hover, false);
}

control* gallery::find(std::string_view theme_class, uint64_t states)
{
    if (control* found = find_below(this, theme_class, states))
        return found;
    throw std::runtime_error("the gallery shows no " + std::string(theme_class));
}

template <class Source, class... Args>
Source* gallery::make_source(Args&&... args)
{
    return static_cast<Source*>(sources.emplace_back(std::make_unique<Source>(std::forward<Args>(args)...)).get());
}

SP<control> gallery::make_side_bar()
{
    auto* all = make_source<concat_table_data_source>();
    const auto add_group = [&](const char* heading, std::vector<std::string> names, const char* label_class) {
        auto* group = make_source<group_table_data_source>(make_source<name_source>(names, label_class));
        group->set_parent_name(heading);
        all->add_source(group, false);
    };
    add_group("OPEN FILES", { "file_writer.cpp", "file_writer.h", "wildcard.cpp" }, nullptr);
    add_group("FOLDERS",
              { "corvane",
                " application",
                "  main.cpp",
                " base",
                "  log.h",
                " ui",
                "  settings",
                "   value.h",
                "  color_names.cpp",
                "  color_names.h",
                "  command.cpp",
                "  command.h",
                "  filter_entry.cpp",
                "  filter_entry.h",
                "  filter_util.cpp",
                "  filter_util.h",
                "  history_list.cpp",
                "  history_list.h",
                " .clang-format",
                " CMakeLists.txt",
                " README.md",
                " run",
                " test" },
              "sidebar_label");

    const auto tree = make_sp<tree_control>(all, "sidebar_tree");
    tree->fit_rows_to_width = true;
    tree->expand_row(0, false);
    return new themed_container_control("sidebar_container", new scroll_area_control(tree, tree.get()));
}

SP<control> gallery::make_tabs()
{
    const std::vector<std::string> names = {
        "file_writer.cpp", "file_writer.h", "wildcard.cpp", "hovered.h", "selected_and_dirty.h", "closing.h",
    };
    return new tabset_control(make_source<name_source>(names, nullptr));
}

SP<control> gallery::make_text_area()
{
    auto* page = new page_control;
    add_samples(page);
    return new themed_container_control("pane_container_control", new scroll_area_control(page, page));
}

SP<control> gallery::make_overlay()
{
    const std::vector<const char*> paths = {
        "base/file.h",      "base/file.cpp",       "base/file_writer.h", "base/file_writer.cpp",
        "px/file_system.h", "ui/filter_entry.cpp", "px/fill_mode.h",     "ui/filter_entry.h",
    };
    const auto grid = make_sp<grid_container>(2, 1);
    grid->row_weights[1] = grid->column_weights[0] = 1;
    grid->add_managed_child(make_field("file"), 0, 0);
    grid->add_managed_child(
        make_list(make_source<filtered_names>(paths, "quick_panel", "file"), "quick_panel", "quick_panel_row"), 1, 0);
    return new themed_container_control("overlay_control", grid);
}

SP<control> gallery::make_command_list()
{
    const std::vector<const char*> commands = { "File: Save All", "Set Syntax: C++", "Toggle Side Bar" };
    auto* source = make_source<filtered_names>(commands, "quick_panel", "s");
    source->single_label_rows = true;
    return new themed_container_control("overlay_control", make_list(source, "quick_panel", "mini_quick_panel_row"));
}

SP<control> gallery::make_completions()
{
    const std::vector<const char*> words = { "item_added", "item_count", "item_finished", "is_idle_time" };
    auto* source = make_source<filtered_names>(words, "auto_complete", "ite");
    source->single_label_rows = true;
    return new themed_container_control("popup_control", make_list(source, "auto_complete", nullptr));
}

SP<control> gallery::make_find_panel()
{
    const auto icons = make_sp<icon_button_panel>();
    for (const char* icon : { "icon_regex", "icon_case", "icon_whole_word", "icon_reverse", "icon_wrap",
                              "icon_in_selection", "icon_highlight", "icon_preserve_case" })
    {
        const bool is_on = 0b0101'0110 >> options.size() & 1;
        icons->add_toggle_button(icon, &options.emplace_back(is_on), nullptr, nullptr);
    }

    const auto grid = make_sp<grid_container>(2, 6);
    grid->column_weights[2] = 1;
    grid->add_managed_child(icons, 0, 0);
    grid->add_managed_child(new label_control("Find What:"), 0, 1, align_right);
    grid->add_managed_child(new label_control("Replace With:"), 1, 1, align_right);
    grid->add_managed_child(make_field("folder"), 0, 2);
    grid->add_managed_child(make_field("directory"), 1, 2);
    grid->add_managed_child(make_button("Find"), 0, 3);
    grid->add_managed_child(make_button("Hovered", state_hover), 0, 4);
    grid->add_managed_child(make_button("Pressed", state_hover | state_pressed), 0, 5);
    grid->add_managed_child(make_button("Replace"), 1, 3);
    grid->add_managed_child(make_button("Replace All"), 1, 4);
    return new themed_container_control("panel_control", grid);
}

SP<control> gallery::make_field(const char* text)
{
    const auto line = make_sp<sized_control>(control_size{ .min = { 20, 20 } });
    place(line.get(), new label_control(text), { 6, 2, 200, 18 });
    return fields.emplace_back(new themed_container_control("text_line_control", line));
}
