"""The one port: an HTTP proxy that is itself every host it leads to."""

import http.server
import socketserver
import ssl
import sys
import traceback

from failures import Failures, Hangup, Impostor, Silence
from journal import Journal
from web import Missing, Request, find, json_reply

LARGEST_BODY = 64 * 1024 * 1024
LONGEST_SILENCE = 600


class Server(socketserver.ThreadingTCPServer):
    """`hosts` maps each name to its routes; `control` has those for requests that are not proxied."""

    allow_reuse_address = True
    daemon_threads = True
    request_queue_size = 128
    timeout = 0.1  # of `handle_request`, when nobody calls

    def __init__(self, port, authority, store, hosts):
        super().__init__(("127.0.0.1", port), Connection)
        self.authority = authority
        self.store = store
        self.hosts = hosts
        self.control = {}
        self.failures = Failures()
        self.journal = Journal()

    @property
    def address(self):
        return f"http://127.0.0.1:{self.server_address[1]}"

    def handle_error(self, request, client_address):
        """Clients may leave when they like; anything else is a fault of ours."""
        if not isinstance(sys.exc_info()[1], OSError):
            report_fault()


class Connection(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    disable_nagle_algorithm = True
    timeout = 300
    wbufsize = 64 * 1024
    host = None  # set once a tunnel leads to one

    def do_CONNECT(self):
        host, _, port = self.path.rpartition(":")
        if self.host or port != "443" or host not in self.server.hosts:
            self._send(json_reply({"message": f"The sandbox knows no host {self.path}"}, 502))
            return
        try:
            refusal = self.server.failures.reply(f"CONNECT {host}")
            if refusal:
                self._send(refusal)
            else:
                self._open_tunnel(host, certificate=host)
        except Impostor as other:
            self._open_tunnel(host, certificate=str(other))
        except (Hangup, Silence) as failure:
            self._break_off(failure)

    def _open_tunnel(self, host, certificate):
        self.send_response_only(200)
        self.end_headers()
        self.wfile.flush()
        context = self.server.authority.context(certificate)
        self.connection = context.wrap_socket(self.connection, server_side=True)
        self.rfile = self.connection.makefile("rb", self.rbufsize)
        self.wfile = self.connection.makefile("wb", self.wbufsize)
        self.host = host
        self.close_connection = False

    def finish(self):
        super().finish()
        if isinstance(self.connection, ssl.SSLSocket):
            # Without a proper goodbye strict clients take the last reply for a cut one.
            self.connection.settimeout(1)
            try:
                self.connection.unwrap()
            except (OSError, ValueError):
                pass
            self.connection.close()

    def _answer(self):
        request = self._read()
        if request is None:
            return
        if self.host:
            self._answer_as_host(request)
        elif self.path.startswith("/"):
            self._send(self._run(self.server.control, request))
        else:
            self._send(json_reply({"message": "The sandbox's hosts speak only https"}, 502))

    def _answer_as_host(self, request):
        if "User-Agent" not in self.headers:  # as common rules of firewalls have it
            self._send(json_reply({"message": "Forbidden"}, 403))
            return
        entry = self.server.journal.begin(request)
        try:
            with self.server.journal.answering(self.host):
                reply = self.server.failures.reply(request.label) or self._run(self.server.hosts[self.host], request)
                self.server.journal.answered(entry, reply.status)
                self.server.failures.hold_back(request.label)
            self._send(reply)
        except (Hangup, Silence) as failure:
            self._break_off(failure)

    do_GET = do_HEAD = do_POST = do_PUT = do_PATCH = do_DELETE = do_OPTIONS = _answer

    def _read(self):
        length = self.headers.get("Content-Length", "0")
        if "Transfer-Encoding" in self.headers or not length.isdecimal() or int(length) > LARGEST_BODY:
            self.close_connection = True
            self._send(json_reply({"message": "Announce a body of at most 64 MiB"}, 411))
            return None
        return Request(self.command, self.host, self.path, self.headers, self.rfile.read(int(length)))

    def _run(self, routes, request):
        handler = find(routes, request)
        if handler is None:
            return json_reply({"message": "Not found"}, 404)
        try:
            with self.server.store:
                return handler(request)
        except Missing as field:
            return json_reply({"message": f"{field} is missing"}, 400)
        except Exception:
            report_fault()
            return json_reply({"message": "The sandbox failed; its log says where"}, 500)

    def _send(self, reply):
        self.send_response_only(reply.status)
        self.send_header("Date", self.date_time_string())
        for name, value in reply.headers.items():
            self.send_header(name, value)
        if reply.length is None:
            self.send_header("Transfer-Encoding", "chunked")
        elif reply.status != 204:
            self.send_header("Content-Length", str(reply.length))
        self.end_headers()
        if self.command == "HEAD":
            return
        for piece in reply.pieces:
            if reply.length is not None:
                self.wfile.write(piece)
            elif piece:
                self.wfile.write(b"%x\r\n" % len(piece))
                self.wfile.write(piece)
                self.wfile.write(b"\r\n")
        if reply.length is None:
            self.wfile.write(b"0\r\n\r\n")

    def _break_off(self, failure):
        self.close_connection = True
        if isinstance(failure, Silence):
            self.connection.settimeout(LONGEST_SILENCE)
            self.rfile.read(1)  # returns when the client gives up

    def log_message(self, *_):
        """The journal logs; the base class would print whole addresses with their secrets."""


def report_fault():
    """Where it happened, without the message, which may quote what a person typed."""
    kind, _, trace = sys.exc_info()
    print(*traceback.format_tb(trace), kind.__name__, sep="", file=sys.stderr, flush=True)
