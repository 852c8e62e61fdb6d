#include "application/window/window_builds.h"

#include "application/window/edit_window.h"
#include "application/window/file_replacer.h"
#include "application/window/window_commands.h"
#include "application/window/window_project.h"
#include "application/window/window_variables.h"
#include "base/log.h"
#include "ui/settings/error.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

std::string variant_of(const value& args)
{
    std::string variant;
    get_child(args, "variant", &variant);
    return variant;
}

bool is_build_visible(edit_window& w, const value& args)
{
    const std::string variant = variant_of(args);
    return variant.empty() || w.builds().has_build_variant(variant);
}

// "set_build_system" takes a "file", or the "index" of one of the project's.

void choose(edit_window& w, const value& args)
{
    if (std::string file; get_child(args, "file", &file))
        w.builds().set_build_system(file);
    else if (int index = 0; get_child(args, "index", &index))
        w.builds().set_build_system_by_index(index);
}

bool is_choice_visible(edit_window& w, const value& args)
{
    int index = 0;
    return !get_child(args, "index", &index) || w.builds().has_build_system_by_index(index, nullptr);
}

bool is_chosen(edit_window& w, const value& args)
{
    if (std::string file; get_child(args, "file", &file))
        return file == w.builds().chosen_build_system();
    int index = 0;
    return get_child(args, "index", &index) && index >= 0 && index == w.builds().get_build_system_by_index();
}

const char* describe_choice(edit_window& w, const value& args, string_buffer* buffer)
{
    int index = 0;
    const_substring name;
    if (!get_child(args, "index", &index) || !w.builds().has_build_system_by_index(index, &name))
        return nullptr;
    buffer->clear();
    buffer->append(name);
    return buffer->c_str();
}

constexpr window_command::row table[] = {
    { .name = "build",
      .run = [](edit_window& w, const value& args) { w.builds().build(variant_of(args)); },
      .is_visible = is_build_visible },
    { .name = "set_build_system",
      .run = choose,
      .is_visible = is_choice_visible,
      .is_checked = is_chosen,
      .description = describe_choice },
    { .name = "toggle_save_all_on_build",
      .run = [](edit_window& w, const value&) { w.builds().save_all_on_build = !w.builds().save_all_on_build; },
      .is_checked = [](edit_window& w, const value&) { return w.builds().save_all_on_build; } },
};

} // namespace

const window_command_table build_window_commands = table;

int window_builds::get_build_system_by_index() const
{
    const auto entries = project_build_systems(owner.project().data());
    const auto chosen = std::ranges::find_if(entries, [this](const value& entry) {
        const std::string* const name = build_name(entry);
        return name && *name == build_system;
    });
    return build_system.empty() || chosen == entries.end() ? -1 : int(chosen - entries.begin());
}

bool window_builds::has_build_system_by_index(int index, const_substring* name) const
{
    const auto entries = project_build_systems(owner.project().data());
    const std::string* const found = size_t(index) < entries.size() ? build_name(entries[size_t(index)]) : nullptr;
    if (found && name)
        *name = *found;
    return found != nullptr;
}

void window_builds::set_build_system_by_index(int index)
{
    if (const_substring name; has_build_system_by_index(index, &name))
        set_build_system(name);
}

std::string window_builds::applied_build_system() const
{
    if (!build_system.empty())
        return build_system;
    const sheet* const shown = owner.get_selected_sheet(true);
    if (!shown || shown->get_view()->selectionSet().empty())
        return {};
    const NameStack scope = shown->get_buffer().syntaxNameStack(shown->get_view()->selectionSet().back().a);
    return match_build_system(scopeText(scope), owner.project().data(), *owner.services().packages);
}

bool window_builds::extract_build_system_contents(value* out, error* failure) const
{
    const std::string reference = applied_build_system();
    return !reference.empty() &&
           read_build_system(reference, owner.project().data(), *owner.services().packages, out, failure);
}

bool window_builds::has_build_variant(const_substring name) const
{
    value contents;
    return extract_build_system_contents(&contents, nullptr) && has_variant(contents, name);
}

void window_builds::build(const_substring variant)
{
    // The window may be closed under a dialog, or by a plugin that hears of a save.
    const SP<edit_window> kept(&owner);
    if (save_all_on_build && owner.replacer().postpone([this, name = variant.str()] { build(name); }))
        return;
    if (save_all_on_build)
        owner.save_all_named();

    if (applied_build_system().empty())
        return reportError("No Build System");
    value contents;
    if (error failure; !extract_build_system_contents(&contents, &failure))
        return reportError(failure.format());

    const build_request request = resolve_build(std::move(contents), variant, extract_variables(owner));
    if (command* const target = owner.find_command(request.target))
        target->run(request.args);
    else
        log_helper() << "Unable to find target command: " << request.target;
}

void window_builds::extract_command_palette_entries(std::vector<command_t>* out)
{
    const bool is_of_project = extract_project_build_systems(owner.project().data()).contains(applied_build_system());
    if (value contents; extract_build_system_contents(&contents, nullptr))
        add_build_palette_entries(contents, is_of_project, out);
}

void window_builds::write_session(value_map* out) const
{
    set_child(*out, "build_system", build_system);
    set_child(*out, "save_all_on_build", save_all_on_build);
}

void window_builds::read_session(const value_map& in)
{
    get_child(in, "build_system", &build_system);
    get_child(in, "save_all_on_build", &save_all_on_build);
}
