"""The command "exec", and the shipped build systems."""

import os
import re
import subprocess
import sys
import threading

import corvane
from plugin_testing import *

OUTCOME = re.compile(r"^\[(Finished|Failed|Ended|Stopped|Unable).*\]\n\Z", re.MULTILINE)


class Panel:
    """Asking for a panel empties it, so this comes before the build."""

    def __init__(self, window):
        self.window, self.view = window, window.get_output_panel("exec")

    def run(self, cmd, **keys):
        self.window.run_command("exec", {"cmd": cmd, "working_dir": file_path(""), **keys})

    def text(self, last=None):
        size = self.view.size()
        return self.view.substr(corvane.Region(max(size - last, 0) if last else 0, size))

    def ended(self):
        """Yields back the text, without the duration."""
        yield wait(lambda: OUTCOME.search(self.text(last=500)) and no_build_runs())
        return re.sub(r" (in|after) [\d.]+ s\]", "]", self.text())

    def printed_pids(self, count):
        yield wait(lambda: self.text().count("\n") >= count)
        return [int(word) for word in self.text().split()]


def no_build_runs():
    """No test may end before: the leak check cannot see the variables of a running Python function."""
    return threading.active_count() == 1


def is_alive(pid):
    try:
        with open(f"/proc/{pid}/stat") as file:
            return file.read().rpartition(")")[2].split()[0] != "Z"
    except OSError:
        return False


def open_and_wait(window, path):
    view = window.open_file(path)
    yield wait(lambda: not view.is_loading())


def place(window):
    view = window.active_view()
    return os.path.basename(view.file_name()), *view.rowcol(view.sel()[0].b)


def test_output_and_outcomes(window):
    panel = Panel(window)
    for cmd, keys, expected in [
        ("echo a; echo b >&2; cat; printf c", {}, "a\nb\nc\n[Finished]\n"),
        (["printf", "%s|", "a b", "$HOME;"], {"name": "ignored"}, "a b|$HOME;|\n[Finished]\n"),
        ("echo $A; basename $PWD", {"env": {"A": "1"}, "working_dir": "/usr/bin"}, "1\nbin\n[Finished]\n"),
        (r"printf '\377\0\ta\r\nb\r\303'", {}, "\ufffd\0\ta\nb\n\ufffd\n[Finished]\n"),
        ("exec >&- 2>&-; exit 3", {}, "[Failed with exit status 3]\n"),
        ("kill -KILL $$", {}, "[Ended by signal 9 (Killed)]\n"),
        (["no such"], {}, "[Unable to run the command: No such file or directory: no such]\n"),
        (["true"], {"working_dir": "/no/such"}, "[Unable to run the command: No such file or directory: /no/such]\n"),
        (None, {}, '[Unable to run the command: "cmd" must be a string or a list of strings]\n'),
    ]:
        panel.run(cmd, **keys)
        equal((yield from panel.ended()), expected)
    assert panel.view.is_read_only()


def test_a_character_and_a_line_end_may_come_in_halves(window):
    panel = Panel(window)
    os.mkfifo(file_path("more"))
    panel.run(r"printf 'a\303'; cat more; printf '\251\r'; cat more; echo")
    for so_far in "a", "aé":
        yield wait(lambda: panel.text() == so_far)
        write_file("more")
    equal((yield from panel.ended()), "aé\n[Finished]\n")


def test_of_100_mb_the_start_and_the_end_are_shown(window):
    from corvane_packages.Default.exec_support import transcript

    transcript.HEAD_LENGTH, transcript.TAIL_LENGTH = 25_000, 10
    panel = Panel(window)
    panel.run(r"head -c 100000000 /dev/zero | tr '\0' x; echo end")
    lines = (yield from panel.ended()).splitlines()
    equal([len(line) for line in lines[:3]], [10_000, 10_000, 5_000])
    equal(lines[4:], ["[99,974,994 characters were left out]", "xxxxxxend", "[Finished]"])


# One child in the group, one in a session of its own, and an orphan that will not hear of ending.
FAMILY = """
sleep 600 & echo $!
setsid sh -c 'echo $$; exec sleep 600' &
(trap '' TERM; sleep 600 & echo $!)
echo $$; wait
"""


def test_stopping_ends_all_children(window):
    panel = Panel(window)
    panel.run(FAMILY)
    pids = yield from panel.printed_pids(4)
    yield write_package_file("User/other.py", "")  # makes all commands anew
    assert all(map(is_alive, pids))
    window.run_command("exec", {"kill": True})
    assert (yield from panel.ended()).endswith("\n[Stopped]\n")
    assert not any(map(is_alive, pids))


def test_the_next_build_begins_when_the_last_is_gone(window):
    panel = Panel(window)
    panel.run("trap '' TERM; echo $$ > pid; yes")
    yield wait(lambda: panel.view.size())
    panel.run("test -e /proc/$(cat pid) || echo gone")
    equal((yield from panel.ended()), "gone\n[Finished]\n")


def test_a_build_ends_with_its_window(window):
    yield add_window()
    panel = Panel(corvane.windows()[-1])
    panel.run("echo $$; exec sleep 600")
    [pid] = yield from panel.printed_pids(1)
    yield drop_window()
    yield wait(no_build_runs)
    assert not is_alive(pid)


def test_a_build_ends_with_the_editor(window):
    editor = """
import job, os, threading
class Sink:
    def write(self, data):
        os.write(1, data)
        os._exit(0)
job.Job("sleep 600 & echo $!; wait", "/", {}).follow(Sink(), threading.Event())
"""
    pid = int(subprocess.check_output([sys.executable, "-B", "-c", editor], cwd=package_path("Default/exec_support")))
    yield wait(lambda: not is_alive(pid))


ODD_NAME = "it's $(a); `b` *"


def test_an_error_is_followed_to_its_line(window):
    panel = Panel(window)
    write_file("Makefile", "all:\n\tgcc -c part.c\n")
    for name, text, build_system, row, column in [
        (ODD_NAME + ".c", "int class;\nint main() { return x; }\n", "", 1, 20),
        ("b.cpp", "class a {};\n\nint b = x;\n", "", 2, 8),
        (ODD_NAME + ".py", "pass\nraise ValueError\n", "", 1, 0),
        ("part.c", "\n\n\nint a = x;\n", "Packages/Makefile/Make.corvane-build", 3, 8),
    ]:
        yield from open_and_wait(window, write_file(name, text))
        window.run_command("set_build_system", {"file": build_system})
        yield press("ctrl+b")
        output = yield from panel.ended()
        assert "[Failed with exit status" in output, output
        window.new_file()
        yield press("f4")
        yield wait(lambda: not window.active_view().is_loading())
        equal(place(window), (name, row, column))


def test_run_compiles_and_runs(window):
    panel = Panel(window)
    program = 'int main() { __builtin_puts("hello"); }\n'
    for name, text in [(ODD_NAME + ".c", program), (ODD_NAME + ".cpp", program), ("c.py", "print('hello')")]:
        yield from open_and_wait(window, write_file(name, text))
        yield press("ctrl+shift+b")
        equal((yield from panel.ended()), "hello\n[Finished]\n")


def test_a_makefile_runs_itself_unless_make_was_chosen_for_the_folder(window):
    panel = Panel(window)
    os.mkdir(file_path("own"))
    write_file("Makefile", "all:\n\t@echo the folder\n")
    yield answer_dialog(file_path(""))
    window.run_command("prompt_add_folder")
    yield from open_and_wait(window, write_file("own/Makefile", "all:\n\t@echo its own\n"))
    for build_system, expected in ("", "its own"), ("Packages/Makefile/Make.corvane-build", "the folder"):
        window.run_command("set_build_system", {"file": build_system})
        yield press("ctrl+b")
        equal((yield from panel.ended()), expected + "\n[Finished]\n")
