"""One build. A thread runs the command and fills a queue; the main thread empties that into the panel."""

import signal
import threading
import time

import corvane

from .job import Job
from .transcript import Transcript

WRITING_SECONDS = 0.004  # in one turn of the main loop, which must also take keys and paint
BUSY_PAUSE_MS = 1
IDLE_PAUSE_MS = 20


class Build:
    def __init__(self, window, view, cmd, folder, env, replaces):
        """Starts at once, or when the build that it replaces has been stopped: two must not write the same files."""
        self._window, self._view = window, view
        self._transcript = Transcript()
        self._stopping = threading.Event()
        self._outcome = None  # set by the thread, after its last text
        if replaces:
            replaces._abandon()
        self._thread = threading.Thread(target=self._run, args=(cmd, folder, env, replaces), daemon=True)
        self._thread.start()
        corvane.status_message("Building")
        self._update()

    def is_running(self):
        return self._outcome is None

    def stop(self):
        self._stopping.set()

    # On the build's thread, which must not touch the editor.

    def _run(self, cmd, folder, env, replaces):
        if replaces:
            replaces._thread.join()
        began = time.monotonic()
        try:
            status = None if self._stopping.is_set() else Job(cmd, folder, env).follow(self._transcript, self._stopping)
            outcome = _describe(status, time.monotonic() - began)
        except (OSError, TypeError, ValueError) as error:
            reason = f"{error.strerror}: {error.filename}" if getattr(error, "filename", None) else error
            outcome = f"Unable to run the command: {reason}"
        self._transcript.close(outcome)
        self._outcome = outcome

    # On the main thread.

    def _abandon(self):
        self.stop()
        self._view = None
        self._transcript.discard()

    def _update(self):
        if self._view is None or self._window.id() == 0:
            return self._abandon()

        outcome = self._outcome  # read first: the thread may end while the queue is being emptied
        deadline = time.monotonic() + WRITING_SECONDS
        while text := self._transcript.take():
            self._append(text)
            # A plugin that hears of the text may have started the next build.
            if time.monotonic() > deadline or self._view is None:
                return corvane.set_timeout(self._update, BUSY_PAUSE_MS)

        if outcome is None:
            return corvane.set_timeout(self._update, IDLE_PAUSE_MS)
        corvane.status_message(outcome)
        self._view = None

    def _append(self, text):
        view = self._view
        end = view.size()
        view.set_read_only(False)
        edit = view.begin_edit()
        view.insert(edit, end, text)
        if end == 0:
            # The text has pushed the caret along, and "next_result" searches from there.
            view.sel().clear()
            view.sel().add(0)
        view.set_read_only(True)
        view.end_edit(edit)


def _describe(status, seconds):
    if status is None:
        return f"Stopped after {seconds:.1f} s"
    if status == 0:
        return f"Finished in {seconds:.1f} s"
    if status < 0:
        return f"Ended by signal {-status} ({signal.strsignal(-status)}) after {seconds:.1f} s"
    return f"Failed with exit status {status} after {seconds:.1f} s"
