"""Swaps what lies on the two sides of each caret."""

import corvane_plugin
from corvane import CLASS_WORD_END, CLASS_WORD_START, Region

from .editing_tools import ChangesText, select, unfold_at_carets


class TransposeCommand(ChangesText, corvane_plugin.TextCommand):
    """At the edge of a word, it swaps that with its neighbour in the line. Anywhere else it swaps two characters: at
    the end of a line, the last two. The caret stays between them, so a second run takes the first back."""

    def run(self, edit):
        view = self.view
        regions = list(view.sel())
        unfold_at_carets(view, regions)
        selection = []
        untouched_from = 0  # two carets must not swap the same text, and what is selected stays
        for region, following in zip(regions, regions[1:] + [Region(view.size())]):
            if not region.empty():
                untouched_from = region.end()
                selection.append(region)
                continue
            caret = region.b
            begin, left_end, right_begin, end = self.pair_around(caret) or (-1,) * 4
            if begin >= untouched_from and (following.empty() or end <= following.begin()):
                self.swap(edit, begin, left_end, right_begin, end)
                caret += (end - right_begin) - (left_end - begin)
                untouched_from = end
            selection.append(caret)
        select(view, selection)

    def pair_around(self, caret):
        """Where the left text begins and ends, and then the right one."""
        line = self.view.line(caret)
        return self.words_around(caret, line) or self.characters_around(caret, line)

    def words_around(self, caret, line):
        view = self.view
        if not view.classify(caret) & (CLASS_WORD_START | CLASS_WORD_END):
            return None
        end = self.first_with_class(CLASS_WORD_END, range(caret, line.begin(), -1))
        start = self.first_with_class(CLASS_WORD_START, range(caret, line.end()))
        if end is None or start is None:
            return None
        left, right = view.word(end), view.word(start)
        return left.begin(), left.end(), right.begin(), right.end()

    def first_with_class(self, wanted, points):
        return next((point for point in points if self.view.classify(point) & wanted), None)

    def characters_around(self, caret, line):
        middle = min(caret, line.end() - 1)
        return (middle - 1, middle, middle, middle + 1) if middle > line.begin() else None

    def swap(self, edit, begin, left_end, right_begin, end):
        view = self.view
        text = view.substr(Region(begin, end))
        left, right = text[: left_end - begin], text[right_begin - begin :]
        if left == right:
            return
        # Of two neighbours one steps over the other. A tab stays, since inserted again it might become spaces.
        if right == "\t":
            view.insert(edit, end, left)
            view.erase(edit, Region(begin, left_end))
        elif left == "\t" or left_end == right_begin:
            view.erase(edit, Region(right_begin, end))
            view.insert(edit, begin, right)
        else:
            view.replace(edit, Region(right_begin, end), left)
            view.replace(edit, Region(begin, left_end), right)
