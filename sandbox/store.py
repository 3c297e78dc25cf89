"""What the sandbox remembers from one start to the next."""

import json
import os
import pathlib
import threading


def write_private(path: pathlib.Path, data: bytes):
    """Replaces a file that only its owner may read: the old content or the new, never half of it."""
    fresh = path.with_name(path.name + ".new")
    fresh.unlink(missing_ok=True)
    descriptor = os.open(fresh, os.O_WRONLY | os.O_CREAT | os.O_EXCL, 0o600)
    with open(descriptor, "wb") as file:
        file.write(data)
        file.flush()
        os.fsync(file.fileno())
    fresh.replace(path)


class Store:
    """`data` is a tree of plain values for whoever holds the store (`with store:`). Each request is answered
    holding it, so hosts need no locks; what they changed is on disk before the answer leaves."""

    def __init__(self, path: pathlib.Path):
        self._path = path
        self._lock = threading.Lock()
        self._written = path.read_bytes() if path.exists() else b"{}"
        self.data = json.loads(self._written)

    def __enter__(self):
        self._lock.acquire()

    def __exit__(self, *failure):
        try:
            text = json.dumps(self.data, indent=1, sort_keys=True).encode()
            if text != self._written:
                write_private(self._path, text)
                self._written = text
        finally:
            self._lock.release()
