"""The mark: a remembered place for each caret. As named regions, marks follow the edits and last in the session."""

from bisect import bisect_left

import corvane
import corvane_plugin
from corvane import Region

from .editing_tools import ChangesText, select

KEY = "mark"
STAY_AT_INSERT_POINT = 256  # else a mark would move on with what is typed at it

_kept_texts = []  # from the last "delete_to_mark" in any view, one for each region


def set_marks(view, points):
    flags = corvane.DRAW_EMPTY | corvane.HIDE_ON_MINIMAP | corvane.PERSISTENT | STAY_AT_INSERT_POINT
    view.add_regions(KEY, [Region(point) for point in points], "mark", flags)


def nearest(marks, point):
    behind = bisect_left(marks, point)
    return min(marks[max(behind - 1, 0) : behind + 1], key=lambda mark: abs(mark - point))


def from_marks_to_carets(view):
    """As many marks as carets pair up in their order. Otherwise each caret takes the nearest."""
    marks = [mark.b for mark in view.get_regions(KEY)]
    carets = [region.b for region in view.sel()]
    if len(marks) != len(carets):
        marks = [nearest(marks, caret) for caret in carets]
    return [Region(mark, caret) for mark, caret in zip(marks, carets)]


class NeedsMark:
    def is_enabled(self):
        return bool(self.view.get_regions(KEY)) and super().is_enabled()


class SetMarkCommand(corvane_plugin.TextCommand):
    def run(self, edit):
        set_marks(self.view, [region.b for region in self.view.sel()])


class SelectToMarkCommand(NeedsMark, corvane_plugin.TextCommand):
    def run(self, edit):
        select(self.view, from_marks_to_carets(self.view))


class SwapWithMarkCommand(NeedsMark, corvane_plugin.TextCommand):
    def run(self, edit):
        view = self.view
        pairs = from_marks_to_carets(view)
        set_marks(view, [pair.b for pair in pairs])
        select(view, [Region(pair.a) for pair in pairs])
        view.show(view.sel())


class DeleteToMarkCommand(NeedsMark, ChangesText, corvane_plugin.TextCommand):
    def run(self, edit):
        view = self.view
        select(view, from_marks_to_carets(view))  # which merges what overlaps
        if not view.has_non_empty_selection_region():
            return
        regions = list(view.sel())
        _kept_texts[:] = [view.substr(region) for region in regions]
        for region in reversed(regions):
            view.erase(edit, region)
        view.show(view.sel())


class YankCommand(ChangesText, corvane_plugin.TextCommand):
    """With as many selections as kept texts, each gets its own. Otherwise each gets all, one on a line."""

    def is_enabled(self):
        return bool(_kept_texts) and super().is_enabled()

    def run(self, edit):
        view = self.view
        regions = list(view.sel())
        texts = _kept_texts if len(_kept_texts) == len(regions) else ["\n".join(_kept_texts)] * len(regions)
        for region, text in zip(reversed(regions), reversed(texts)):
            count = view.insert(edit, region.begin(), text)
            view.erase(edit, Region(region.begin() + count, region.end() + count))
        view.show(view.sel())
