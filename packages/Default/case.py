"""Four commands that differ in one function: they change the case of the selection, or of the word at a caret."""

import corvane_plugin

from .editing_tools import Change, ChangesText, apply_changes, unfold_at_carets


class ChangesCase(ChangesText):
    """A subclass has `convert`, from text to text."""

    def run(self, edit):
        selected = list(self.view.sel())
        unfold_at_carets(self.view, selected)
        changes = [change for region in self.targets(selected) for change in self.changes_in(region)]
        apply_changes(self.view, edit, changes, selected)

    def targets(self, selected):
        """Several carets may stand in one word, and it must change only once. It may be megabytes long, so only the
        first of them looks for its ends."""
        targets = []
        for region in selected:
            if region.empty():
                if targets and region.begin() < targets[-1].end():
                    continue
                region = self.view.word(region)
            while targets and region.begin() < targets[-1].end():
                region = region.cover(targets.pop())
            targets.append(region)
        return targets

    def changes_in(self, region):
        """Tabs stay where they are, since inserted again they might become spaces. So do the ends of lines, or all
        bookmarks in the region would move to its first line."""
        begin = region.begin()
        for text in self.view.substr(region).replace("\n", "\t").split("\t"):
            converted = self.convert(text)
            if converted != text:
                yield Change(begin, begin + len(text), converted)
            begin += len(text) + 1


class UpperCaseCommand(ChangesCase, corvane_plugin.TextCommand):
    convert = staticmethod(str.upper)


class LowerCaseCommand(ChangesCase, corvane_plugin.TextCommand):
    convert = staticmethod(str.lower)


class SwapCaseCommand(ChangesCase, corvane_plugin.TextCommand):
    convert = staticmethod(str.swapcase)


class TitleCaseCommand(ChangesCase, corvane_plugin.TextCommand):
    def convert(self, text):
        """Not str.title, which makes "Don'T" and "2Nd". An accent may be a character of its own."""
        import re  # at the top of the file it would cost every start of the editor

        return re.sub(r"[^\W_]+(?:['’\u0300-\u036f]+[^\W_]+)*", lambda word: word[0].capitalize(), text)
