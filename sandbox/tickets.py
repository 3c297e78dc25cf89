"""Short-lived names for something half done."""

import time
import uuid


class Tickets:
    def __init__(self, lifetime):
        self._lifetime = lifetime
        self._held = {}

    def issue(self, value, ticket=None):
        ticket = ticket or str(uuid.uuid4())
        now = time.monotonic()
        self._held = {name: entry for name, entry in self._held.items() if entry[1] > now}
        self._held[ticket] = (value, now + self._lifetime)
        return ticket

    def read(self, ticket):
        """What the ticket stands for, or None."""
        value, until = self._held.get(ticket, (None, 0))
        return value if until > time.monotonic() else None

    def take(self, ticket):
        """The same, once."""
        value = self.read(ticket)
        self._held.pop(ticket, None)
        return value
