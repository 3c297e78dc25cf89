"""Failures that tests and curious people switch on."""

import fnmatch
import threading
import time

from web import Reply, generated, json_reply

ANSWERS = {"silence", "drop", "bytes", "status", "held", "certificate"}


class Hangup(Exception):
    """The connection ends without an answer."""


class Silence(Exception):
    """The request is accepted and never answered."""


class Impostor(Exception):
    """The host shows the certificate of another one, which is named here."""


class Failures:
    """Rules as the control interface takes them: `at` is a pattern for the request's label, `times` says how
    often the rule holds (always when absent), and one of ANSWERS what happens in place of the host's answer, or to it."""

    def __init__(self):
        self._lock = threading.Lock()
        self._rules = []

    def add(self, rule):
        if not isinstance(rule.get("at"), str) or len(ANSWERS & rule.keys()) != 1:
            raise ValueError(f'a failure needs "at" and one of {sorted(ANSWERS)}')
        with self._lock:
            self._rules.append(dict(rule))

    def clear(self):
        with self._lock:
            self._rules.clear()

    def list(self):
        with self._lock:
            return [dict(rule) for rule in self._rules]

    def reply(self, label):
        """The reply in place of the host's own, or None when no rule holds."""
        rule = self._take(label)
        if rule is None or "held" in rule:
            return None
        if "silence" in rule:
            raise Silence
        if "drop" in rule:
            raise Hangup
        if "certificate" in rule:
            raise Impostor(rule["certificate"])
        if "bytes" in rule:
            reply = generated(rule["bytes"], announced=rule.get("announced", True))
            if "sent" in rule:
                reply.pieces = cut(reply.pieces, rule["sent"])
        else:
            reply = json_reply(rule["body"], rule["status"]) if "body" in rule else Reply(rule["status"])
        reply.headers.update(rule.get("headers", {}))
        return reply

    def hold_back(self, label):
        """Returns once no rule holds the host's answer back."""
        while any("held" in rule and holds(rule["at"], label) for rule in self.list()):
            time.sleep(0.01)

    def _take(self, label):
        with self._lock:
            rule = next((rule for rule in self._rules if holds(rule["at"], label)), None)
            if rule and "times" in rule:
                rule["times"] -= 1
                if rule["times"] <= 0:
                    self._rules.remove(rule)
            return rule


def cut(pieces, length):
    """So many bytes, and then the end of the connection."""
    for piece in pieces:
        yield piece[:length]
        length -= len(piece)
        if length <= 0:
            raise Hangup


def holds(pattern, label):
    """Whoever writes "*" means requests; opening a tunnel fails only when it is named."""
    connecting = label.startswith("CONNECT ")
    return pattern.startswith("CONNECT ") == connecting and fnmatch.fnmatchcase(label, pattern)
