#include "application/sheet/sheet_controls.h"

#include "ui/settings/setting_or.h"
#include "ui/settings/settings_loader.h"
#include "zuradev/ui/control/minimap_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

SP<sheet_text_control> make_text(SP<TextBuffer> buffer, settings_loader* loader, const window_state& state,
                                 const_substring syntax)
{
    const auto text = make_sp<sheet_text_control>(std::move(buffer), loader, state);
    const auto layer = make_sp<settings>();
    text->assign_syntax(layer, syntax);
    text->view->options(layer);
    return text;
}

} // namespace

sheet_controls::sheet_controls(text_sheet* owner, SP<TextBuffer> buffer, settings_loader* loader,
                               const window_state& state, const_substring syntax)
    : text(make_text(std::move(buffer), loader, state, syntax)), area(new sheet_scroll_area(owner, text.get())),
      minimap(new zuradev_minimap_control(text->view))
{
    const auto layer = make_sp<settings>();
    layer->add_parent(text->view->options());
    layer->add_parent(loader->load_settings("Minimap.corvane-settings"));
    minimap->view->options(layer);

    const auto choose_bars = [this] {
        const ViewStyle& style = text->view->style();
        area->set_wanted_bars(style.wantVerticalScrollBar, style.wantHorizontalScrollBar);
    };
    text->view->addSettingsChangedCallback(this, choose_bars);
    choose_bars();
}

sheet_controls::~sheet_controls()
{
    text->view->clearCallbacksByTag(this);
    area->owner = nullptr;
}

std::string sheet_controls::get_syntax() const
{
    return setting_or<std::string>(*text->view->options(), "syntax");
}

void sheet_controls::set_syntax(const_substring syntax)
{
    const SP<settings> layer = text->view->options();
    text->assign_syntax(layer, syntax);
    layer->notify_change();
}

void sheet_controls::show_minimap(bool show)
{
    // The text control keeps only a minimap that is shown up to date.
    text->minimap = show ? minimap.get() : nullptr;
    area->set_header_control(scroll_area_control::control_side::right, text->minimap);
    if (show)
        minimap->calculate_translation();
}
