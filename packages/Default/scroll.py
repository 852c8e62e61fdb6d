"""Commands that scroll, and leave the carets where they are."""

import corvane_plugin


class ScrollToBofCommand(corvane_plugin.TextCommand):
    def run(self, edit):
        self.view.set_viewport_position((0, 0))


class ScrollToEofCommand(corvane_plugin.TextCommand):
    def run(self, edit):
        self.view.show(self.view.size(), False)


class ShowAtCenterCommand(corvane_plugin.TextCommand):
    def is_enabled(self):
        return len(self.view.sel()) > 0

    def run(self, edit):
        self.view.show_at_center(self.view.sel()[0])
