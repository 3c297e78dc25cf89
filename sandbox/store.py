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
    """A tree of plain values. `with store as data:` holds it alone; what changed is on disk afterwards,
    also when the block raises, because a refused request may have counted an attempt."""

    def __init__(self, path: pathlib.Path):
        self._path = path
        self._lock = threading.RLock()
        self._written = path.read_bytes() if path.exists() else b"{}"
        self._data = json.loads(self._written)

    def __enter__(self):
        self._lock.acquire()
        return self._data

    def __exit__(self, *failure):
        try:
            text = json.dumps(self._data, indent=1, sort_keys=True).encode()
            if text != self._written:
                write_private(self._path, text)
                self._written = text
        finally:
            self._lock.release()
