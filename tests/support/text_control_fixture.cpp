#include "tests/support/text_control_fixture.h"

#include "base/file.h"
#include "tests/support/loaded_theme.h"
#include "tests/support/source_tree.h"
#include "tests/support/value_literal.h"
#include "ui/input/key_map_file.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/value_parser.h"
#include "zuradev/ui/text/scope/completion_loader.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

namespace
{

std::vector<std::string> with_basic_packages(std::vector<std::string> shipped)
{
    for (const char* name : { "Default", "Theme - Default", "Color Scheme - Default", "Text" })
        if (std::ranges::find(shipped, name) == shipped.end())
            shipped.push_back(name);
    return shipped;
}

value read_shipped(const std::string& name)
{
    std::string text;
    value contents;
    if (!read_file(source_tree_path("packages/Default/" + name).c_str(), &text, 1 << 24) ||
        !parse_value(text, &contents))
        throw std::runtime_error("cannot read " + name);
    return contents;
}

SP<zuradev_text_control> make_text_control(const SP<TextBuffer>& buffer, text_control_init_data init,
                                           const std::string& options)
{
    value_map values = parsed(options).as_map();
    values.insert({ { "caret_style", "solid" }, { "auto_complete", false } });
    const auto layer = make_sp<settings>(std::move(values));

    auto text = make_sp<zuradev_text_control>(buffer, init);
    text->assign_syntax(layer, setting_or<std::string>(*layer, "syntax", "Packages/Text/Plain text.tmLanguage"));
    text->view->options(layer);
    return text;
}

} // namespace

editing_services::editing_services(const std::vector<std::string>& shipped)
    : engine_fixture(with_basic_packages(shipped)), look(load_theme(*this))
{
    SnippetManager::startup();
    g_completion_loader = new completion_loader(packages(), file_system());
}

editing_services::~editing_services()
{
    drain_main_queue();
    delete std::exchange(g_completion_loader, nullptr);
    SnippetManager::shutdown();
}

void editing_services::bind(control_window* shown) const
{
    load_binding_map_from_value(read_shipped("Default.corvane-keymap"), &shown->keys);
    shown->buttons.load_from_value(read_shipped("Default.corvane-mousemap"));
}

text_control_fixture::text_control_fixture(const std::string& marked, const std::string& options,
                                           const std::vector<std::string>& shipped, point size)
    : services(shipped), buffer(make_sp<TextBuffer>()),
      text(make_text_control(buffer, { services.loader(), &chosen_completions }, options)), view(text->view),
      area(make_sp<scroll_area_control>(text, text.get())), shown(area, size, services.look.get())
{
    area->stick_to_top = area->stick_to_bottom = area->smooth_scrolling = false;
    services.bind(&shown);
    text->acquire_input_focus();
    reset(marked);
    drain_main_queue();
}

text_control_fixture::~text_control_fixture()
{
    text->hide_auto_complete_window();
}

void text_control_fixture::reset(const std::string& marked)
{
    marked_text contents = marked_text::parse(marked);
    buffer->clear(true);
    buffer->beginAction("");
    buffer->insertCharacters(0, contents.text, true);
    view->mutableSelectionSet() = std::move(contents.selection);
    buffer->endAction(false, false);
    buffer->clearUndoStack();
    area->scroll_to({}, false, true);
    area->update_layout();
}

void text_control_fixture::set(const std::string& options)
{
    for (const value added = parsed(options); const auto& [key, setting] : added.as_map())
        view->options()->values[key] = setting;
    view->options()->notify_change();
    drain_main_queue();
    area->update_layout();
}

std::string text_control_fixture::marked() const
{
    return marked_text{ buffer->str(), view->selectionSet() }.str();
}

point text_control_fixture::point_of(int64_t position) const
{
    return text->position_to_window(position) + point{ 2, std::floor(view->lineHeight() / 2) };
}
