"""Runs the editor of a build for the tools that try to break it, and calls Python functions within it.

The editor runs as the user nobody, in processes and folders of its own: whatever it is made to do, it can write only in
its scratch folder, and all that it has started ends with it. Only root can arrange that.
"""

import argparse
import contextlib
import inspect
import json
import os
import random
import re
import shutil
import signal
import subprocess
import textwrap
import time
from pathlib import Path

SOURCES = Path(__file__).resolve().parent.parent
DATA = ".config/Corvane Text 2"  # in the scratch folder
HANG_SECONDS = 90

# Runs "$@" as nobody, with the folders that anybody may write to made read-only, except the scratch folder "$0".
# The shell stays as the first process of its namespace, so that whatever the program has started ends with it.
CONFINE = """set -e
mount --rbind "$0" "$0"
for open in /tmp /var/tmp /dev/shm /run/lock; do
    if [ -d $open ]; then mount --rbind $open $open; mount -o remount,bind,ro $open; fi
done
cd "$0"
setpriv --reuid nobody --regid nogroup --clear-groups --no-new-privs "$@"
exit
"""
# The usual window manager has menus and keys that start programs and close the desktop.
WINDOW_MANAGER = """<openbox_config xmlns="http://openbox.org/3.4/rc"><keyboard/><mouse><context name="Client">
<mousebind button="Left" action="Press"><action name="Focus"/><action name="Raise"/></mousebind>
</context></mouse></openbox_config>"""
CALL_PLUGIN = """import corvane_plugin, json, os
class AnswerCallCommand(corvane_plugin.ApplicationCommand):
    def run(self):
        os.chdir(os.path.expanduser("~"))
        if os.path.exists("call.py"):
            with open("call.py") as file:
                names = {}
                exec(compile(file.read(), "call.py", "exec"), names)
            os.remove("call.py")
            with open("answer.new", "w") as file:
                json.dump(names["answer"], file)
            os.rename("answer.new", "answer")
"""
# Two complaints are not the editor's: GTK's file chooser fails checks of its own when it is closed during a search, and
# a traceback without a frame in a file comes from what was typed into the console.
COMPLAINT = re.compile(r"^.*(Sanitizer|runtime error:|Unhandled exception).*"
                       r"|^.*-CRITICAL(?!.* gtk_(widget_draw|tree_\w+):).*"
                       r'|^  File "[^<].*(?<!PackageSetup.py)", line \d+, in .*', re.M)


class Fault(Exception):
    pass


def parse_options(description, **defaults):
    """The build folder, a seed, and an option for each default. Ends the tool where it cannot confine the editor."""
    parser = argparse.ArgumentParser(description=description, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("build", type=Path)
    parser.add_argument("--seed", type=int, default=random.randrange(1_000_000))
    for name, default in defaults.items():
        parser.add_argument("--" + name, type=type(default), default=default)
    options = parser.parse_args()
    if os.geteuid() != 0 or os.environ.get("DBUS_SESSION_BUS_ADDRESS") != "disabled:":
        parser.error("run this as root, through tools/with-desktop")
    return options


def output_of(*command):
    return subprocess.run([str(word) for word in command], capture_output=True, text=True, errors="replace").stdout


def xdotool(*words):
    return output_of("timeout", HANG_SECONDS, "xdotool", *words)


def in_dialog():
    window = xdotool("getactivewindow").strip()
    return bool(window) and "DIALOG" in output_of("xprop", "-id", window, "_NET_WM_WINDOW_TYPE")


class Editor:
    """The program under test, in its scratch folder, which is also its home."""

    def __init__(self, build, scratch, files):
        """The files are bytes by their path below the scratch folder."""
        self.program = build.resolve() / "corvane_text"
        self.scratch = scratch
        self.process = None
        self.starts = 0
        self.log = open(scratch / "log", "a", buffering=1)
        self.unread_log = open(scratch / "log", errors="replace")
        self.furnish({**files, "openbox.xml": WINDOW_MANAGER.encode(),
                      f"{DATA}/Packages/User/answer_call.py": CALL_PLUGIN.encode()})
        # Away from the editor, corv cannot start a second one that nobody watches.
        shutil.copy(self.program.with_name("corv"), scratch)
        self.window_manager = self.spawn("openbox", "--sm-disable", "--replace", "--config-file", "openbox.xml")

    def furnish(self, files):
        for name, data in files.items():
            (self.scratch / name).parent.mkdir(parents=True, exist_ok=True)
            (self.scratch / name).write_bytes(data)
        subprocess.run(["chown", "-R", "nobody:", self.scratch], check=True)

    def spawn(self, *command, **streams):
        environment = os.environ | {
            "HOME": str(self.scratch), "TMPDIR": str(self.scratch), "UBSAN_OPTIONS": "print_stacktrace=1",
            "ASAN_OPTIONS": "detect_leaks=0:handle_abort=1"}
        return subprocess.Popen(
            ["setpriv", "--pdeathsig", "KILL", "unshare", "--mount", "--pid", "--kill-child", "--mount-proc",
             "sh", "-c", CONFINE, self.scratch, *command],
            env=environment, **{"stdin": subprocess.DEVNULL, "stdout": self.log, "stderr": self.log, **streams})

    def corv(self, *arguments):
        return self.spawn("./corv", *arguments).wait()

    def is_running(self):
        """Raises what the log and the exit status have to tell."""
        status = self.process.poll() if self.process else 0
        if complaint := COMPLAINT.search(self.unread_log.read()):
            time.sleep(10)  # The rest of the report is still being written.
            raise Fault(complaint.group())
        if status:
            raise Fault(f"the editor has ended with status {status}")
        return status is None

    def settle(self):
        """Returns when the editor runs and answers a command, which an open menu or dialog may hold up."""
        self.call(do_nothing)

    def call(self, function, *arguments):
        """Runs a function of the tool within the editor, as a plugin's, and answers what it returns."""
        answer = self.scratch / "answer"
        answer.unlink(missing_ok=True)
        self.write_call(function, *arguments)
        deadline = time.monotonic() + HANG_SECONDS
        helper = None
        while time.monotonic() < deadline:
            if not self.is_running():
                self.start()
            # It waits as long as the editor shows a message at its start.
            if helper is None or helper.poll() is not None:
                helper = self.spawn("./corv", "--background", "--command", "answer_call")
            for _ in range(100):
                if answer.exists():
                    return json.loads(answer.read_text())
                time.sleep(0.02)
            xdotool("key", "Escape")
        self.abort()
        raise Fault("the editor hangs")

    def write_call(self, function, *arguments):
        source = textwrap.dedent(inspect.getsource(function))
        # Renamed, since a command that a dialog has held up may look for it at any moment.
        (self.scratch / "call.new").write_text(f"{source}\nanswer = {function.__name__}(*{arguments!r})\n")
        (self.scratch / "call.new").rename(self.scratch / "call.py")

    def log_since(self, position):
        return (self.scratch / "log").read_bytes()[position:].decode(errors="replace")

    def log_position(self):
        return (self.scratch / "log").stat().st_size

    def start(self, *arguments):
        self.starts += 1
        self.process = self.spawn(self.program, "--debug", *arguments)
        xdotool("search", "--sync", "--onlyvisible", "--class", "corvane")

    def pid(self):
        """Of the editor itself, which has two guardians above it."""
        pid = self.process.pid
        for _ in ("unshare", "sh"):
            pid = int(Path(f"/proc/{pid}/task/{pid}/children").read_text().split()[0])
        return pid

    def kill(self):
        """As the system does when memory runs out. The editor may have ended already."""
        with contextlib.suppress(ProcessLookupError, FileNotFoundError, IndexError):
            os.kill(self.pid(), signal.SIGKILL)
        self.process.wait()
        self.process = None

    def abort(self):
        """Has the sanitizer write into the log where the editor stands."""
        os.kill(self.pid(), signal.SIGABRT)
        self.process.wait()

    def close(self):
        for process in filter(None, (self.process, self.window_manager)):
            process.kill()
            process.wait()


def do_nothing():
    pass
