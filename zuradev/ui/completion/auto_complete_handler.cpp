#include "zuradev/ui/completion/auto_complete_handler.h"

#include "base/unicode.h"
#include "px/event.h"
#include "ui/table/filter_state.h"
#include "ui/table/table_control.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/completion/auto_complete_source.h"
#include "zuradev/ui/completion/completed_word.h"
#include "zuradev/ui/completion/completion_flags.h"
#include "zuradev/ui/completion/completion_popup.h"
#include "zuradev/ui/completion/taken_completion.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/scope/auto_indent.h"
#include "zuradev/ui/text/snippet/snippet_parser.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr const char* tracked_key = "auto_complete";

std::string typed_prefix(const SP<TextBufferView>& view, int64_t caret)
{
    const std::wstring word = word_before(view, caret);
    return convert_wstring_to_utf8_replacing(word.data(), word.size());
}

// Good scores are negative, so this asks for a second one that is less than two thirds as good.
bool is_clear_winner(int32_t best, int32_t second)
{
    return 2 * best < 3 * second;
}

// The typed word at each caret, with the lead of the trigger where that has been typed too. They never overlap.
std::vector<SelectionRegion> replaced_regions(const SP<TextBufferView>& view, const SelectionSet& carets,
                                              const std::wstring& trigger)
{
    const zevur::usubstring lead = strip_trailing_word(view, trigger);
    std::vector<SelectionRegion> regions;
    for (const SelectionRegion caret : carets)
    {
        SelectionRegion word = word_region_before(view, caret.b);
        const int64_t lead_start = word.a - std::ssize(lead);
        if (!lead.empty() && lead_start >= 0 && lead == view->buffer()->substr({ lead_start, word.a }))
            word.a = lead_start;
        word.a = std::max(word.a, regions.empty() ? 0 : regions.back().b);
        regions.push_back(word);
    }
    return regions;
}

// A broken snippet inserts nothing, so the typed word must not go for it.
bool check_snippet(const std::wstring& body)
{
    SnippetNode root;
    const SnippetParseResult result = parseContents(body, root);
    if (result != SnippetParsed)
        NotificationManager::instance()->statusMessage(std::string("Error parsing content for snippet: ") +
                                                       parseErrorMessages[result]);
    return result == SnippetParsed;
}

} // namespace

auto_complete_handler::auto_complete_handler(zuradev_text_control* text_control)
    : text_control(text_control), view(text_control->view)
{}

auto_complete_handler::~auto_complete_handler()
{
    hide_auto_complete_window();
}

auto_complete_handler::outcome auto_complete_handler::init(const std::string& insert_best, int index, unsigned flags)
{
    disable_auto_insert = flags & completion_flag::disable_auto_insert;

    // The plugins that are asked may end the request, or take the carets away.
    std::optional<candidate_list> list = gather_candidates(text_control, !insert_best.empty(), flags);
    if (!list || ended || view->selectionSet().empty())
        return outcome::nothing_done;

    const bool takes_best = !insert_best.empty() && !list->shared_trigger;
    track_carets();
    make_list(*list);
    if (!update_completions(!takes_best))
    {
        if (row_count() == 0 && !takes_best && !list->exact && !disable_auto_insert)
            NotificationManager::instance()->statusMessage("No available completion");
        return outcome::nothing_done;
    }
    if (!takes_best)
        return decide(*list, index);
    if (!list->exact && !list->mixed && source->score(0) > 0)
        return outcome::nothing_done;
    const ScopedAction action(insert_best, view->buffer(), true);
    return commit_at_once(index);
}

void auto_complete_handler::track_carets()
{
    const auto caret_of = [](SelectionRegion region) { return SelectionRegion(region.b, region.b); };
    view->selection()->auxSelection(tracked_key) = { .regions = mapRegions(view->selectionSet(), caret_of),
                                                     .beyondUndo = true };
    started_empty = word_region_before(view, tracked_carets().front().b).empty();
}

// Empty after an undo, which knows nothing of them.
const SelectionSet& auto_complete_handler::tracked_carets() const
{
    static const SelectionSet none;
    const AuxSelection* tracked = view->selection()->findAuxSelection(tracked_key);
    return tracked ? tracked->regions : none;
}

void auto_complete_handler::make_list(candidate_list& list)
{
    source = std::make_unique<auto_complete_source>(list, view);
    table = make_sp<table_control>(source.get(), "auto_complete", nullptr);
    table->handler = this;
    table->fit_rows_to_width = true;
}

auto_complete_handler::outcome auto_complete_handler::decide(const candidate_list& list, int index)
{
    if (disable_auto_insert)
        return show_popup();
    if (row_count() == 1)
        return commit_at_once(index);
    if (!list.shared_trigger && !list.mixed && is_clear_winner(source->score(0), source->score(1)))
        return commit_at_once(-1);
    return show_popup();
}

auto_complete_handler::outcome auto_complete_handler::commit_at_once(int index)
{
    if (const auto taken = take_completion(false, index))
        insert_completion(view, *taken);
    return outcome::committed;
}

auto_complete_handler::outcome auto_complete_handler::show_popup()
{
    // What nobody asked for must not scroll the text away from where the user looks.
    if (disable_auto_insert && !isInSight(view, view->selectionSet().back()))
        return outcome::nothing_done;
    popup = std::make_unique<completion_popup>(text_control, table.get());
    if (!popup->get_window())
        return outcome::nothing_done;
    table->scroll_to_show_row(selected_row());
    return outcome::popup_shown;
}

bool auto_complete_handler::maybe_cancel_auto_complete()
{
    if (!popup)
        return true;
    const SelectionSet& selection = view->selectionSet();
    const SelectionSet& tracked = tracked_carets();
    if (tracked.empty() || tracked.size() != selection.size())
        return false;

    const std::wstring first_word = word_before(view, tracked.front().b);
    for (size_t i = 0; i < tracked.size(); ++i)
    {
        const SelectionRegion word = word_region_before(view, tracked[i].b);
        if (!word.contains(selection[i]) || (word.empty() && !started_empty) ||
            view->buffer()->substr(word) != first_word)
            return false;
    }
    return update_completions(true);
}

// False when nothing is left that would be of use.
bool auto_complete_handler::update_completions(bool use_state)
{
    const int64_t caret = tracked_carets().front().b;
    if (disable_auto_insert && is_cancelled_by_scope(caret))
        return false;

    const int chosen_entry = row_chosen ? source->entry_index_for_row(selected_row()) : -1;
    const std::string prefix = typed_prefix(view, caret);
    source->update_filter(prefix);

    int row = source->row_for_entry_index(chosen_entry);
    row_chosen = row >= 0;
    if (!row_chosen)
        row = source->default_selected_row(use_state ? text_control->auto_complete_state : nullptr);
    table->select_row(row, select_flag_clear | select_flag_no_notify | select_flag_no_animation | select_flag_reveal);

    if (popup)
        popup->mark_size_dirty();
    if (row_count() != 1)
        return row_count() > 0;
    return source->candidate(0).is_snippet || source->candidate(0).trigger != prefix;
}

bool auto_complete_handler::is_cancelled_by_scope(int64_t caret) const
{
    TextBuffer& buffer = *view->buffer();
    return buffer.indentRules().cancelCompletion(buffer.substr(expandPointToHardLine(view, caret)),
                                                 buffer.syntaxNameStack(caret));
}

bool auto_complete_handler::update_auto_complete_window_position()
{
    return !popup || popup->update_position();
}

int auto_complete_handler::row_count() const
{
    return source ? source->get_num_rows() : 0;
}

int auto_complete_handler::selected_row() const
{
    return table ? table->get_selected_row() : -1;
}

void auto_complete_handler::prev_completion()
{
    choose_row((selected_row() > 0 ? selected_row() : row_count()) - 1);
}

void auto_complete_handler::next_completion()
{
    choose_row(is_last_row_selected() ? 0 : selected_row() + 1);
}

void auto_complete_handler::choose_row(int row)
{
    if (!table)
        return;
    row_chosen = true;
    table->select_row(row, select_flag_clear | select_flag_reveal);
}

std::optional<taken_completion> auto_complete_handler::take_completion(bool record, int index)
{
    std::optional<taken_completion> taken = chosen_completion(record, index);
    // Before the edit, so that its listeners find the completion over.
    hide_auto_complete_window();
    return taken;
}

std::optional<taken_completion> auto_complete_handler::chosen_completion(bool record, int index) const
{
    const int row = index >= 0 && row_count() > 0 ? index % row_count() : selected_row();
    if (row < 0 || row >= row_count() || tracked_carets().empty())
        return std::nullopt;

    const std::string prefix = typed_prefix(view, tracked_carets().front().b);
    if (record && row_chosen && !prefix.empty() && text_control->auto_complete_state)
        text_control->auto_complete_state->record(prefix, source->row_text(row));

    const auto words = replaced_regions(view, tracked_carets(), fromUtf8(source->candidate(row).trigger));
    taken_completion taken{ words, view->buffer()->substr(words.front()), fromUtf8(source->candidate(row).contents),
                            source->candidate(row).is_snippet };
    if (taken.contents.empty() || (taken.is_snippet && !check_snippet(taken.contents)))
        return std::nullopt;
    return taken;
}

void auto_complete_handler::hide_auto_complete_window()
{
    if (std::exchange(ended, true) || !table)
        return;
    table->handler = nullptr;
    popup.reset();
    table.reset();
    source.reset();
    view->selection()->eraseAuxSelection(tracked_key);
}

bool auto_complete_handler::on_row_clicked(int, const px_mouse_button_event_t* event)
{
    if (event->button != px_button_t::left || event->action != px_button_action_t::released)
        return false;
    px_drop_further_clicks();
    // This deletes the handler. The list holds itself until the event has returned.
    text_control->commit_completion();
    return true;
}
