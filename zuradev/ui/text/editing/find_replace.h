// Searching a view, with the outcome in its selection and in the status bar. Only matches inside the regions of
// "within" count, unless it has none. A faulty pattern finds nothing, and the status bar says why.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

#include <functional>

constexpr unsigned FIND_REGEX = 1;
constexpr unsigned FIND_CASE_SENSITIVE = 2;
constexpr unsigned FIND_WHOLE_WORD = 4;
constexpr unsigned FIND_REVERSE = 8;
constexpr unsigned FIND_WRAP = 16;
constexpr unsigned FIND_PRESERVE_CASE = 32;
constexpr unsigned FIND_NO_SELECTION = 64; // puts a caret before the match

// The pattern and the flags with which the document is to be searched for a text.
std::wstring buildRegex(zevur::usubstring text, bool regex, bool caseSensitive, bool wholeWord, unsigned& searchFlags);

// The next match, or (-1, -1). Inclusive admits one that begins at the position or, going backwards, that reaches
// beyond it. With a format and a list, the list receives the replacement of that match.
SelectionRegion findSelectionRegionFrom(const SP<TextBufferView>& view, const SelectionSet& within,
                                        zevur::usubstring text, int64_t pos, bool inclusive, unsigned flags,
                                        const std::wstring* format = nullptr,
                                        std::vector<std::wstring>* replacements = nullptr);
// Whether the region is a match. Little else is looked at, and the status bar says nothing of it.
bool isMatch(const SP<TextBufferView>& view, SelectionRegion region, zevur::usubstring text, unsigned flags);

// These select and show what they find: the match after the selection, the one after the position, all.
bool find(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags);
bool findFrom(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, int64_t pos,
              bool inclusive, unsigned flags);
bool findAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text, unsigned flags);

// Replaces the selection if it is a match, and selects the next.
void replace(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
             const std::wstring& format, unsigned flags);
void replaceAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                const std::wstring& format, unsigned flags);
// With preserveCase each letter takes the case of the one that it replaces, and the rest that of a match of one case.
void replaceRegionPreservingCase(const SP<TextBuffer>& buffer, zevur::usubstring replacement, bool preserveCase,
                                 SelectionRegion match);

// The same searches in two steps, so that the first can be done in slices.
struct SearchSteps
{
    std::function<void()> look;   // only reads the text, which must be the same when the next step begins
    std::function<bool()> finish; // does the rest, and tells whether anything was found
};

// Calls `take` with the next match, or (-1, -1).
SearchSteps stepsToNextMatch(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                             int64_t pos, bool inclusive, unsigned flags, std::function<void(SelectionRegion)> take);
SearchSteps stepsToFind(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                        unsigned flags);
SearchSteps stepsToFindFrom(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                            int64_t pos, bool inclusive, unsigned flags);
SearchSteps stepsToFindAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                           unsigned flags);
// Called after a replacement, with the regions of "within" as they are by then. What is replaced at their edges stays
// in them.
using RegionKeeper = std::function<void(SelectionSet)>;
// After a replacement, `findNext` is called with the steps of the search for the next match.
SearchSteps stepsToReplace(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                           const std::wstring& format, unsigned flags, RegionKeeper keep,
                           std::function<bool(SearchSteps)> findNext);
SearchSteps stepsToReplaceAll(const SP<TextBufferView>& view, const SelectionSet& within, zevur::usubstring text,
                              const std::wstring& format, unsigned flags, RegionKeeper keep);
