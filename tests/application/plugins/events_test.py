"""Events and context keys, and plugins that misbehave in them."""

import sys

import corvane
import corvane_plugin
from plugin_testing import *

EVENTS = "new clone load close pre_save post_save modified selection_modified activated deactivated".split()

heard = []
reactions = {}  # by event


class First(corvane_plugin.EventListener):
    def __getattr__(self, name):
        return lambda *arguments: reactions.get(name.removeprefix("on_"), lambda *_: None)(*arguments)


class Second(corvane_plugin.EventListener):
    def on_query_context(self, view, key, *_):
        return key != "unknown" or None


for event in EVENTS:
    setattr(Second, "on_" + event, lambda self, view, event=event: heard.append((event, view.id())))


def take(*events):
    """What was heard since the last call; with arguments, only of these events."""
    taken = [entry for entry in heard if entry[0] in (events or EVENTS)]
    heard.clear()
    return taken


def insert(view, text):
    view.run_command("insert", {"characters": text})


def open_and_wait(window, name, text=""):
    heard.clear()
    view = window.open_file(write_file(name, text))
    yield wait(lambda: ("load", view.id()) in heard)
    return view


def test_the_life_of_a_document(window):
    a = window.new_file().id()
    equal(take(), [("new", a), ("activated", a)])
    yield type_text("x")
    equal(take(), [("modified", a), ("selection_modified", a)])

    b = (yield from open_and_wait(window, "b.txt")).id()
    equal(take("new", "deactivated", "activated", "load"), [("deactivated", a), ("activated", b), ("load", b)])
    yield press("ctrl+s")
    equal(take("pre_save", "post_save"), [("pre_save", b), ("post_save", b)])
    yield press("ctrl+w")
    equal(take("close"), [("close", b)])


def test_a_caret_that_a_plugin_moves_is_told_once(window):
    view = yield from open_and_wait(window, "a.txt", "abc")
    reactions["selection_modified"] = lambda view: (view.sel().clear(), view.sel().add(2))
    take()
    view.sel().clear()
    view.sel().add(1)
    equal(take(), [])
    yield wait(lambda: list(view.sel()) == [corvane.Region(2)])
    yield wait()
    equal(take(), [("selection_modified", view.id())] * 2)


def test_each_view_reports_with_the_first_that_is_open(window):
    first = yield from open_and_wait(window, "a.txt")
    window.run_command("clone_file")
    twin = window.active_view()
    equal(take("clone"), [("clone", twin.id())])
    insert(twin, "x")
    equal(take("modified"), [("modified", first.id())] * 2)
    yield answer_dialog("discard")
    window.run_command("close_by_index", {"group": 0, "index": 0})
    yield wait()
    take()
    insert(twin, "y")
    equal(take("modified"), [("modified", twin.id())])


def test_changes_before_a_save_are_saved_and_one_undo_step(window):
    reactions["pre_save"] = lambda view: (insert(view, "a"), view.run_command("insert_snippet", {"contents": "b"}))
    view = yield from open_and_wait(window, "a.txt", "text")
    view.run_command("save")
    with open(file_path("a.txt")) as file:
        equal(file.read(), "abtext")
    view.run_command("undo")
    equal((yield marked()), "|text")


def test_a_listener_that_fails_keeps_no_other_from_the_event(window):
    view = window.new_file()

    def recurse(view):
        recurse(view)

    for failure, error in (sys.exit, "SystemExit"), (recurse, "RecursionError"):
        reactions["modified"] = failure
        yield type_text("x")
        equal(take("modified"), [("modified", view.id())])
        assert error in printed()


def test_a_listener_that_causes_its_own_event_is_cut_off(window):
    view = window.new_file()
    window.run_command("clone_file")  # each change is now reported twice
    reactions["modified"] = lambda view: insert(view, "x")
    yield type_text("x")
    assert "RecursionError" in printed()
    reactions.clear()
    for _ in range(200):
        view.run_command("undo")
    equal((yield marked()), "|")


def test_an_edit_that_is_never_ended_leaves_undo_working(window):
    view = window.new_file()
    kept = view.begin_edit()
    insert(view, "a")
    yield wait()
    assert "Warning: finish not called" in printed()
    yield press("ctrl+z")
    equal((yield marked()), "|")
    view.end_edit(kept)
    assert "Warning: Double finish" in printed()


def test_a_listener_may_close_its_view_in_any_event(window):
    for number, event in enumerate(EVENTS):
        def close(view):
            reactions.clear()
            for _ in range(2):
                window.run_command("close_all")

        for _ in range(20):
            yield answer_dialog("discard")
        reactions[event] = close
        window.new_file()
        view = window.open_file(write_file(f"{number}.txt"))
        yield wait(lambda: ("load", view.id()) in heard or not view.window())
        window.run_command("clone_file")
        yield type_text("x")
        yield press("ctrl+s")
        window.run_command("close_all")
        yield wait()
        equal((event, reactions, window.views()), (event, {}, []))


def test_a_listener_that_always_closes_on_close(window):
    reactions["close"] = lambda view: window.run_command("close_file")
    window.new_file(), window.new_file()
    yield press("ctrl+w")
    printed()
    reactions.clear()
    window.run_command("close_all")
    equal(window.views(), [])


def test_the_first_answer_decides_a_context(window):
    window.new_file()
    asked = []
    for number, (key, answer, holds) in enumerate([
        ("unknown", None, False),
        ("known", None, True),
        ("known", 0, False),
        ("unknown", 2, True),
        ("known", "rubbish", False),
    ]):
        reactions["query_context"] = lambda view, *question: asked.append(question) or answer
        yield bind_keys(f"""[{{'keys': ['ctrl+alt+{number}'], 'command': 'insert', 'args': {{'characters': '{number}'}},
            'context': [{{'key': '{key}', 'operator': 'not_equal', 'operand': [1], 'match_all': true}}]}}]""")
        yield press(f"ctrl+alt+{number}")
        equal((key, answer, str(number) in (yield marked())), (key, answer, holds))
        equal(asked[-1], (key, corvane.OP_NOT_EQUAL, [1], True))
    assert "TypeError" in printed()


def test_a_listener_may_get_between_the_halves_of_a_command_that_moves_the_focus(window):
    two_columns = {"cells": [[0, 0, 1, 1], [1, 0, 2, 1]], "cols": [0.0, 0.5, 1.0], "rows": [0.0, 1.0]}
    interruptions = [
        lambda: window.run_command("close_all"),
        lambda: window.show_quick_panel(["a"], None),
        lambda: window.run_command("show_panel", {"panel": "console"}),
        lambda: window.set_layout({}),
    ]
    commands = [
        *(("show_panel", {"panel": name}) for name in ("find", "incremental_find", "replace", "find_in_files")),
        ("show_overlay", {"overlay": "command_palette"}),
        ("show_overlay", {"overlay": "goto_anything", "text": "@"}),
        ("new_file", None),
        ("move_to_group", {"group": 1}),
    ]
    for event in "activated", "deactivated":
        for interrupt in interruptions:
            for command, arguments in commands:
                window.set_layout(two_columns)
                window.new_file(), window.new_file()
                reactions[event] = lambda view: (reactions.clear(), interrupt())
                window.run_command(command, arguments)
                yield press("escape")
                reactions.clear()
                window.run_command("hide_panel")
                window.run_command("close_all")
