"""A command made of other commands. All that they do inside `run` is one undo step."""

import corvane_plugin

from .editing_tools import ChangesText


class DeleteWordCommand(ChangesText, corvane_plugin.TextCommand):
    """Deletes to the end or the start of the word; when there is selected text, just that."""

    def run(self, edit, forward=None):
        if forward is None:
            return
        view = self.view
        if not view.has_non_empty_selection_region():
            view.run_command("move", {"by": "word_ends" if forward else "words", "forward": forward, "extend": True})
        view.run_command("right_delete" if forward else "left_delete")
