"""What was asked of the hosts lately."""

import collections
import sys
import time


class Journal:
    """The latest requests, without their secrets."""

    def __init__(self):
        self._entries = collections.deque(maxlen=1000)

    def begin(self, request):
        entry = {"time": time.time(), "request": request.label, "bearer": request.bearer_digest, "status": None}
        self._entries.append(entry)
        return entry

    def answered(self, entry, status):
        entry["status"] = status
        print(status, entry["request"], file=sys.stderr, flush=True)

    def list(self):
        return list(self._entries.copy())

    def clear(self):
        self._entries.clear()
