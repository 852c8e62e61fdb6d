#include "application/find/find_panel.h"

#include "application/find/find_field.h"
#include "application/find/find_state.h"
#include "application/sheet/excursion.h"
#include "application/sheet/sheet.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

find_panel::find_panel(find_panel_mode mode, find_state* state, settings_loader* loader)
    : search_panel(state, loader,
                   matching_options | document_options | (mode == find_panel_mode::replace ? replacing_options : 0u)),
      mode(mode)
{}

find_panel::~find_panel()
{
    if (find_text)
        find_text->buffer()->clearCallbacksByTag(this);
}

std::vector<search_panel::row> find_panel::create_rows()
{
    if (mode == find_panel_mode::replace)
        return { create_find_row(), create_replace_row() };
    return { create_find_row() };
}

search_panel::row find_panel::create_find_row()
{
    const auto find_next = [this] { state->find_next(); };
    const auto find_prev = [this] { state->find_prev(); };
    const auto find_all = [this] {
        state->find_all();
        close();
    };
    const auto keep_match = [this] {
        state->await_search();
        state->commit_find_string();
        close();
    };

    // Not the text is watched but the field, so that typing the last search over itself searches too.
    find_text = create_find_field();
    find_text->buffer()->addModifiedCallback(this, [this] { search_as_typed(); });
    return { "Find What:",
             find_text,
             { { "Find", "find_next", find_next },
               { "Find Prev", "find_prev", find_prev },
               { "Find All", R"(find_all {"close_panel": true})", find_all } },
             mode == find_panel_mode::incremental_find ? std::function<void()>(keep_match) : find_next };
}

search_panel::row find_panel::create_replace_row()
{
    const auto replace_next = [this] { state->replace_next(); };
    const auto replace_all = [this] {
        state->replace_all();
        close();
    };
    return { "Replace With:",
             create_replace_field(),
             { { "Replace", "replace_next", replace_next },
               { "Replace All", R"(replace_all {"close_panel": true})", replace_all } },
             replace_next };
}

void find_panel::show(sheet* shown, const value& args)
{
    origin.reset();
    sheet_changed(shown);
    state->renew_area();
    // Last, since it takes the keys, and a plugin that hears of that may close the sheet.
    search_panel::show(shown, args);
}

void find_panel::sheet_changed(sheet* shown)
{
    const SP<TextBufferView> view = shown ? shown->get_view() : nullptr;
    state->set_current_view(view, true);

    // The same sheet is reported again when its name or its saved state changes.
    if (mode != find_panel_mode::incremental_find || (origin && origin->view() == view))
        return;
    origin = view ? std::make_shared<excursion>(view) : nullptr;
    origin_position = view && !view->selectionSet().empty() ? view->selectionSet().front().begin() : 0;
}

void find_panel::search_as_typed()
{
    // The text also changes when a command takes it from the document, whose selection must then stay.
    if (origin && find_text->has_input_focus())
        state->find_from(origin_position, [start = origin] { start->go_back(); });
}

void find_panel::cancel()
{
    state->stop_search();
    if (const std::shared_ptr<excursion> start = std::move(origin))
        start->go_back();
}

void find_panel::hide()
{
    state->in_selection.set(false);
    leave();
}

// One that replaces goes on in the area of one that finds.
void find_panel::give_way(const dialog_panel_control* next)
{
    if (dynamic_cast<const find_panel*>(next))
        leave();
    else
        hide();
}

void find_panel::leave()
{
    if (const std::shared_ptr<excursion> ended = std::move(origin))
    {
        const ScopedAction action("", ended->view()->buffer());
        trimAfterMotion(ended->view());
    }
    state->set_current_view(state->current_view(), false);
}
