#include "application/find/find_state.h"

#include "application/find/occurrences.h"
#include "base/long_work.h"
#include "base/unicode.h"
#include "px/awaited_work.h"
#include "px/clipboard.h"
#include "ui/model/history_list.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/util/regex_util.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// The regions in which "in selection" searches. Without a scope they are never drawn.
constexpr char area_name[] = "find_area";

struct lasting_option
{
    const char* key;
    observable<bool> find_state::*member;
    unsigned flag;
};

constexpr lasting_option lasting_options[] = {
    { "regex", &find_state::regex, FIND_REGEX },
    { "case_sensitive", &find_state::case_sensitive, FIND_CASE_SENSITIVE },
    { "whole_word", &find_state::whole_word, FIND_WHOLE_WORD },
    { "reverse", &find_state::reverse, FIND_REVERSE },
    { "wrap", &find_state::wrap, FIND_WRAP },
    { "preserve_case", &find_state::preserve_case, FIND_PRESERVE_CASE },
    { "highlight", &find_state::highlight, 0 },
};

// Searches that end within the first are done before the next key, whoever sends that. While the user types, the next
// letter is more likely than a match is worth waiting for.
constexpr std::chrono::milliseconds command_patience(400), typing_patience(50);

// For a search that lasts: the status bar says so, and the keys for its text wait for the outcome.
class search_notice
{
public:
    search_notice(const SP<TextBufferView>& view, std::function<void()> stop)
        : view(view), awaited(view->control, std::move(stop))
    {
        view->statusEntries[key] = L"Searching... (Escape stops it)";
        view->notifyStatusChanged();
    }
    search_notice(const search_notice&) = delete;
    ~search_notice()
    {
        view->statusEntries.erase(key);
        view->notifyStatusChanged();
    }

    void search_has_ended() { awaited.release_keys(); }

private:
    static constexpr wchar_t key[] = L"find_state";

    const SP<TextBufferView> view;
    px_awaited_work awaited;
};

void show_status(const std::wstring& text)
{
    if (NotificationManager::alive())
        NotificationManager::instance()->statusMessage(text);
}

std::string to_utf8(const observable<std::wstring>& text)
{
    return convert_wstring_to_utf8_replacing(text.get().data(), text.get().size());
}

} // namespace

find_state::find_state()
    : find_history(std::make_shared<history_list>(history_list::keep_text)),
      replace_history(std::make_shared<history_list>(history_list::keep_text | history_list::allow_empty)),
      sharer([this] {
          stop_search();
          share_find_string();
      }),
      area_keeper([this] { in_selection_changed(); }), highlighter([this] { update_highlights(); })
{
    sharer.watch(&find_string);
    area_keeper.watch(&in_selection);
    highlighter.watch(&find_string);
    for (observable<bool>* option : { &regex, &case_sensitive, &whole_word, &in_selection, &highlight })
        highlighter.watch(option);
}

find_state::~find_state()
{
    set_current_view(nullptr, false);
}

// The view.

void find_state::set_current_view(SP<TextBufferView> next, bool panel_open)
{
    if (next == view && panel_open == find_panel_open)
        return;
    report(false);
    find_panel_open = panel_open;
    if (next != view)
    {
        stop_search();
        in_selection.set(false);
        if (view)
            view->buffer()->clearCallbacksByTag(this);
        view = std::move(next);
        added_last = {};
        if (view)
        {
            view->buffer()->addModifiedCallback(this, [this] { document_changed(); });
            view->buffer()->addSelectionModifiedCallback(this, [this] { document_changed(); });
            if (view->buffer()->isReading())
                view->buffer()->addFileLoadedCallback(
                    this, [this] { document_changed(); }, false);
        }
    }
    update_highlights();
}

SelectionSet find_state::within() const
{
    const AuxSelection* area = in_selection.get() && view ? view->selection()->findAuxSelection(area_name) : nullptr;
    return area ? area->regions : SelectionSet();
}

void find_state::in_selection_changed()
{
    SelectionSet area;
    if (view && in_selection.get())
    {
        area = view->selectionSet();
        area.removeEmptySelectionRegions();
    }
    if (!area.empty())
    {
        view->selection()->auxSelection(area_name).regions = std::move(area);
        return;
    }
    if (view)
        view->selection()->eraseAuxSelection(area_name);
    in_selection.set(false);
}

void find_state::renew_area()
{
    if (!in_selection.get())
        return;
    const SelectionSet& selected = view->selectionSet();
    if (selected.empty() || (!is_match(view, selected.back()) && !selected_text(view)))
        in_selection_changed();
}

void find_state::document_changed()
{
    if (search.is_running() && view->selectionSet() != searched_from)
        stop_search();
    // An undo can take the area away. The option must not promise what no longer holds.
    if (in_selection.get() && !view->selection()->findAuxSelection(area_name))
        in_selection.set(false);
    if (highlights.are_stale())
        update_highlights();
}

void find_state::update_highlights()
{
    if (view && find_panel_open && highlight.get() && !find_string.get().empty())
        highlights.show_soon(view, find_string.get(), flags(), within());
    else
        highlights.remove();
}

// A match that the panel has found is drawn in colours of its own.
void find_state::report(bool found)
{
    if (!view || !find_panel_open)
        return;
    view->findResult = found;
    if (view->control)
        view->control->mark_changes_dirty();
}

// Texts and options.

unsigned find_state::flags() const
{
    unsigned all = 0;
    for (const lasting_option& option : lasting_options)
        all |= (this->*option.member).get() ? option.flag : 0;
    return all;
}

unsigned find_state::step_flags(bool previous) const
{
    return (flags() ^ (previous ? FIND_REVERSE : 0)) | (select_text.get() ? 0 : FIND_NO_SELECTION);
}

void find_state::commit_find_string()
{
    // The fields would answer with the entry before.
    if (!find_string.get().empty())
        find_history->commit_entry(to_utf8(find_string));
}

void find_state::commit_replace_string()
{
    replace_history->commit_entry(to_utf8(replace_string));
}

void find_state::share_find_string() const
{
    if (!restoring)
        px_copy_to_clipboard(px_clipboard_t::find, to_utf8(find_string));
}

bool find_state::is_match(const SP<TextBufferView>& from, SelectionRegion region) const
{
    const time_limit limit(typing_patience);
    return !region.empty() && region.size() <= longest_text_to_find &&
           isMatch(from, region, find_string.get(), flags());
}

// What a regular expression has found is not what somebody looks for.
std::optional<SelectionRegion> find_state::selected_text(const SP<TextBufferView>& from) const
{
    if (from->selectionSet().empty())
        return std::nullopt;
    const SelectionRegion selected = from->selectionSet().back();
    if (selected.empty() || from->buffer()->countNewlines(selected) > 0 || (regex.get() && is_match(from, selected)))
        return std::nullopt;
    return text_under_caret(from);
}

bool find_state::take_selected_text(const SP<TextBufferView>& from)
{
    const std::optional<SelectionRegion> selected = selected_text(from);
    if (selected)
        find_string.set(pattern_for(from->buffer()->substr(*selected)));
    return selected.has_value();
}

void find_state::take_shared_find_string()
{
    if (string_buffer text; px_copy_from_clipboard(px_clipboard_t::find, &text) && !text.empty())
        find_string.set(fromUtf8(text));
}

std::wstring find_state::pattern_for(const std::wstring& text) const
{
    return regex.get() ? escapeRegex(text) : text;
}

void find_state::search_for_text(const std::wstring& text)
{
    find_string.set(pattern_for(text));
    commit_find_string();
}

std::optional<SelectionRegion> find_state::slurp()
{
    const std::optional<SelectionRegion> source = view ? text_under_caret(view) : std::nullopt;
    if (source)
        search_for_text(view->buffer()->substr(*source));
    return source;
}

void find_state::slurp_find_string()
{
    slurp();
}

void find_state::slurp_replace_string()
{
    if (const std::optional<SelectionRegion> source = view ? text_under_caret(view) : std::nullopt)
    {
        replace_string.set(view->buffer()->substr(*source));
        commit_replace_string();
    }
}

// Searches. Each works on copies, since the plugins that hear of it may change the view and the texts.

bool find_state::begin_search()
{
    commit_find_string();
    return view && !find_string.get().empty();
}

void find_state::run(SearchSteps steps)
{
    run(std::move(steps), command_patience, [this](bool found) { report(found); });
}

void find_state::run(SearchSteps steps, std::chrono::milliseconds at_once, patient_search::listener told)
{
    stop_search();
    searched_from = view->selectionSet();
    // The notice goes with the search, however that ends.
    auto notice = std::make_shared<std::optional<search_notice>>();
    const std::weak_ptr lasting(notice);
    steps.finish = [notice = std::move(notice), finish = std::move(steps.finish)] {
        if (*notice)
            (*notice)->search_has_ended();
        notice->reset(); // the rest may begin another search
        return finish();
    };
    search.start(view, std::move(steps), at_once, std::move(told));
    if (const auto awaited = lasting.lock())
    {
        show_status(L""); // it would hide the notice
        awaited->emplace(view, [this] { stop_search(); });
    }
}

void find_state::await_search()
{
    search.hurry(command_patience);
}

void find_state::stop_search()
{
    if (!search.is_running())
        return;
    search.stop();
    show_status(L"The search has been stopped");
}

void find_state::step(bool previous)
{
    if (begin_search())
        run(stepsToFind(view, within(), find_string.get(), step_flags(previous)));
}

// It only looks: until the user stays there, nothing is trimmed where the caret was.
void find_state::find_from(int64_t position, std::function<void()> when_nothing_is_found)
{
    if (!view || find_string.get().empty())
    {
        report(false);
        return when_nothing_is_found();
    }
    const auto show = [searched = view](SelectionRegion match) {
        if (match.a < 0)
            return;
        const ScopedAction action("", searched->buffer());
        searched->mutableSelectionSet() = SelectionSet(match);
        translateViewToShowRegion(searched, match, true);
    };
    run(stepsToNextMatch(view, within(), find_string.get(), position, true, flags(), show), typing_patience,
        [this, when_nothing_is_found = std::move(when_nothing_is_found)](bool found) {
            report(found);
            if (!found)
                when_nothing_is_found();
        });
}

void find_state::step_from_word(bool previous)
{
    const std::optional<SelectionRegion> word = slurp();
    if (!word || !view)
        return;
    const unsigned how = step_flags(previous);
    const int64_t start = how & FIND_REVERSE ? word->begin() : word->end();
    run(stepsToFindFrom(view, within(), find_string.get(), start, true, how));
}

void find_state::find_all()
{
    if (begin_search())
        run(stepsToFindAll(view, within(), find_string.get(), flags()));
}

void find_state::find_all_under()
{
    const std::optional<SelectionRegion> place = slurp();
    if (place && view)
        run(stepsToFindAll(view, {}, view->buffer()->substr(*place),
                           flags_for_occurrences(view, SelectionSet(*place))));
}

void find_state::find_under_expand(bool skip)
{
    const SP<TextBufferView> searched = view;
    if (!searched || searched->selectionSet().empty() || expand_carets_to_words(searched))
        return;
    const SelectionSet& selected = searched->selectionSet();
    const SelectionRegion last = std::ranges::count(selected, added_last) > 0 ? added_last : selected.back();
    const std::wstring text = last.size() <= longest_text_to_find ? searched->buffer()->substr(last) : L"";
    const std::optional<SelectionRegion> added = add_next_occurrence(searched, last, skip);
    added_last = added.value_or(last);
    if (!text.empty())
        search_for_text(text);
    report(added.has_value());
}

// For what is replaced: it tells where the searched area is by then.
std::function<void(SelectionSet)> find_state::area_to_keep() const
{
    return [searched = view](SelectionSet remaining) {
        if (searched->selection()->findAuxSelection(area_name))
            searched->selection()->auxSelection(area_name).regions = std::move(remaining);
    };
}

void find_state::replace_next()
{
    if (!begin_search())
        return;
    commit_replace_string();
    const auto find_next = [this](SearchSteps steps) {
        run(std::move(steps));
        return true;
    };
    const auto told = [this, searched = view, before = view->selectionSet()](bool) {
        const SelectionSet& after = searched->selectionSet();
        report(after != before && after.size() == 1 && !after.front().empty());
    };
    run(stepsToReplace(view, within(), find_string.get(), replace_string.get(), flags(), area_to_keep(), find_next),
        command_patience, told);
}

void find_state::replace_all()
{
    if (!begin_search())
        return;
    commit_replace_string();
    run(stepsToReplaceAll(view, within(), find_string.get(), replace_string.get(), flags(), area_to_keep()),
        command_patience, [this](bool) { report(false); });
}

// Sessions.

value to_value(const find_state& state)
{
    value_map map;
    for (const lasting_option& option : lasting_options)
        set_child(map, option.key, (state.*option.member).get());
    set_child(map, "find_history", *state.find_history);
    set_child(map, "replace_history", *state.replace_history);
    return map;
}

bool from_value(const value& v, find_state* out)
{
    if (!v.is_map())
        return false;
    for (const lasting_option& option : lasting_options)
        if (bool on; get_child(v, option.key, &on))
            (out->*option.member).set(on);

    // What a window had long ago does not displace what the user is looking for in another.
    out->restoring = true;
    get_child(v, "replace_history", out->replace_history.get());
    if (get_child(v, "find_history", out->find_history.get()) && !out->find_history->empty())
        out->find_string.set(fromUtf8((*out->find_history)[0]));
    out->restoring = false;
    return true;
}
