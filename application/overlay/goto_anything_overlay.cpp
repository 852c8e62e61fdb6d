#include "application/overlay/goto_anything_overlay.h"

#include "application/overlay/goto_anything_file_handler.h"
#include "application/overlay/goto_list.h"
#include "application/sheet/sheet_list.h"

struct goto_anything_overlay::place_kind
{
    // Null for a text that names a file.
    static const place_kind* of(const std::string& text)
    {
        static constexpr place_kind kinds[] = {
            { ':', make_line_list, false },
            { '@', make_symbol_list, true },
            { '#', make_word_list, true },
        };
        const auto found = std::ranges::find(kinds, text.empty() ? '\0' : text[0], &place_kind::character);
        return found == std::end(kinds) ? nullptr : found;
    }

    char character;
    std::unique_ptr<goto_list> (*make_list)(goto_anything_file_handler*, SP<sheet>);
    bool is_filtered; // by the text behind the character
};

namespace
{

std::unique_ptr<filter_source> no_rows()
{
    std::vector<filter_entry> none;
    return std::make_unique<filter_source>(none, nullptr, quick_panel_class);
}

} // namespace

goto_anything_overlay::goto_anything_overlay(goto_anything_file_handler* files, sheet_list* sheets, int group,
                                             filter_window_state* state, settings_loader* loader)
    : files(files), sheets(sheets), group(group), state(state), loader(loader)
{}

goto_anything_overlay::~goto_anything_overlay() = default;

void goto_anything_overlay::show(const value& args)
{
    if (!kept)
        begin();
    begin_typing(args);
}

void goto_anything_overlay::begin()
{
    kept.emplace(sheets, group);
    file_list = make_file_list(files);
    files->begin_select();

    set_filter_window(new filter_window(no_rows(), this, state, loader, tall_row_class, -1));
    get_filter_window()->on_text = [this](const std::string& text) { on_text(text); };
    get_filter_window()->on_done = [this](int) { hide(); };
}

void goto_anything_overlay::on_text(const std::string& text)
{
    if (const place_kind* wanted = place_kind::of(text); wanted != kind)
        switch_to(wanted);
    if (!kept)
        return;

    const std::string typed = text.substr(kind ? 1 : 0);
    if (std::unique_ptr<filter_source> rows = current_list()->make_rows(typed))
        get_filter_window()->set_source(std::move(rows), kind ? compact_row_class : tall_row_class);
    has_rows = true;
    get_filter_window()->filter_by(!kind || kind->is_filtered ? typed : "");
}

void goto_anything_overlay::switch_to(const place_kind* wanted)
{
    if (std::exchange(has_rows, false))
        current_list()->leave(get_filter_window()->set_source(no_rows(), tall_row_class));
    if (!kept)
        return;

    kind = wanted;
    places = kind ? kind->make_list(files, sheets->get_front_sheet_in_group(group)) : nullptr;
    if (places)
        places->on_changed = [this] { list_again(); };
}

void goto_anything_overlay::list_again()
{
    if (previewing)
        get_filter_window()->refresh();
    else
        get_filter_window()->set_text(get_filter_window()->get_text());
}

void goto_anything_overlay::on_highlighted(int index, const_substring)
{
    previewing = true;
    const sheet_list::keep_focus typing_goes_on(*sheets, true);
    current_list()->highlight(index);
}

void goto_anything_overlay::on_selected(int index, const_substring)
{
    current_list()->choose(index);
    // The keys go to what has been chosen, also when a panel had them before.
    sheets->focus_group(group);
}

void goto_anything_overlay::on_cancelled()
{
    const sheet_list::keep_focus until_hidden(*sheets, true);
    kept_sheet before = *kept;
    current_list()->leave(nullptr);
    before.bring_back();
}

void goto_anything_overlay::on_hidden()
{
    kept.reset();
    file_list.reset();
    places.reset();
    kind = nullptr;
    has_rows = previewing = false;
    files->end_select();
}
