"""The functions of the module, values on their way in and out, and Settings."""

import sys

import corvane
from plugin_testing import *


def test_functions(window):
    check([
        ("corvane.version(), corvane.channel()", ("2221", "stable")),
        ("corvane.platform(), corvane.arch()", ("linux", "x64")),
        ("corvane.installed_packages_path().endswith('/Installed Packages')", True),
        ("[w.id() for w in corvane.windows()]", [window.id()]),
        ("corvane.active_window().id()", window.id()),
        ("corvane.set_clipboard('é\\r\\nb\\rc') or corvane.get_clipboard()", "é\nb\nc"),
        ("corvane.set_clipboard(b'bytes')", TypeError),
        ("corvane.set_clipboard(text='keyword')", TypeError),
        ("corvane.set_clipboard('\\ud800')", UnicodeEncodeError),
        ("corvane.score_selector('source.c string', 'string') > corvane.score_selector('source.c', 'source') > 0", True),
        ("corvane.score_selector('source.c', 'text')", 0),
        ("corvane.run_command('no_delegate_yet', {'a': 1})", None),
        ("corvane.status_message('hello')", None),
        ("corvane.set_timeout(print, 2**31)", OverflowError),
        ("corvane.View()", RuntimeError),
        ("corvane.Window.id(None)", TypeError),
        ("corvane.Window.__new__(corvane.Window).id()", TypeError),
        ("corvane.HIDDEN, corvane.OP_NOT_REGEX_CONTAINS, corvane.CLASS_EMPTY_LINE", (128, 5, 256)),
    ])


def test_dialogs(window):
    yield answer_dialog("ok")
    check([("corvane.ok_cancel_dialog('one', 'Go')", True), ("corvane.ok_cancel_dialog('two')", False)])
    corvane.message_dialog("three")
    equal((yield dialogs()), ["question: one", "question: two", "message: three"])


def test_the_last_macro(window):
    view = window.new_file()
    view.run_command("toggle_record_macro")
    yield type_text("a")
    view.run_command("toggle_record_macro")
    equal(corvane.get_macro(), [{"args": {"characters": "a"}, "command": "insert"}])


def test_commands_are_logged_on_request(window):
    window.new_file()
    corvane.log_commands(True)
    yield press("ctrl+a")
    corvane.log_commands(False)
    yield press("ctrl+a")
    equal(printed().count("command: select_all"), 1)


def test_timeouts_run_later_in_their_order_whatever_the_others_do(window):
    ran = []
    for callback in lambda: ran.append(1), None, sys.exit, lambda: ran.append(2):
        corvane.set_timeout(callback, 0)
    equal(ran, [])
    yield wait()
    equal(ran, [1, 2])
    check([("'TypeError' in (text := printed()) and 'SystemExit' in text", True)])


def test_another_thread_is_refused_and_comes_back_by_timeout(window):
    view = window.new_file()
    refusal = RuntimeError("Must call on main thread, consider using corvane.set_timeout(function, timeout)")
    for call in corvane.windows, window.views, view.id, lambda: corvane.message_dialog(""):
        equal(on_another_thread(call), refusal)
    equal(on_another_thread(corvane.version), "2221")

    ids = []
    on_another_thread(lambda: corvane.set_timeout(lambda: ids.append(view.id()), 0))
    yield wait(lambda: ids)


def test_an_edit_that_another_thread_drops_ends_on_the_main_one(window):
    edits = [window.new_file().begin_edit()]
    on_another_thread(edits.clear)
    assert "finish not called" not in printed()
    yield wait()
    assert "finish not called" in printed()


def test_values(window):
    layer = corvane.load_settings("Values.corvane-settings")

    def through(value):
        layer.set("key", value)
        return layer.get("key")

    endless = []
    endless += [endless, endless]
    check([
        ("through([None, True, 1, 1.0, 'é😀\\0', [], {}])", [None, True, 1, 1.0, "é😀\0", [], {}]),
        ("through({'b': {'é': [1]}, 'a': -2**63})", {"a": -(2**63), "b": {"é": [1]}}),
        ("through([(1, 2), {3}, b'bytes', object()])", [None] * 4),
        ("through(7)", 7),
        ("through(2**63)", OverflowError),
        ("through({1: 2})", TypeError),
        ("through({b'key': 2})", TypeError),
        ("through(['\\udc80'])", UnicodeEncodeError),
        ("through(endless)", ValueError),
        ("layer.get('key')", 7),
    ])


def test_settings_stand_on_their_parents(window):
    layer = window.new_file().settings()
    default = object()
    check([
        ("layer.has('tab_size'), layer.has('missing')", (True, False)),
        ("layer.get('missing'), layer.get('missing', default) is default", (None, True)),
        ("layer.set('tab_size', 7) or layer.get('tab_size')", 7),
        ("layer.erase('tab_size') or layer.get('tab_size')", 4),
        ("corvane.load_settings('Global.corvane-settings').set('tab_size', 3) or layer.get('tab_size')", 3),
        ("layer.set('', 1)", ValueError),
    ])
    corvane.save_settings("Base File.corvane-settings")
    yield wait()
    with open(package_path("User/Preferences.corvane-settings")) as file:
        assert '"tab_size": 3' in file.read()


def test_settings_call_back_by_tag(window):
    layer = corvane.load_settings("Callbacks.corvane-settings")
    heard = []
    layer.add_on_change("x", lambda: heard.append("x1") or 1 / 0)
    layer.add_on_change("x", lambda: heard.append("x2"))
    layer.add_on_change("y", lambda: heard.append("y"))
    layer.set("key", 1)
    assert "ZeroDivisionError" in printed()
    layer.clear_on_change("x")
    layer.clear_on_change("unknown")
    layer.erase("missing")
    equal(heard, ["x1", "x2", "y", "y"])


def test_callbacks_that_cause_themselves_are_cut_off(window):
    layer = corvane.load_settings("Endless.corvane-settings")
    for _ in range(2):
        layer.add_on_change("endless", lambda: layer.set("key", 1))
    layer.set("key", 0)
    assert "RecursionError" in printed()
    layer.clear_on_change("endless")
