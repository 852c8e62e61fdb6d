"""The way back to one plain selection."""

import corvane_plugin


class CancelCommand(corvane_plugin.TextCommand):
    """Leaves the fields of a snippet, then all selections but the first."""

    def run(self, edit):
        self.view.run_command("clear_fields")
        self.view.run_command("single_selection")
