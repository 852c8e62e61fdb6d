"""For tests that are plugins. Each function "test_..." gets a window without tabs, in an editor of its own.

    def test_a_typed_letter_is_a_change(window):
        view = window.new_file()
        yield type_text("x")
        check([("view.size()", 1), ("view.substr('x')", TypeError)])

What needs the editor to run by itself is yielded: the functions under "Requests". A test fails when it raises, and when
a traceback is in the console that it has not read with printed().
"""

import os
import sys
import textwrap

_run = None  # the test that is under way


class _Run:
    def __init__(self, steps, files, packages, printed):
        self.steps, self.files, self.packages, self.printed = steps, files, packages, printed
        self.condition = None


def equal(actual, expected):
    """Also in type: 1 is not True, nor 1.0."""
    assert repr(actual) == repr(expected), f"{actual!r} is not {expected!r}"


def check(cases):
    """Evaluates each expression among the caller's names. Beside it stands its result, or the class of its error."""
    caller = sys._getframe(1)
    names = {**caller.f_globals, **caller.f_locals}
    failures = []
    for expression, expected in cases:
        try:
            actual = eval(expression, names)
        except Exception as error:
            actual = expected if isinstance(expected, type) and isinstance(error, expected) else error
        if repr(actual) != repr(expected):
            failures.append(f"{expression} gave {actual!r}, not {expected!r}")
    assert not failures, "\n".join(failures)


def printed():
    """What has reached the console since the last call."""
    return _run.printed()


def file_path(name):
    """In the test's own folder."""
    return os.path.join(_run.files, name)


def write_file(name, text=""):
    """Answers its path."""
    path = file_path(name)
    with open(path, "w", encoding="utf-8", newline="") as file:
        file.write(text)
    return path


def package_path(name):
    return os.path.join(_run.packages, name)


def on_another_thread(function):
    """Answers what the function answers or raises there."""
    import threading

    outcome = []

    def run():
        try:
            outcome.append(function())
        except Exception as error:
            outcome.append(error)

    thread = threading.Thread(target=run)
    thread.start()
    thread.join()
    return outcome[0]


# Requests. After each, all that is due in the main loop has run. Keys go to the first window.


def wait(condition=lambda: True):
    _run.condition = condition
    return ["wait"]


def press(key):
    return ["key", key]


def type_text(text):
    return ["type", text]


def bind_keys(entries):
    """The text of a key map, in which ' stands for "."""
    return ["bind", entries]


def write_package_file(name, text):
    return ["write", name, textwrap.dedent(text)]


def remove_package_file(name):
    return ["remove", name]


def answer_dialog(answer):
    """For the next dialog, as in scripted_dialogs.h."""
    return ["answer", answer]


def dialogs():
    """Yields back all that have been shown."""
    return ["dialogs"]


def marked():
    """Yields back the text on display, with its selection marked as in view_fixture.h."""
    return ["marked"]


def tabs():
    """Yields back the tabs, as describe_tabs writes them."""
    return ["tabs"]


def add_window():
    return ["add_window"]


def drop_window():
    """Destroys the window that was added last."""
    return ["drop_window"]


# For plugin_fixture.cpp.


def start(module, function, window, *surroundings):
    def steps():
        yield from getattr(sys.modules["corvane_packages.User." + module], function)(window) or ()

    global _run
    _run = _Run(steps(), *surroundings)


def step(reply):
    try:
        return _run.steps.send(reply)
    except StopIteration:
        return True


def condition():
    return _run.condition()
