"""What was asked of the hosts lately."""

import collections
import contextlib
import sys
import threading
import time


class Journal:
    """The latest requests, without their secrets."""

    def __init__(self):
        self._entries = collections.deque(maxlen=1000)
        self._lock = threading.Lock()
        self._running = collections.Counter()
        self._most = {}

    def begin(self, request):
        entry = {"time": time.time(), "request": request.label, "bearer": request.bearer_digest, "status": None}
        self._entries.append(entry)
        return entry

    def answered(self, entry, status):
        entry["status"] = status
        print(status, entry["request"], file=sys.stderr, flush=True)

    @contextlib.contextmanager
    def answering(self, host):
        """Lasts until the answer is ready, so that nobody counts who has had the one before."""
        with self._lock:
            self._running[host] += 1
            self._most[host] = max(self._most.get(host, 0), self._running[host])
        try:
            yield
        finally:
            with self._lock:
                self._running[host] -= 1

    def most(self):
        """For each host the most requests that ever waited for their answers at once."""
        with self._lock:
            return dict(self._most)

    def list(self):
        return list(self._entries.copy())

    def clear(self):
        self._entries.clear()
        with self._lock:
            self._most.clear()
