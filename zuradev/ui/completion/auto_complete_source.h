#pragma once

#include "base/ref_counted.h"
#include "ui/table/filter_source.h"
#include "zuradev/ui/completion/candidates.h"

class TextBufferView;

// The rows of the completion popup: the candidates that match what has been typed, in the font of the view. What
// follows a tab in a row's text is a hint, which stands at the right.
class auto_complete_source final : public filter_source
{
public:
    // Takes the candidates out of the list.
    auto_complete_source(candidate_list& list, SP<TextBufferView> view);
    ~auto_complete_source() override;

    // These three take a row that exists. A lower score is better.
    const completion_candidate& candidate(int row) const { return candidates[entry_index_for_row(row)]; }
    const_substring row_text(int row) const { return entry_for_row(row).text; }
    int32_t score(int row) const;

    SP<control> create_control(int row) override;

private:
    SP<control> make_label(const_substring text, const position_record& matched, unsigned font_style) const;

    const std::vector<completion_candidate> candidates;
    const SP<TextBufferView> view;
};
