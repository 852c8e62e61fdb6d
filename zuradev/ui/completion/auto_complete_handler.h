#pragma once

#include "base/ref_counted.h"
#include "ui/table/table_control_handler.h"

#include <memory>
#include <optional>

class auto_complete_source;
class completion_popup;
class SelectionSet;
class table_control;
class TextBufferView;
class zuradev_text_control;
struct candidate_list;
struct taken_completion;

// One request for a completion, from its start until its popup closes. The candidates are gathered once, and typing
// only narrows them. The text control owns it; whoever calls it holds it too, since an edit may end it.
class auto_complete_handler final : table_control_handler
{
public:
    enum class outcome
    {
        popup_shown,
        committed,
        nothing_done,
    };

    explicit auto_complete_handler(zuradev_text_control* text_control);
    ~auto_complete_handler() override;

    // Inserts a clear winner at once, and otherwise opens the popup. With insert_best, the string of the command that
    // asks for it, the row of that index, or for -1 the best, is inserted if it is good enough, in an undo group with
    // that string as its label. The flags are those of completion_flags.h.
    outcome init(const std::string& insert_best, int index, unsigned flags);

    // Called at every edit and move of a caret, and at every painting of the text. False when the popup has to close.
    [[nodiscard]] bool maybe_cancel_auto_complete();
    [[nodiscard]] bool update_auto_complete_window_position();

    // Whether a row is selected.
    bool primed() const { return selected_row() >= 0; }
    bool is_first_row_selected() const { return selected_row() == 0; }
    bool is_last_row_selected() const { return selected_row() + 1 == row_count(); }

    // Select the row before or after. The last row and the first are neighbours.
    void prev_completion();
    void next_completion();

    // Hides the popup, and answers what is to take the place of the word at every caret: the row of that index, or for
    // -1 the selected one. With record, a row that the user has moved to is selected at once the next time.
    std::optional<taken_completion> take_completion(bool record, int index);

    // Closes the popup, and ends the request for good.
    void hide_auto_complete_window();

    bool disable_auto_insert = false;

private:
    bool on_row_clicked(int row, const px_mouse_button_event_t* event) override;

    void make_list(candidate_list& list);
    void track_carets();
    const SelectionSet& tracked_carets() const;
    bool update_completions(bool use_state);
    bool is_cancelled_by_scope(int64_t caret) const;
    outcome decide(const candidate_list& list, int index);
    outcome commit_at_once(int index);
    outcome show_popup();

    int row_count() const;
    int selected_row() const;
    void choose_row(int row);
    std::optional<taken_completion> chosen_completion(bool record, int index) const;

    zuradev_text_control* const text_control;
    const SP<TextBufferView> view;

    std::unique_ptr<auto_complete_source> source;
    SP<table_control> table;
    std::unique_ptr<completion_popup> popup;

    bool row_chosen = false; // the user has moved the selection
    bool started_empty = false;
    bool ended = false;
};
