"""What the text commands of this package share. It defines no command itself."""

from bisect import bisect_right

from corvane import Region


class ChangesText:
    """To be named before TextCommand among the bases. Menus then grey the command out in a read-only view."""

    def is_enabled(self):
        return not self.view.is_read_only()


class Change:
    """Puts the text in the place of what lies between two points. An insertion goes in front of a caret that stands
    at its place, unless it is to go behind."""

    __slots__ = ("begin", "end", "text", "behind_caret")

    def __init__(self, begin, end, text, behind_caret=False):
        self.begin, self.end, self.text, self.behind_caret = begin, end, text, behind_caret


def select(view, regions):
    """A caret may be given as its point alone, which is quicker."""
    selection = view.sel()
    selection.clear()
    for region in regions:
        selection.add(region)


def unfold(view, regions):
    """Opens the folds that hide a part of these, any iterable, so that what a command changes can be seen. A caret in
    sight stays there, and otherwise nothing scrolls."""
    if not view.folded_regions():
        return
    visible = view.visible_region()
    was_in_sight = any(visible.contains(region.b) for region in view.sel())
    if view.unfold(list(regions)) and was_in_sight:
        view.show(view.sel(), False)


def unfold_at_carets(view, selected):
    """To be called before a look at the text around them, where a fold counts as a part of a word."""
    unfold(view, (view.line(region) for region in selected if region.empty()))


def apply_changes(view, edit, changes, selected):
    """The changes are in the order of the text and do not overlap. What was selected, a list, stays on its text."""
    if not changes:
        return
    unfold(view, (Region(change.begin, change.end) for change in changes))
    selection = None if _carets_follow(view, changes) else _following(selected, changes)
    # From the last to the first, so that no change moves the place of one that is still to come.
    for change in reversed(changes):
        if change.text:
            view.insert(edit, change.end, change.text)
        if change.end > change.begin:
            view.erase(edit, Region(change.begin, change.end))
    if selection:
        select(view, selection)


def _carets_follow(view, changes):
    """Whether the editor itself keeps the selection in its place. It does so for carets, unless text is replaced."""
    if view.has_non_empty_selection_region():
        return False
    return not any(change.behind_caret or (change.text and change.end > change.begin) for change in changes)


def _following(regions, changes):
    """Where the regions will be after the changes."""
    if all(len(change.text) == change.end - change.begin for change in changes):
        return regions
    follow = _follower(changes)
    return [follow(region.a) if region.empty() else Region(follow(region.a), follow(region.b)) for region in regions]


def _follower(changes):
    """Answers a function that tells where a point will be after the changes."""
    first_moved = [change.end + change.behind_caret for change in changes]
    shifts = [0]
    for change in changes:
        shifts.append(shifts[-1] + len(change.text) - (change.end - change.begin))

    def follow(point):
        passed = bisect_right(first_moved, point)
        if passed < len(changes):
            point = min(point, changes[passed].begin + len(changes[passed].text))
        return point + shifts[passed]

    return follow
