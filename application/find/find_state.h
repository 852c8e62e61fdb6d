#pragma once

#include "application/find/find_highlights.h"
#include "ui/model/observable.h"
#include "ui/settings/value.h"

#include <memory>

class history_list;

// What a window looks for, with which options, and the searches for it in one view. A search does nothing without a
// view or a text to find, and puts the texts that it uses into their histories. A long one goes on while the window
// responds, until the document, the selection or what is looked for changes. What is typed into the text waits for it.
class find_state
{
public:
    find_state();
    ~find_state();

    // The view may be null. Its matches are highlighted while a find panel is open.
    void set_current_view(SP<TextBufferView> next, bool panel_open);
    const SP<TextBufferView>& current_view() const { return view; }

    void find_next() { step(false); }
    void find_prev() { step(true); }
    void find_all();
    void replace_next();
    void replace_all();

    // A find panel calls this when it is shown. With "in selection" on, the lines that the user has selected become the
    // area to search.
    void renew_area();

    // Searches while the user types: from the position on, and without an entry in the history.
    void find_from(int64_t position, std::function<void()> when_nothing_is_found);
    // Waits a little for the search that is at work, if there is one.
    void await_search();
    void stop_search();
    bool is_searching() const { return search.is_running(); }

    // These take their text from the last selected region, or from the word at its caret.
    void slurp_find_string();
    void slurp_replace_string();
    void find_under() { step_from_word(false); }
    void find_under_prev() { step_from_word(true); }
    void find_all_under();

    // Grows the carets to words. When there are no carets, it adds the next occurrence of the selected text to the
    // selection or, with skip, has it replace the one that was added last.
    void find_under_expand(bool skip);

    // The options, as the flags of find_replace.h.
    unsigned flags() const;

    void commit_find_string();
    void commit_replace_string();

    // Makes the text that is selected in the view the one to find, if it lies within one line. Answers whether it did.
    bool take_selected_text(const SP<TextBufferView>& from);
    // Takes the text to find from the window that changed it last.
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
