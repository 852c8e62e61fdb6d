"""A running command, with all the processes that it starts."""

import contextlib
import os
import select
import signal
import subprocess
import time

POLL_SECONDS = 0.02
GRACE_SECONDS = 1  # between asking and forcing: make deletes a half-written target in that time
READ_SIZE = 65536

# Its input ends when the editor is gone, be it by a crash.
GUARD = 'read line; kill -TERM "-$0"'


class Job:
    def __init__(self, cmd, folder, env):
        arguments = ["/bin/sh", "-c", cmd] if isinstance(cmd, str) else cmd
        if not cmd or not isinstance(arguments, list):
            raise ValueError('"cmd" must be a string or a list of strings')
        # One pipe for both outputs keeps their order. The session marks all that belongs to the job.
        self._process = subprocess.Popen(
            arguments,
            cwd=folder,
            env={**os.environ, "PWD": folder, **env},
            stdin=subprocess.DEVNULL,
            stdout=subprocess.PIPE,
            stderr=subprocess.STDOUT,
            start_new_session=True,
        )

    def follow(self, sink, stopping):
        """Writes the output to the sink until it ends and the command has exited, or until the event is set.

        Answers the exit status, the negative number of a signal, or None when it was stopped.
        """
        with self._process, self._guarded():
            self._copy_output(sink, stopping)
            while not stopping.is_set() and not self._has_exited():
                stopping.wait(POLL_SECONDS)
            if stopping.is_set():
                return self._stop()
        return self._process.returncode

    @contextlib.contextmanager
    def _guarded(self):
        arguments = ["/bin/sh", "-c", GUARD, str(self._process.pid)]
        guard = subprocess.Popen(arguments, stdin=subprocess.PIPE, stderr=subprocess.DEVNULL, start_new_session=True)
        try:
            yield
        finally:
            guard.kill()
            guard.communicate()

    def _copy_output(self, sink, stopping):
        pipe = self._process.stdout.fileno()
        poller = select.poll()
        poller.register(pipe, select.POLLIN)
        while not stopping.is_set():
            if poller.poll(POLL_SECONDS * 1000):
                if not (data := os.read(pipe, READ_SIZE)):
                    return
                sink.write(data)

    def _has_exited(self):
        """Leaves the process to be collected, so that no stranger gets the number of its session."""
        return os.waitid(os.P_PID, self._process.pid, os.WEXITED | os.WNOHANG | os.WNOWAIT) is not None

    def _stop(self):
        sessions = {self._process.pid}
        _send(signal.SIGTERM, _members(sessions))
        deadline = time.monotonic() + GRACE_SECONDS
        while survivors := _members(sessions):
            if time.monotonic() > deadline and not _send(signal.SIGKILL, survivors):
                return  # they are another user's
            time.sleep(POLL_SECONDS)


def _send(number, pids):
    """Answers whether it reached any."""
    reached = False
    for pid in pids:
        with contextlib.suppress(OSError):
            os.kill(pid, number)
            reached = True
    return reached


def _members(sessions):
    """The living processes of these sessions. The sessions that their children have opened are added to the set."""
    processes = list(_processes())
    while True:
        members = {pid for pid, parent, session in processes if session in sessions}
        further = {session for pid, parent, session in processes if parent in members} - sessions
        if not further:
            return sorted(members)
        sessions |= further


def _processes():
    for pid in filter(str.isdigit, os.listdir("/proc")):
        try:
            with open(f"/proc/{pid}/stat", "rb") as file:
                # The program's name comes first, in parentheses, and may contain anything.
                state, parent, group, session, *rest = file.read().rpartition(b")")[2].split()
        except (OSError, ValueError):
            continue  # it has just ended
        if state != b"Z":
            yield int(pid), int(parent), int(session)
