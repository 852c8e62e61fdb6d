"""Plugins that come, change and go while the editor runs."""

import corvane_plugin
from plugin_testing import *


def write_command(name, body, before=""):
    source = f"import corvane_plugin\n{before}\nclass ProbeCommand(corvane_plugin.TextCommand):\n"
    return write_package_file(name, source + f"    def run(self, edit):\n        {body}\n")


def probe(view):
    printed()
    view.run_command("probe")
    return printed()


def test_a_file_is_a_plugin_from_its_save_to_its_removal(window):
    view = window.new_file()
    equal(probe(view), "")
    for name in "one", "two":
        yield write_command("User/probe.py", f"print('{name}')")
        equal(probe(view), name + "\n")
    yield write_package_file("User/probe.py", "")
    equal(probe(view), "")
    yield write_command("User/probe.py", "print('three')")
    yield remove_package_file("User/probe.py")
    equal(probe(view), "")


def test_a_file_that_fails_leaves_its_last_version(window):
    view = window.new_file()
    yield write_command("User/probe.py", "print('sound')")
    for source, error in ("def (", "SyntaxError"), ("1 / 0", "ZeroDivisionError"), ("raise SystemExit", "SystemExit"):
        yield write_package_file("User/probe.py", source)
        assert error in printed()
        equal(probe(view), "sound\n")


def test_a_plugin_imports_from_its_own_package(window):
    view = window.new_file()
    yield write_package_file("Other/lib/words.py", "word = 'other'")
    yield write_command("My.Tools/lib/words.py", "print('no plugin')", "word = 'mine'")
    equal(probe(view), "")
    for source, outcome in ("", ""), ("word = 'mine'", "mine\n"), ("word = 'changed'", "changed\n"):
        yield write_package_file("My.Tools/lib/words.py", source)
        yield write_command("My.Tools/os.py", "print(word)", "from .lib.words import word")
        assert source or "ImportError" in printed()
        equal(probe(view), outcome)


def test_a_command_may_reload_its_own_file(window):
    view = window.new_file()
    yield write_command("User/probe.py", "corvane_plugin.reload_plugin(__file__); print('after', self.name())")
    assert probe(view).endswith("after probe\n")


def test_a_class_that_cannot_be_made_costs_only_itself(window):
    broken = """
class Listener(corvane_plugin.EventListener):
    def __init__(self, too, many): pass
class BrokenCommand(corvane_plugin.TextCommand):
    def __init__(self, view): raise KeyError('broken')
"""
    yield write_command("User/probe.py", "print('ran')", broken)
    assert "TypeError" in printed()
    assert probe(window.new_file()).endswith("KeyError: 'broken'\nran\n")
