#include "zuradev/ui/control/text_control.h"

#include "base/path.h"
#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"
#include "ui/settings/settings_loader.h"
#include "zuradev/ui/control/primary_selection.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/render/px_canvas.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

std::unique_ptr<zuradev_text_control::handler> (*g_make_text_control_handler)(zuradev_text_control*) = nullptr;

namespace
{

SP<settings> load_syntax_settings(settings_loader* loader, const_substring syntax)
{
    return loader->load_settings(with_extension(leaf_name(syntax), "corvane-settings").c_str());
}

} // namespace

zuradev_text_control::zuradev_text_control(SP<TextBuffer> buffer, text_control_init_data init)
    : view(buffer->addView(g_canvas)), loader(init.loader), auto_complete_state(init.auto_complete_state),
      primary(make_sp<primary_selection>(view.get()))
{
    buffer->addFileLoadedCallback(
        this, [this] { file_loaded(); }, false);
    buffer->addFileLoadedCallback(
        this, [this] { update_carets(); }, false);
    buffer->addModifiedCallback(this, [this] { buffer_modified(); });
    buffer->addSelectionModifiedCallback(this, [this] { selection_modified(); });
    buffer->addModifiedCallback(this, [this] { maybe_cancel_auto_complete(); });
    buffer->addSelectionModifiedCallback(this, [this] { maybe_cancel_auto_complete(); });
    buffer->addPostSaveCallback(this, [this] { hide_auto_complete_window(); });

    view->control = this;
    view->viewport.translationChanged = [this](point target, bool animate) { on_scroll(target, animate); };
    view->addSettingsChangedCallback(this, [this] { settings_changed(); });
    view->addFoldsChangedCallback(this, [this] { folds_changed(); });
    view->selection()->addAuxDataCallback(this, [this] { settings_changed(); });

    // Last, so that the control has dealt with each event by the time the handler hears of it.
    if (g_make_text_control_handler)
        assign_handler(g_make_text_control_handler(this));
}

zuradev_text_control::~zuradev_text_control()
{
    hide_auto_complete_window();
    view->control = nullptr;
    view->viewport.translationChanged = nullptr;
    assign_handler(nullptr);
    primary->detach();

    buffer()->clearCallbacksByTag(this);
    view->clearCallbacksByTag(this);
    view->selection()->clearCallbacksByTag(this);
}

const meta_class* zuradev_text_control::class_get_class()
{
    static const meta_class meta("zuradev_text_control", create_property_map(), control::class_get_class());
    return &meta;
}

const SP<TextBuffer>& zuradev_text_control::buffer() const
{
    return view->buffer();
}

std::wstring zuradev_text_control::str() const
{
    return buffer()->str();
}

void zuradev_text_control::assign_syntax(SP<settings> layer, const_substring syntax)
{
    layer->clear_parents();
    layer->add_parent(loader->load_settings("Base File.corvane-settings"));
    layer->add_parent(loader->load_settings("Preferences.corvane-settings"));
    layer->add_parent(load_syntax_settings(loader, syntax));
    layer->values["syntax"] = syntax;
}

bool zuradev_text_control::has_syntax(const SP<settings>& layer, const_substring syntax) const
{
    return layer->has_parent(load_syntax_settings(loader, syntax));
}

void zuradev_text_control::assign_handler(std::unique_ptr<handler> replacement)
{
    if (handler_)
        buffer()->clearCallbacksByTag(handler_.get());
    handler_ = std::move(replacement);
    if (!handler_)
        return;

    handler* const listener = handler_.get();
    buffer()->addModifiedCallback(listener, [listener] { listener->on_modified(); });
    buffer()->addSelectionModifiedCallback(listener, [listener] { listener->on_selection_modified(); });
    buffer()->addPreSaveCallback(listener, [listener] { listener->on_pre_save(); });
    buffer()->addPostSaveCallback(listener, [listener] { listener->on_post_save(); });
    buffer()->addFileLoadedCallback(
        listener, [listener] { listener->on_load(); }, false);
}

void zuradev_text_control::file_loaded()
{
    painter.text_replaced();
    buffer_modified();
}

void zuradev_text_control::buffer_modified()
{
    mark_changes_dirty();
    report_size_change(this);
}

void zuradev_text_control::selection_modified()
{
    // Every view of the document hears of a change in any of them. One that is not concerned must not take the
    // desktop's selection from the one in which the user is selecting.
    if (get_px_window() && (has_input_focus() || !primary->is_current()))
        primary->advertise(get_px_window());
    restart_carets();
    mark_changes_dirty();
}

void zuradev_text_control::folds_changed()
{
    mark_changes_dirty();
    update_carets();
    report_size_change(this);
}

// Also for a change of the named regions.
void zuradev_text_control::settings_changed()
{
    mark_changes_dirty();
    update_carets();
    check_for_changed_background_color();
    report_size_change(this);
}
