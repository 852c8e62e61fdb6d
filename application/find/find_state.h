#pragma once

#include "application/find/find_highlights.h"
#include "ui/model/observable.h"
#include "ui/settings/value.h"

#include <memory>

class history_list;

// What a window looks for, and how; and the searches with it in one view. They do nothing without a view or without a
// text to find, and each puts the texts that it uses into their histories. One that takes long goes on while the window
// answers, until the text, the selection or what is looked for changes. What is typed for the text waits for it.
class find_state
{
public:
    find_state();
    ~find_state();

    // The view may be null. While a find panel is open its matches are highlighted.
    void set_current_view(SP<TextBufferView> next, bool panel_open);
    const SP<TextBufferView>& current_view() const { return view; }

    void find_next() { step(false); }
    void find_prev() { step(true); }
    void find_all();
    void replace_next();
    void replace_all();

    // For a find panel that is shown: with "in selection" on, the lines that the user has selected become the area to
    // search.
    void renew_area();

    // For a search as the user types: it starts at the position, and leaves the history alone.
    void find_from(int64_t position, std::function<void()> when_nothing_is_found);
    // Waits a little for a search that is still at work.
    void await_search();
    void stop_search();
    bool is_searching() const { return search.is_running(); }

    // These take their text from the last selected region, or from the word at its caret.
    void slurp_find_string();
    void slurp_replace_string();
    void find_under() { step_from_word(false); }
    void find_under_prev() { step_from_word(true); }
    void find_all_under();

    // Carets grow to words; without any, the next place of the selected text joins the selection. With skip it takes
    // the place of the one that joined last.
    void find_under_expand(bool skip);

    // The options, as the flags of find_replace.h.
    unsigned flags() const;

    void commit_find_string();
    void commit_replace_string();

    // For a find panel that is shown: what is selected in the view, if that lies within one line.
    bool take_selected_text(const SP<TextBufferView>& from);
    // All windows share the text to find: this takes it from the one that changed it last.
    void take_shared_find_string();

    observable<std::wstring> find_string, replace_string;
    observable<bool> regex, case_sensitive, whole_word, reverse, in_selection, preserve_case;
    observable<bool> wrap{ true }, highlight{ true }, select_text{ true };

    // Shared with the fields, which may be the last of a window to go.
    const std::shared_ptr<history_list> find_history, replace_history;

private:
    friend bool from_value(const value& v, find_state* out);

    bool begin_search();
    void run(SearchSteps steps);
    void run(SearchSteps steps, std::chrono::milliseconds at_once, patient_search::listener told);
    void step(bool previous);
    void step_from_word(bool previous);
    unsigned step_flags(bool previous) const;
    void report(bool found);
    std::optional<SelectionRegion> slurp();
    bool is_match(const SP<TextBufferView>& from, SelectionRegion region) const;
    std::optional<SelectionRegion> selected_text(const SP<TextBufferView>& from) const;
    std::wstring pattern_for(const std::wstring& text) const;
    void search_for_text(const std::wstring& text);

    std::function<void(SelectionSet)> area_to_keep() const;
    SelectionSet within() const;
    void in_selection_changed();
    void document_changed();
    void update_highlights();
    void share_find_string() const;

    SP<TextBufferView> view;
    bool find_panel_open = false;
    bool restoring = false;
    SelectionRegion added_last; // by find_under_expand
    SelectionSet searched_from; // the selection while a search is at work
    patient_search search;
    find_highlights highlights;
    observer sharer, area_keeper, highlighter;
};

// The lasting options and the histories. The newest entry of the history becomes the text to find.
value to_value(const find_state& state);
bool from_value(const value& v, find_state* out);
