"""Requests and replies as the hosts see them."""

import dataclasses
import functools
import hashlib
import html
import http.cookies
import itertools
import json
import urllib.parse
from collections.abc import Iterable

# Values of a query that may stand in the list of requests; all others could be secrets.
SAYABLE = {"action", "bytes", "identity_provider", "response_type", "to"}

BLOCK = memoryview(bytes(range(256)) * 4096)


class Missing(Exception):
    """The request lacks this field."""


class Fields(dict):
    def __missing__(self, name):
        raise Missing(name)


@dataclasses.dataclass
class Request:
    method: str
    host: str
    target: str  # path and query, as sent
    headers: object  # names in any letter case
    body: bytes = b""

    @functools.cached_property
    def path(self):
        return self.target.partition("?")[0]

    @functools.cached_property
    def query(self):
        return _fields(self.target.partition("?")[2])

    @functools.cached_property
    def form(self):
        return _fields(self.body.decode("utf-8", "replace"))

    @functools.cached_property
    def json(self):
        """The body as an object; an empty one when it is anything else."""
        try:
            value = json.loads(self.body, object_hook=Fields)
        except ValueError:
            value = None
        return value if isinstance(value, Fields) else Fields()

    def cookie(self, name):
        found = http.cookies.SimpleCookie(self.headers.get("Cookie", "")).get(name)
        return found.value if found else None

    @property
    def bearer(self):
        scheme, _, token = self.headers.get("Authorization", "").partition(" ")
        return token if scheme == "Bearer" else ""

    @property
    def operation(self):
        """The operation of an AWS JSON call, which all go to one path."""
        return self.headers.get("X-Amz-Target", "").rpartition(".")[2]

    @functools.cached_property
    def label(self):
        """Names the request without its secrets."""
        path = "/" + self.operation if self.operation else self.path
        query = "&".join(f"{name}={value if name in SAYABLE else '…'}" for name, value in self.query.items())
        return f"{self.method} https://{self.host}{path}{'?' + query if query else ''}"

    @property
    def bearer_digest(self):
        """Tells two tokens apart without giving either away."""
        return hashlib.sha256(self.bearer.encode()).hexdigest()[:12] if self.bearer else None


@dataclasses.dataclass
class Reply:
    status: int = 200
    headers: dict = dataclasses.field(default_factory=dict)
    pieces: Iterable[bytes] = ()
    length: int | None = 0  # None: not announced


def reply(body: bytes, kind: str, status=200, **headers):
    return Reply(status, {"Content-Type": kind, **headers}, (body,), len(body))


def json_reply(value, status=200, kind="application/json"):
    return reply(json.dumps(value, ensure_ascii=False).encode(), kind, status, **{"Cache-Control": "private"})


def redirect(address):
    return Reply(302, {"Location": address, "Cache-Control": "private"})


def with_query(address, **fields):
    """The address with the fields that have a value added to its query."""
    given = {name: value for name, value in fields.items() if value}
    return f"{address}{'&' if '?' in address else '?'}{urllib.parse.urlencode(given)}"


def generated(length, announced=True):
    """A body of that many bytes, made while it is sent."""
    whole, rest = divmod(length, len(BLOCK))
    pieces = itertools.chain(itertools.repeat(BLOCK, whole), (BLOCK[:rest],))
    return Reply(200, {"Content-Type": "application/octet-stream"}, pieces, length if announced else None)


PAGE = """<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>{title}</title>
<style>
  :root {{ color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }}
  body {{ margin: 12vh auto; max-width: 22rem; padding: 0 1rem }}
  label, input, button, a {{ display: block; font: inherit }}
  input, button {{ box-sizing: border-box; margin: .25rem 0 1rem; padding: .5rem; width: 100% }}
  small {{ opacity: .7 }}
</style>
<main>
<h1>{title}</h1>
{content}
<p><small>A page of the sandbox: nothing here leaves this machine.</small></p>
</main>
</html>
"""


def page(title, content, status=200):
    """`content` is HTML; whatever came from outside must have gone through `escape`."""
    return reply(PAGE.format(title=escape(title), content=content).encode(), "text/html; charset=utf-8", status)


def escape(text):
    return html.escape(str(text), quote=True)


def find(routes, request):
    """The function for "METHOD /path" or "METHOD /path?action=…", or for the longest "METHOD /start*" that fits."""
    method = "GET" if request.method == "HEAD" else request.method
    action = f"?action={request.query['action']}" if "action" in request.query else ""
    wanted = f"{method} {request.path}{action}"
    if wanted in routes:
        return routes[wanted]
    starts = [route for route in routes if route.endswith("*") and wanted.startswith(route[:-1])]
    return routes[max(starts, key=len)] if starts else None


def _fields(text):
    return Fields(urllib.parse.parse_qsl(text, keep_blank_values=True))
