"""Sets the view's own settings from a look at its text."""

import corvane
import corvane_plugin

SAMPLE_SIZE = 65536  # characters
USUAL_WIDTHS = range(2, 9)


def count_spaces(line):
    return len(line) - len(line.lstrip(" "))


def usual_step(lines):
    """By how many spaces a line is most often deeper than the one before it; None when none ever is."""
    depths = [0] + [count_spaces(line) for line in lines if not line.startswith("\t")]
    steps = [after - before for before, after in zip(depths, depths[1:])]
    step = max(USUAL_WIDTHS, key=steps.count)
    return step if step in steps else None


class DetectIndentationCommand(corvane_plugin.TextCommand):
    def run(self, edit):
        sample = self.view.substr(corvane.Region(0, SAMPLE_SIZE))
        # The stars of a block comment are lined up, not indented.
        lines = [line for line in sample.split("\n") if line.strip() and not line.lstrip().startswith("* ")]
        with_tabs = sum(line.startswith("\t") for line in lines)
        with_spaces = sum(line.startswith("  ") for line in lines)

        settings = self.view.settings()
        if with_tabs > with_spaces:
            # Tabs do not tell how wide they are meant to be.
            settings.set("translate_tabs_to_spaces", False)
            corvane.status_message("Indented with tabs")
        elif step := usual_step(lines):
            settings.set("tab_size", step)
            settings.set("translate_tabs_to_spaces", True)
            corvane.status_message(f"Indented with {step} spaces")
