"""Comments text out and in again, with the markers that the language's metadata gives."""

import os
from bisect import bisect_right

import corvane
import corvane_plugin
from corvane import Region

from .editing_tools import Change, ChangesText, apply_changes, unfold

# A line may be megabytes long, and reading it would take longer than all else. So much at a time is read of its ends.
PIECE = 1000


def markers_at(view, point):
    """The starts of line comments, and the (start, end) of block comments. The first of each is the one to write."""
    variables = {variable["name"]: variable["value"] for variable in view.meta_info("shellVariables", point)}
    line_starts, block_pairs = [], []
    for suffix in "", "_2", "_3":
        start = variables.get("TM_COMMENT_START" + suffix, "")
        end = variables.get("TM_COMMENT_END" + suffix, "")
        if start.strip() and end.strip():
            block_pairs.append((start, end))
        elif start.strip():
            line_starts.append(start)
    return line_starts, block_pairs


def indentation(text):
    return text[: len(text) - len(text.lstrip())]


def without_blanks_around(begin, text):
    """Blanks alone leave the place where they begin."""
    begin += len(indentation(text)) if text.strip() else 0
    return Region(begin, begin + len(text.strip()))


def content_of(view, line):
    """The line without the blanks around it."""
    begin, end = line.begin(), line.end()
    while begin < end and not (text := view.substr(Region(begin, min(begin + PIECE, end)))).strip():
        begin += len(text)
    if begin == end:
        return Region(end, end)
    begin += len(indentation(text))
    while not (text := view.substr(Region(max(begin, end - PIECE), end))).strip():
        end -= len(text)
    return Region(begin, end - len(text) + len(text.rstrip()))


def beginning_of(view, line):
    """The line up to where a marker behind its indentation may end."""
    if line.size() <= PIECE:
        return view.substr(line)
    return view.substr(Region(line.begin(), min(content_of(view, line).begin() + PIECE, line.end())))


def leading_length(text, marker):
    """Of the marker with which the text begins, or 0. The blank that belongs to it may be missing."""
    for form in marker, marker.strip():
        if text.startswith(form):
            return len(form)
    return 0


def toggle_lines(texts, starts):
    """The texts are the beginnings of lines, by their places. Blank ones are left out, unless there are no others."""
    texts = {begin: text for begin, text in texts.items() if text.strip()} or texts

    removals = []
    for begin, text in texts.items():
        marker = begin + len(indentation(text))
        length = max([leading_length(text.lstrip(), start) for start in starts])
        if not length:
            break
        removals.append(Change(marker, marker + length, ""))
    else:
        return removals

    indentations = {indentation(text) for text in texts.values()}
    common = indentations.pop() if len(indentations) == 1 else os.path.commonprefix(list(indentations))
    return [Change(begin + len(common), begin + len(common), starts[0]) for begin in texts]


class BlockComments:
    """Those of a view. The scopes tell where they are, so a marker inside a string misleads nobody."""

    def __init__(self, view):
        self.view = view
        self.runs = view.find_by_selector("comment.block")  # comments that touch are one run
        self.begins = [run.begin() for run in self.runs]

    def remove_around(self, region, pairs):
        """The changes that take the markers from the comment in which the region lies; none outside a comment."""
        following = bisect_right(self.begins, region.begin())
        if following == 0 or not self.runs[following - 1].contains(region):
            return []
        run = self.runs[following - 1]
        for start, end in pairs:
            for begin, text in self.comments_in(run, start.strip(), end.strip()):
                finish = begin + len(text)
                if Region(begin, finish).contains(region):
                    opening = leading_length(text.removesuffix(end.strip()), start)
                    closing = len(end if text[opening:].endswith(end) else end.strip())
                    return [Change(begin, begin + opening, ""), Change(finish - closing, finish, "")]
        return []

    def comments_in(self, run, start, end):
        """The place and the text of each."""
        text = self.view.substr(run)
        position = 0
        while (begin := text.find(start, position)) >= 0 and (closing := text.find(end, begin + len(start))) >= 0:
            position = closing + len(end)
            yield run.begin() + begin, text[begin:position]

    def ends_within(self, region):
        """Whether a comment that begins in the region goes on behind it."""
        following = bisect_right(self.begins, region.end() - 1)
        return following > 0 and self.runs[following - 1].end() > region.end()

    def toggle(self, region, pairs):
        text = self.view.substr(region)
        content = without_blanks_around(region.begin(), text)
        if content.size() and (removal := self.remove_around(content, pairs)):
            return removal
        if "\n" in text:
            region = content
        start, end = pairs[0]
        if end.strip() in text or self.ends_within(region):
            corvane.status_message("A block comment cannot hold another")
            return []
        return [Change(region.begin(), region.begin(), start), Change(region.end(), region.end(), end, True)]


class Toggling:
    """Gathers the changes, one selection after the other. What it has learned about the text serves the next ones, of
    which there may be thousands in a line."""

    def __init__(self, view, block):
        self.view, self.block = view, block
        self.changes = []
        self.done = -1  # up to here, as several selections may have come to the same line or comment
        self.line = self.content = None  # those of the last selection, unless block comments were asked for
        self.markers = {}  # by scope, of which there are far fewer than selections may be
        self.comments = None  # finding them reads the whole document

    def toggle(self, region):
        if region.end() <= self.done:
            return
        point = region.begin()
        if not self.block:
            self.go_to_line(point)
            point = self.content.begin()
        line_starts, block_pairs = self.markers_for(point)
        if block_pairs and (self.block or not line_starts):
            self.toggle_block_comment(region, block_pairs)
        elif line_starts:
            self.toggle_line_comments(region, line_starts)

    def go_to_line(self, point):
        if not self.line or not self.line.contains(point):
            self.line = self.view.line(point)
            self.content = content_of(self.view, self.line)

    def markers_for(self, point):
        scope = self.view.scope_name(point)
        if scope not in self.markers:
            self.markers[scope] = markers_at(self.view, point)
        return self.markers[scope]

    def toggle_block_comment(self, region, pairs):
        self.comments = self.comments or BlockComments(self.view)
        whole_line = not self.block and region.empty() and not self.content.empty()
        target = self.content if whole_line else region
        changes = self.comments.remove_around(region, pairs)
        if whole_line and changes and region.begin() in (changes[0].begin, changes[-1].end):
            changes = []  # beside a comment, the line is meant
        if not changes and target.begin() >= self.done:
            changes = self.comments.toggle(target, pairs)
        if changes and changes[0].begin >= self.done:
            self.changes += changes
            self.done = changes[-1].end

    def toggle_line_comments(self, region, starts):
        view = self.view
        lines = [self.line] if not self.block and region.empty() else view.lines(region)
        texts = {line.begin(): beginning_of(view, line) for line in lines if line.begin() > self.done}
        if changes := toggle_lines(texts, starts):
            self.changes += changes
            self.done = view.line(changes[-1].begin).end()


class CommentCommand(ChangesText, corvane_plugin.TextCommand):
    """Takes line comments or, with `block`, block comments. In a language without that kind it takes the other."""

    def run(self, edit, block=False):
        selected = list(self.view.sel())
        toggling = Toggling(self.view, block)
        for region in selected:
            toggling.toggle(region)
        if toggling.changes and not block:
            unfold(self.view, map(self.lines_of, selected))
        apply_changes(self.view, edit, toggling.changes, selected)

    def lines_of(self, region):
        """With their line feeds. A line at whose start a selection ends is not among them."""
        return self.view.full_line(Region(region.begin(), max(region.begin(), region.end() - 1)))
