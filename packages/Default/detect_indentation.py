"""Sets the view's own settings from a look at its text."""

import os
import re

import corvane
import corvane_plugin

SAMPLE_SIZE = 65536  # characters
USUAL_WIDTHS = range(2, 9)
FEW_LINES = 2  # do not outweigh what somebody has set for the language


def count_spaces(line):
    return len(line) - len(line.lstrip(" "))


def usual_step(lines):
    """By how many spaces neighbouring lines most often differ; None when none ever do."""
    lines = [line for line in lines if not line.startswith("\t")]
    # What follows a comma is often lined up with what stands before it.
    steps = [
        abs(count_spaces(after) - count_spaces(before))
        for before, after in zip([""] + lines, lines)
        if not before.rstrip().endswith(",")
    ]
    step = max(USUAL_WIDTHS, key=steps.count)
    return step if step in steps else None


def guess(view):
    """The settings that the text is written with, and how many of its lines say so."""
    # The lines of a block comment are lined up, not indented.
    sample = re.sub(r"/\*.*?\*/", "", view.substr(corvane.Region(0, SAMPLE_SIZE)), flags=re.DOTALL)
    lines = [line for line in sample.split("\n") if line.strip()]
    with_tabs = sum(line.startswith("\t") for line in lines)
    with_spaces = sum(line.startswith("  ") for line in lines)
    if with_tabs > with_spaces:
        # Tabs do not tell how wide they are meant to be.
        return {"translate_tabs_to_spaces": False}, with_tabs
    # Some sources put a tab for each eight blanks.
    if with_tabs <= FEW_LINES and (step := usual_step(lines)):
        return {"tab_size": step, "translate_tabs_to_spaces": True}, with_spaces
    return {}, 0


def follow(view):
    settings = view.settings()
    found, evidence = guess(view)
    syntax, _ = os.path.splitext(os.path.basename(settings.get("syntax", "")))
    language = corvane.load_settings(syntax + ".corvane-settings")
    for key, value in found.items():
        if settings.get(key) != value and (evidence > FEW_LINES or not language.has(key)):
            settings.set(key, value)
    settings.set("indentation_detected", view.size() > 0)


class DetectIndentationCommand(corvane_plugin.TextCommand):
    def run(self, edit):
        follow(self.view)


class FollowFiles(corvane_plugin.EventListener):
    def on_load(self, view):
        settings = view.settings()
        # Once. A tab that comes back with the session has the widths that somebody has chosen since.
        if settings.get("detect_indentation") and not settings.get("indentation_detected"):
            follow(view)
