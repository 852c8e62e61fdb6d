"""Calls the whole interface with any arguments, also from inside events. The sanitizers watch.

CORVANE_TEST_SEED repeats a run, and CORVANE_TEST_SECONDS makes it longer.
"""

import os
import random
import re
import sys
import time

import corvane
import corvane_plugin
from corvane import Region
from marked_views import *
from plugin_testing import *

SOURCE = '|#include <a>\n/* é😀 */\nint one(int two)\n{\n\tif (two)\n\t\treturn "three"; // four\n}\n' * 3
NUMBERS = [-(2**63), -(2**31), -1, 256, 2**31 - 1, 2**32, 2**63 - 1, 2**64]
FRACTIONS = [0.0, 1, 33.5, -70, 400, 1e9, -1e300, float("inf"), float("nan")]
TEXTS = ["", "a", "two", "\n", "\t x\n\n", "é😀", "\0", "\ud800", "(", r"\w*", "(.)|$", "$1", "string, comment",
         "- (", "shellVariables", "UTF-16 LE", "Hexadecimal", "CR", CPP, "x" * 300]
# Among them those under which the editor keeps regions of its own.
KEYS = ["k", "mark", "bookmarks", "primary", "auto_complete", "drag_area", "tab_size", "word_wrap", "word_separators"]
COMMANDS = """undo redo soft_undo repeat insert left_delete move select_all insert_snippet next_field auto_complete
    revert save close_file clone_file paste indent toggle_bookmark next_bookmark delete_word transpose swap_case
    title_case comment set_mark select_to_mark swap_with_mark delete_to_mark yank cancel show_at_center
    detect_indentation""".split()
ARGUMENTS = {
    "insert": {"characters": "x\n"},
    "delete_word": {"forward": True},
    "move": {"by": "lines", "forward": True},
    "insert_snippet": {"contents": "${1:a} ${1/a/b/} $2"},
}
REFUSALS = TypeError, ValueError, IndexError, OverflowError, RuntimeError

caller = None  # while the test runs


class Caller:
    def __init__(self, seed, window):
        self.random = random.Random(seed)
        self.window = window
        self.views, self.edits = [], []
        self.nesting = 0
        self.succeeded = set()
        self.functions = [
            (name, function, self.signatures(function))
            for owner in (corvane, Region, corvane.RegionSet, corvane.Settings, corvane.View, corvane.Window)
            for name, function in vars(owner).items()
            if type(function) is type(corvane.version) and name not in ("__reduce__", "__init__")
        ]

    @staticmethod
    def signatures(function):
        """A function that refuses its arguments lists the C++ types that it takes."""
        try:
            function(*[None] * 9)
        except TypeError as error:
            listed = re.findall(r"^    \w+\((.*)\)$", str(error).partition("signature:")[2], re.MULTILINE)
            return [[] if line in ("", "void") else line.split(", ") for line in listed]

    def pick(self, *choices):
        return self.random.choice(choices)

    def number(self):
        return self.pick(*NUMBERS) if self.random.random() < 0.2 else self.random.randrange(self.pick(3, 250))

    def region(self):
        return Region(*(min(self.number(), 2**63 - 1) for _ in "ab"), self.pick(-1, *FRACTIONS))

    def edit(self):
        self.edits.append(self.pick(*self.edits) if self.edits and self.pick(0, 1) else self.view().begin_edit())
        return self.edits[-1]

    def view(self):
        return self.pick(*self.views[-4:])

    def argument(self, kind):
        """Mostly one that fits."""
        makers = {
            "TextBufferView": self.view,
            "RegionSet": lambda: self.view().sel(),
            "SelectionRegion": self.region,
            "Edit": self.edit,
            "edit_window": lambda: self.window,
            "settings": lambda: self.view().settings(),
            "_text": lambda: self.pick(*self.pick(TEXTS, KEYS)),
            "list": lambda: [self.region() for _ in range(self.pick(0, 1, 3))] if self.pick(0, 1) else ["a", "b"],
            "tuple": lambda: (self.pick(*FRACTIONS), self.pick(*FRACTIONS)),
            "bool": lambda: self.pick(False, False, True),
            "object": lambda: self.pick(None, True, -1, 3, 1e300, "a", [[]], {"a": 1}, lambda *_: None),
            "": self.number,
        }
        if self.random.random() < 0.03:
            kind = self.pick(*makers)
        return next(make for name, make in makers.items() if name in kind)()

    def call(self):
        if self.random.random() < 0.15:
            name = self.pick(*COMMANDS)
            return self.pick(self.view(), self.view(), self.window).run_command(name, ARGUMENTS.get(name))
        name, function, signatures = self.pick(*self.functions)
        arguments = [self.argument(kind) for kind in self.pick(*signatures)]
        if name in ("retarget", "open_file", "find_open_file"):
            arguments[1] = file_path(self.pick("a.cpp", "b.txt", "no/folder"))
        elif name in ("save_settings", "load_settings"):
            arguments[0] = "Random.corvane-settings"
        elif name in ("set_timeout", "add_on_change", "show_quick_panel", "show_input_panel"):
            # Callbacks that cannot be called have tests of their own, and their errors would hide others here.
            callbacks = {"set_timeout": [0], "show_input_panel": [3, 4, 5]}.get(name, [2])
            arguments = [self.call_from_event if i in callbacks else given for i, given in enumerate(arguments)]
        try:
            result = function(*arguments)
        except REFUSALS:
            return
        self.succeeded.add(name)
        if isinstance(result, corvane.View):
            self.views.append(result)

    def call_from_event(self, *_):
        if caller and self.nesting < 2 and self.random.random() < 0.3:
            self.nesting += 1
            try:
                self.call()
            finally:
                self.nesting -= 1

    def end_edits(self):
        while self.edits:
            self.view().end_edit(self.edits.pop())

    def check(self):
        for view in self.views[-4:]:
            for region in [*view.sel(), *view.get_regions("k"), *view.folded_regions()]:
                assert 0 <= region.begin() and region.end() <= view.size(), f"{region} in a text of {view.size()}"


class Meddler(corvane_plugin.EventListener):
    def meddle(self, view):
        if caller:
            caller.call_from_event()

    on_modified = on_selection_modified = on_pre_save = on_post_save = on_load = meddle
    on_activated = on_deactivated = on_close = on_clone = meddle


def test_any_calls(window):
    global caller
    seed = int(os.environ.get("CORVANE_TEST_SEED", random.getrandbits(32)))
    os.write(sys.__stdout__.fileno(), f"CORVANE_TEST_SEED={seed}\n".encode())
    deadline = time.monotonic() + float(os.environ.get("CORVANE_TEST_SECONDS", 3))
    calls = Caller(seed, window)
    unproven = {name for name, _, _ in calls.functions}
    write_file("a.cpp", SOURCE)

    # However slow the machine, it goes on until every function has once taken its arguments.
    for round in range(10**6):
        if round % 5 == 0:
            caller = None
            for view in window.views()[:-2]:
                view.set_scratch(True)
                window.focus_view(view)
                window.run_command("close_file")
            calls.views = calls.views[-3:] + [fill(window.new_file(0, CPP), SOURCE)]
            caller = calls
        for _ in range(40):
            calls.call()
            if calls.pick(0, 1):
                calls.end_edits()
        calls.end_edits()
        yield wait()
        calls.check()
        console = printed()
        assert "Traceback" not in console, console
        unproven -= calls.succeeded
        if time.monotonic() > deadline and (not unproven or round > 1000):
            break
    caller = None
    equal(unproven, set())

    # No undo group has been left open.
    for view in window.views():
        yield wait(lambda: not view.is_loading())
        view.set_read_only(False)
        before = text_of(view)
        edit = view.begin_edit("last")  # a label of its own, or it might join the step before
        view.insert(edit, 0, "x")
        view.end_edit(edit)
        view.run_command("undo")
        equal(text_of(view), before)
