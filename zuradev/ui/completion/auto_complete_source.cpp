#include "zuradev/ui/completion/auto_complete_source.h"

#include "ui/table/filter_label_control.h"
#include "ui/widgets/grid_container.h"
#include "zuradev/ui/text/render/font_settings.h"
#include "zuradev/ui/text/render/px_canvas.h"
#include "zuradev/ui/text/render/px_unicode_font.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr double hint_spacing = 2;

// Null when the view has no font of the platform's.
px_font_t* row_font(const TextBufferView& view, unsigned style)
{
    auto* font = view.options() ? dynamic_cast<px_unicode_font*>(loadFontOfSettings(*g_canvas, *view.options(), style))
                                : nullptr;
    return font ? font->px_font() : nullptr;
}

} // namespace

auto_complete_source::auto_complete_source(candidate_list& list, SP<TextBufferView> view)
    : filter_source(list.entries, std::move(list.arena), "auto_complete"), candidates(std::move(list.candidates)),
      view(std::move(view))
{
    lower_filter = false;
    match_flags = match_prefix_bonus | match_case_insensitive;
    if (!list.mixed && !list.exact)
        match_flags |= match_word_start;
}

auto_complete_source::~auto_complete_source() = default;

int32_t auto_complete_source::score(int row) const
{
    return fuzzy_match_string(get_filter(), entry_for_row(row).filter_text, entry_for_row(row).cost, match_flags);
}

SP<control> auto_complete_source::create_control(int row)
{
    if (entry_index_for_row(row) < 0)
        return nullptr;
    const const_substring text = row_text(row);
    const char* tab = text.find('\t');
    const const_substring main(text.begin(), tab ? tab : text.end());
    const const_substring hint(tab ? tab + 1 : text.end(), text.end());

    const auto grid = make_sp<grid_container>(1, hint.empty() ? 1 : 2);
    grid->row_weights[0] = grid->column_weights[0] = 1;
    grid->spacing = hint_spacing;
    grid->add_managed_child(make_label(main, matched_positions(row), 0), 0, 0, align_left);
    if (!hint.empty())
        grid->add_managed_child(make_label(hint, {}, fontItalic), 0, 1, align_right);

    const point size = grid->calculate_size().preferred;
    grid->set_bounds({ 0, 0, size.x, size.y });
    return grid;
}

SP<control> auto_complete_source::make_label(const_substring text, const position_record& matched,
                                             unsigned font_style) const
{
    const SP<filter_label_control> label = make_filter_label();
    label->set_theme_class_name(label_class);
    label->text = text;
    label->matched = matched;
    if (px_font_t* font = row_font(*view, font_style))
        label->set_font(font, row_font(*view, fontBold));
    label->calculate_bounds();
    return label;
}
