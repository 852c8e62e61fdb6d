"""Swaps what lies on the two sides of each caret."""

import corvane_plugin
from corvane import CLASS_WORD_END, CLASS_WORD_START, Region

from .editing_tools import ChangesText, select


class TransposeCommand(ChangesText, corvane_plugin.TextCommand):
    """At the edge of a word, it swaps that with its neighbour in the line. Anywhere else it swaps two characters: at
    the end of a line, the last two. The caret stays between them, so a second run takes the first back."""

    def run(self, edit):
        regions = list(self.view.sel())
        selection = []
        untouched_from = 0  # two carets must not swap the same text, and what is selected stays
        for region, following in zip(regions, regions[1:] + [Region(self.view.size())]):
            pair = self.pair_around(region.b) if region.empty() else None
            if pair and pair[0].begin() >= untouched_from and (following.empty() or pair[1].end() <= following.begin()):
                left, right = pair
                self.swap(edit, left, right)
                region = Region(region.b + right.size() - left.size())
                untouched_from = right.end()
            elif not region.empty():
                untouched_from = region.end()
            selection.append(region)
        select(self.view, selection)

    def pair_around(self, caret):
        line = self.view.line(caret)
        return self.words_around(caret, line) or self.characters_around(caret, line)

    def words_around(self, caret, line):
        view = self.view
        if not view.classify(caret) & (CLASS_WORD_START | CLASS_WORD_END):
            return None
        end = self.first_with_class(CLASS_WORD_END, range(caret, line.begin(), -1))
        start = self.first_with_class(CLASS_WORD_START, range(caret, line.end()))
        return None if end is None or start is None else (view.word(end), view.word(start))

    def first_with_class(self, wanted, points):
        return next((point for point in points if self.view.classify(point) & wanted), None)

    def characters_around(self, caret, line):
        middle = min(caret, line.end() - 1)
        return (Region(middle - 1, middle), Region(middle, middle + 1)) if middle > line.begin() else None

    def swap(self, edit, left, right):
        view = self.view
        left_text, right_text = view.substr(left), view.substr(right)
        if left_text == right_text:
            return
        # A tab that is inserted might become spaces, so its neighbour steps over it.
        if left_text == "\t":
            view.erase(edit, right)
            view.insert(edit, left.begin(), right_text)
        elif right_text == "\t":
            view.insert(edit, right.end(), left_text)
            view.erase(edit, left)
        else:
            view.replace(edit, right, left_text)
            view.replace(edit, left, right_text)
