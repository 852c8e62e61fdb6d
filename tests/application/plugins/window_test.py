"""Window, with its quick panel and its input panel."""

import corvane
from plugin_testing import *

TWO_COLUMNS = {"cells": [[0, 0, 1, 1], [1, 0, 2, 1]], "cols": [0.0, 0.5, 1.0], "rows": [0.0, 1.0]}


def ids(views):
    return [view.id() for view in views]


def test_opening(window):
    path = write_file("a.txt", "one\ntwo\n")
    check([("window.active_view()", None), ("window.find_open_file(path)", None)])
    view = window.open_file(path + ":2:3", corvane.ENCODED_POSITION)
    while (yield marked()) != "one\ntw|o\n":
        pass
    preview = window.new_file(corvane.TRANSIENT, "Packages/Text/Plain text.tmLanguage")
    yield wait()
    check([
        ("window.active_view().id()", preview.id()),
        ("window.get_view_index(preview)", (0, -1)),
        ("ids(window.views())", [view.id()]),
        ("window.find_open_file(path).id()", view.id()),
        ("view.window().id()", window.id()),  # although its tab is not on display
        ("window.open_file(path).id()", view.id()),
        ("window.new_file(-1)", OverflowError),
    ])


def test_groups(window):
    a, b = window.new_file(), window.new_file()
    window.set_layout(TWO_COLUMNS)
    window.set_view_index(b, 1, 0)
    yield wait()
    check([
        ("window.get_layout()", TWO_COLUMNS),
        ("window.get_view_index(b)", (1, 0)),
        ("ids(window.views()), ids(window.views_in_group(1))", (ids([a, b]), ids([b]))),
        ("window.focus_view(a) or window.active_group()", 0),
        ("window.focus_group(1) or window.active_view().id()", b.id()),
        ("window.active_view_in_group(0).id()", a.id()),
        ("[window.active_view_in_group(g) for g in (-1, 2)]", [None, None]),
        ("[window.views_in_group(g) for g in (-1, 2)]", [[], []]),
        ("window.focus_group(2) or window.active_group()", 1),
        ("[window.set_view_index(a, *to) for to in [(2, 0), (-1, 0), (1, 2)]] and window.get_view_index(a)", (0, 0)),
        ("window.focus_view(None)", TypeError),
        ("window.set_layout([]) or window.num_groups()", 2),
        ("window.set_layout({**TWO_COLUMNS, 'cells': [[0, 0, 3, 1]]}) or window.num_groups()", 1),
        ("'invalid cell: ' in printed()", True),
    ])


def test_commands_go_along_the_focus(window):
    window.run_command("new_file")
    window.run_command("insert", {"characters": "ab"})
    window.run_command("no_such_command")
    equal((yield marked()), "ab|")


def test_an_output_panel_is_made_once(window):
    panel = window.get_output_panel("log")
    window.run_command("show_panel", {"panel": "output.log"})
    check([
        ("window.get_output_panel('log').id()", panel.id()),
        ("window.get_output_panel('other').id() != panel.id()", True),
        ("window.get_view_index(panel)", (-1, -1)),
        ("panel.window().id()", window.id()),
    ])


def test_a_window_and_a_view_that_are_gone(window):
    yield add_window()
    gone = corvane.active_window()
    view = gone.new_file()
    check([("[w.id() for w in corvane.windows()]", [1, 2]), ("window.get_view_index(view)", (-1, -1))])
    yield drop_window()
    check([
        ("[w.id() for w in corvane.windows()]", [1]),
        ("gone.id(), gone.num_groups(), gone.active_group()", (0, 0, -1)),
        ("gone.views(), gone.views_in_group(0), gone.get_view_index(view)", ([], [], (-1, -1))),
        ("gone.new_file(), gone.open_file('a'), gone.active_view(), gone.get_layout()", (None,) * 4),
        ("gone.get_output_panel('a'), gone.show_input_panel('', '', None, None, None)", (None,) * 2),
        ("gone.show_quick_panel([], 1), gone.run_command('new_file'), gone.focus_view(view)", (None,) * 3),
        ("view.window(), view.run_command('select_all'), window.focus_view(view)", (None,) * 3),
        ("view.end_edit(view.begin_edit()), view.settings().set('tab_size', 2)", (None,) * 2),
    ])


def test_quick_panel(window):
    window.new_file()
    chosen = []
    window.show_quick_panel([], chosen.append)
    equal(chosen, [-1])
    check([("window.show_quick_panel(['a', 5], None)", TypeError), ("window.show_quick_panel([['a', 5]], 0)", TypeError)])

    window.show_quick_panel([["apple", "red", "round"], [], "cherry"], chosen.append, corvane.MONOSPACE_FONT)
    window.show_quick_panel(["second"], lambda index: chosen.append("second"))
    assert "Quick panel unavailable" in printed()
    yield type_text("ch")
    yield press("enter")
    window.show_quick_panel(["a", "b", "c"], chosen.append, 0, 1)
    yield press("enter")
    window.show_quick_panel(["a"], chosen.append)
    yield press("escape")
    equal(chosen, [-1, 2, 1, -1])


def test_input_panel(window):
    heard = []

    def ask(text):
        on = lambda event: lambda *text: heard.append((event, *text))
        return window.show_input_panel("Name:", text, on("done"), on("change"), on("cancel"))

    field = ask("é")
    equal(heard, [("change", "é")])
    field.run_command("move_to", {"to": "eof"})
    yield type_text("x")
    yield press("enter")
    equal(ask("").id(), field.id())
    yield press("escape")
    equal(heard, [("change", "é"), ("change", "éx"), ("done", "éx"), ("cancel",)])
