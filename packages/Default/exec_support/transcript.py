"""From the bytes that a command prints to the text of its panel."""

import codecs
import collections
import io

PIECE_LENGTH = 4096  # small enough to be inserted well within a frame
LONGEST_LINE = 10_000  # each insertion costs as much as its whole line

# A command that prints for ever must not fill the memory. The first errors and the last words are what one looks for.
HEAD_LENGTH = 8_000_000
TAIL_LENGTH = 100_000


class Transcript:
    """A queue of text, which one thread writes and closes while another takes from it."""

    def __init__(self):
        self._decoder = io.IncrementalNewlineDecoder(codecs.getincrementaldecoder("utf-8")("replace"), translate=True)
        self._pieces = collections.deque()
        self._length = 0  # of all that was written
        self._column = 0
        self._tail = ""

    def write(self, data):
        self._add(self._decoder.decode(data))

    def close(self, outcome):
        self._add(self._decoder.decode(b"", final=True))
        if left_out := max(self._length - HEAD_LENGTH, 0) - len(self._tail):
            self._note(f"{left_out:,} characters were left out")
        self._queue(self._tail)
        self._note(outcome)

    def take(self):
        """The next piece, or the empty text."""
        return self._pieces.popleft() if self._pieces else ""

    def discard(self):
        self._pieces.clear()

    def _add(self, text):
        room = max(HEAD_LENGTH - self._length, 0)
        self._length += len(text)
        self._queue(text[:room])
        if len(text) > room:
            if not self._tail:
                self._note("The output is very long. Of the rest, only the end will be shown")
            self._tail = (self._tail + text[room:])[-TAIL_LENGTH:]

    def _note(self, text):
        self._queue(("\n" if self._column else "") + f"[{text}]\n")

    def _queue(self, text):
        # A piece is shorter than the longest line, so only its first line can be too long.
        for start in range(0, len(text), PIECE_LENGTH):
            piece = text[start : start + PIECE_LENGTH]
            room = LONGEST_LINE - self._column
            if len(piece.partition("\n")[0]) > room:
                piece = piece[:room] + "\n" + piece[room:]
            _, line_feed, last_line = piece.rpartition("\n")
            self._column = len(last_line) + (0 if line_feed else self._column)
            self._pieces.append(piece)
